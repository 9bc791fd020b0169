#pragma once
#include "core/shop.h"
#include "touch/tables.h"

namespace touch {
/// Fields and the values that they must have.
using Keys = std::vector<std::pair<QString, Value>>;

/// Where the buttons' rows come from: the shop's own tables, or their twins on the shared server. Tables go
/// by their local names. A row from the server has the local fields, blank where the twin lacks them or holds
/// null. When the server fails, a Refusal is thrown.
class Source {
public:
    Source(Shop &shop, ButtonSet set, bool onServer) : m_shop(shop), m_set(set), m_onServer(onServer) {}

    bool onServer() const { return m_onServer; }
    /// The same source with other words for a failed read.
    Source saying(const QString &failure) const;
    /// The name of a table here.
    QString name(const QString &table) const;

    Rows rows(const char *table, const Keys &keys = {}, const QString &order = {}) const;
    /// An empty row when there is none.
    Row find(const char *table, const Keys &keys) const;
    /// The first row, or a blank one with all fields.
    Row findOrBlank(const char *table, const Keys &keys) const;
    /// The row with the latest date in that field, or an empty one.
    Row latest(const char *table, const Keys &keys, const QString &date) const;

    /// One transaction. The changes below are possible only inside.
    void write(const std::function<void()> &change) const;
    /// Gives the number of rows that have the keys.
    int update(const char *table, const Keys &keys, const Keys &changes) const;
    /// For what names and values can't say. `values` are those of `set`, then those of `condition`.
    int update(const char *table, const Keys &keys, const QString &set, const QString &condition,
               Values values) const;
    void insert(const char *table, const Row &row) const;
    void remove(const char *table, const Keys &keys) const;

private:
    Rows select(const char *table, const QString &rest, const Values &values) const;
    int execute(const QString &sql, const Values &values) const;

    Shop &m_shop;
    ButtonSet m_set;
    bool m_onServer;
    QString m_failure = "S 無法建立通道,請重新進入系統";
};

/// The date in a field of either source.
QDate dayOf(const Value &value);
/// Both ends count. Without a first day the period has always begun; without a last one it holds no day.
bool isWithin(QDate day, const Value &first, const Value &last);
}
