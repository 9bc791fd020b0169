#pragma once
#include "touch/host.h"

namespace touch {
/// States of a table (nowcond). A free one has none.
namespace state {
inline const QString reserved = QStringLiteral("保留中"), dining = QStringLiteral("用餐中"),
                     toPay = QStringLiteral("待結帳"), paid = QStringLiteral("已結帳");
}

/// One table of the restaurant, from either layout of tstable.
struct Table {
    QString area;
    int key = 0; ///< pkno, or its slot in the area's row
    QString number = {}, state = {}, seatedAt = {};
    int guests = 0;
    Decimal amount = 0;
    int minutes = 0; ///< that guests may stay; 0: no limit
    enum Bind { Alone, Merged, Split } bind = Alone;
    QString mainTable = {}; ///< the number of the table that it is merged into
    QColor colour = {};
    QString lockedBy = {}; ///< the station that takes its order now
    Row row = {};          ///< of the full set only
};

/// Reads and changes tables, whichever layout and source they have. Changes need Source::write.
class Seating {
public:
    explicit Seating(const Host &host) : m_host(host) {}

    std::vector<Table> inArea(const QString &area) const;
    std::optional<Table> find(const QString &area, int key) const;
    /// Fields go by the names of the full set. The compact one keeps only time, guests, amount and main
    /// table.
    void update(const Table &table, const Keys &changes) const;
    /// The held sale that is its order, or an empty row.
    Row orderOf(const Table &table) const;

    /// What this station is called in a lock.
    QString station() const;
    bool usesLocks() const;
    /// Throws a Refusal while another station has the table.
    void lock(const Table &table) const;
    void unlock(const Table &table) const;
    /// The table as it is now, which no other station can take or change until the transaction ends. Throws a
    /// Refusal while another station has it.
    Table claim(const Table &table) const;

private:
    bool isCompact() const { return m_host.options.set == ButtonSet::Compact; }
    Keys keysOf(const Table &table) const;
    QString column(const Table &table, const QString &field) const;
    void changeUnlessTaken(const Table &table, const QString &set, Values values) const;

    const Host &m_host;
};

QString takenText(const QString &station);

/// How much of their time the guests have used, cut to four decimals: 1 is all of it.
Decimal usedShare(const Table &table, QTime now);
}
