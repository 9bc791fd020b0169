#pragma once
#include "core/server.h"
#include "core/server_tables.h"
#include <optional>

/// The twin of one of our tables: the table that stands for it on the SQL Server. This class gives the
/// server's rows record numbers and our fields, and keeps changes back until they are sent. Throws
/// DeviceError, and TableFileError for a value that doesn't fit.
///
/// Several companies may share a twin that has the column `titleno`. While the variable `cpymk` is 1, only
/// the rows of the company `stitleno` are read, changed and added.
class Twin {
public:
    Twin(Shop &shop, ServerTable described);

    const schema::Table &table;
    const ServerTable described;

    /// A record that was found. Its row may be empty; row() then reads it.
    struct Found {
        qint64 id;
        Row row;
    };
    /// The records in which this field may have this value; all records when there is no field.
    std::vector<Found> find(const char *field, const Value &value);
    /// All records, sorted by the first key as our own lists are. Only their keys are read.
    std::vector<Found> listed();
    /// The record with this number; an empty row when it is gone.
    Row row(qint64 id);
    Value firstKey(qint64 id) const { return m_keys[id - 1][0]; }

    qint64 insert(const Row &row);
    /// An empty row deletes the record.
    void change(qint64 id, const Row &row);

    bool isChanged() const { return !m_changes.empty(); }
    bool marksOne() const; ///< a deleted record is going to get `delmark` instead
    /// Sends the changes that were kept back. With `keepDeleted`, deletions are sent only for a table that
    /// marks its deleted rows.
    void send(Server &server, bool keepDeleted);
    void forget() { m_changes.clear(); }

private:
    struct Change {
        Row before, after;
    };

    std::vector<Found> ask(const QString &columns, const QString &condition, Values values);
    void addChanged(std::vector<Found> &found) const;
    Row ours(const Row &answer) const;
    Values keyOf(const Row &row) const;
    QString ofCompany(const QString &condition, Values &values) const;
    bool marks() const;
    void sendInsert(Server &server, const Row &row);
    void sendUpdate(Server &server, const Change &change);

    Shop &m_shop;
    QString m_name, m_byKey;
    std::optional<QString> m_company;
    Row m_columns; ///< those of the twin, without values
    std::map<QStringList, qint64> m_numbers;
    std::vector<Values> m_keys; ///< by record number, from 1
    std::map<qint64, Change> m_changes;
};
