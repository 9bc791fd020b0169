#pragma once
#include "exchange/copies.h"
#include "store/store.h"
#include <set>

/// A shop's database file, ours or another installation's, as one side of a transfer. It is read in short
/// steps, so that its tills go on selling.
class StoreSide : public Source {
public:
    StoreSide(const QString &file, QDate today) : m_store(file), m_today(today) {}

    /// Leaves this field out of what is read.
    void withhold(std::string table, std::string field) {
        m_withheld.emplace(std::move(table), std::move(field));
    }
    void read(const DataKind &kind, const Days &days, const Each &each) override;

    /// Writes some whole records at a time, so that neither memory nor tills suffer, and a whole table in one
    /// transaction; nothing is posted. A record that is there already is left alone or, with `replace`, takes
    /// the fields that came and keeps the others; for documents, and between shops, see Copies. The balances
    /// of customers wait until the end, and get opening entries.
    std::unique_ptr<Target> target(const DataKind &kind, bool replace, Side side, Partner partner);
    QDate carriedUntil() override;

private:
    Rows keysOf(const DataKind &kind, const Days &days);
    QString select(const char *table) const;

    Store m_store;
    const QDate m_today;
    /// What a purchase found and left in one shop says nothing in another.
    std::set<std::pair<std::string, std::string>> m_withheld{
        {"ipitem", "oldqty"}, {"ipitem", "oldcost"}, {"ipitem", "newcost"}};
};
