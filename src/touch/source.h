#pragma once
#include "core/server.h"
#include "core/shop.h"
#include "touch/tables.h"

namespace touch {
/// Fields and the values that they must have.
using Keys = std::vector<std::pair<QString, Value>>;

/// A list that is read a piece at a time, and anew each time.
struct Listing {
    std::function<int()> count;
    std::function<Rows(int skipped, int most)> read;
};
Listing listingOf(const Rows &rows);

/// Where the buttons' rows come from: the shop's own tables, or their twins on the shared server. Tables go
/// by their local names. A row from the server has the local fields, blank where the twin lacks them or holds
/// null. When the server fails, a Refusal is thrown.
class Source {
public:
    Source(Shop &shop, ButtonSet set, bool onServer) : m_shop(shop), m_set(set), m_onServer(onServer) {}

    bool onServer() const { return m_onServer; }
    /// The same source with other words for a failed read.
    Source saying(const QString &failure) const;
    /// The same source for look-ups that try again, as often as `sql_lookup_tries` says. Without a limit
    /// there they try three times, since a touch screen has no Tab key to stop them.
    Source patient() const;
    /// The name of a table here.
    QString name(const QString &table) const;

    Rows rows(const char *table, const Keys &keys = {}, const QString &order = {}) const;
    Listing listing(const char *table, const Keys &keys, const QString &order) const;
    /// An empty row when there is none.
    Row find(const char *table, const Keys &keys) const;
    /// The first row, or a blank one with all fields.
    Row findOrBlank(const char *table, const Keys &keys) const;
    /// The line with these keys that was sold last, or an empty row. Returns don't count: their prices are
    /// what the customer got back.
    Row lastSold(const Keys &keys) const;

    /// One transaction. The changes below are possible only inside.
    void write(const std::function<void()> &change) const;
    /// Gives the number of rows that have the keys.
    int update(const char *table, const Keys &keys, const Keys &changes) const;
    /// An update with SQL of its own. `values` are those of `set`, then those of `condition`.
    int update(const char *table, const Keys &keys, const QString &set, const QString &condition,
               Values values) const;
    void insert(const char *table, const Row &row) const;
    void remove(const char *table, const Keys &keys) const;

private:
    Rows ask(const QString &sql, const Values &values) const;
    Rows shaped(const char *table, Rows answer) const;
    Rows select(const char *table, const QString &rest, const Values &values) const;
    int execute(const QString &sql, const Values &values) const;

    Shop &m_shop;
    ButtonSet m_set;
    bool m_onServer;
    bool m_patient = false;
    QString m_failure = "S 無法建立通道,請重新進入系統";
};

/// Both ends count. Without a first day the period has always begun; without a last one it holds no day.
bool isWithin(QDate day, const Value &first, const Value &last);
}
