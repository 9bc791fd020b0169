#pragma once
#include "store/store.h"

/// SQL that a maintainer types, on the tables of the shop. Amounts read and are written as people write them
/// (35.5, not the stored 3550000), dates as 2026-12-26 or 2026/12/26. SELECT ufixdbf('/old/data/OUTP.DBF')
/// and ufixfpt() repair .DBF and .FPT files. SELECT, INSERT, UPDATE and DELETE work; whatever could harm the
/// structure is refused.
class TypedSql {
public:
    explicit TypedSql(const QString &storeFile);

    struct Result {
        Rows rows;
        qint64 changed = 0;
        /// The first rows, a line for each, or how many records were changed.
        QString text() const;
    };
    /// Runs the command whole or not at all. Throws a Refusal for a mistake in it, and StoreError when the
    /// disk fails.
    Result run(const QString &command);

private:
    void define(const schema::Table &table);
    Values takeRecord(QStringList &columns, const char *format);

    friend struct SqlFunctions;
    Store m_store;
    std::map<const schema::Field *, Value> m_record; ///< what the statement gives the present record
    QString m_refusal;                               ///< why one of its records couldn't be stored
    qint64 m_changed = 0;
    bool m_storing = false;
};
