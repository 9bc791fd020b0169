#pragma once
#include "core/server.h"
#include "core/server_tables.h"
#include <optional>

/// The twin of one table on the server. It gives the server's rows record numbers and our fields, and keeps
/// changes back until they are sent. Throws DeviceError, and TableFileError for a value that doesn't fit.
class Twin {
public:
    Twin(Shop &shop, ServerTable described);

    const schema::Table &table;
    const ServerTable described;

    /// A record, whose row may be left to be read by number.
    struct Found {
        qint64 id;
        Row row;
    };
    /// Those in which this field may have this value; all without a field.
    std::vector<Found> find(const char *field, const Value &value);
    /// All, in the order of our own lists by the first key, without reading more than the keys.
    std::vector<Found> listed();
    /// Empty when it is gone.
    Row row(qint64 id);
    Value firstKey(qint64 id) const { return m_keys[id - 1][0]; }

    qint64 insert(const Row &row);
    /// An empty row deletes the record.
    void change(qint64 id, const Row &row);

    bool isChanged() const { return !m_changes.empty(); }
    bool marksOne() const; ///< a deleted record is going to be marked instead
    /// Sends what was kept back. With `keepDeleted` only a table that marks hears of deletions.
    void send(Server &server, bool keepDeleted);
    void forget() { m_changes.clear(); }

private:
    struct Change {
        Row before, after;
    };

    std::vector<Found> ask(const QString &columns, const QString &condition, const Values &values);
    void addChanged(std::vector<Found> &found) const;
    Row ours(const Row &answer) const;
    Values keyOf(const Row &row) const;
    bool marks() const;
    void sendInsert(Server &server, const Row &row);
    void sendUpdate(Server &server, const Change &change);

    Shop &m_shop;
    QString m_name, m_byKey;
    Row m_columns; ///< those of the twin, without values
    std::map<QStringList, qint64> m_numbers;
    std::vector<Values> m_keys; ///< by record number, from 1
    std::map<qint64, Change> m_changes;
};
