/*
 * Gives the benchmarks a plain SQLite connection to measure the program's own ways against. A Bare
 * hands out prepared statements, which the caller steps, resets and finalizes. insertOf builds
 * such a statement for a whole row, with the types taken from the schema.
 */
#pragma once
#include "store/functions.h"
#include "store/store.h"
#include <sqlite3.h>

/// The database alone, as a program without a Store would use it.
struct Bare {
    sqlite3 *db = nullptr;

    explicit Bare(const QString &file) {
        sqlite3_open(file.toUtf8(), &db);
        addFunctions(db);
        run("PRAGMA journal_mode=TRUNCATE");
        run("PRAGMA synchronous=FULL");
        // A negative size counts in KiB, so this allows about 32 MB of pages.
        run("PRAGMA cache_size=-32000");
    }
    ~Bare() { sqlite3_close_v2(db); }
    void run(const char *sql) { sqlite3_exec(db, sql, nullptr, nullptr, nullptr); }
    sqlite3_stmt *prepare(const QString &sql) {
        // Stays null if SQLite can't compile the text.
        sqlite3_stmt *statement = nullptr;
        sqlite3_prepare_v2(db, sql.toUtf8(), -1, &statement, nullptr);
        return statement;
    }
};

/// Insert statement for all fields, with the row's values bound except the first two.
inline sqlite3_stmt *insertOf(Bare &bare, const char *table, const Row &row) {
    QStringList names;
    for (int i = 0; i < row.size(); ++i) names << QString::fromStdString(row.name(i));
    sqlite3_stmt *statement =
        bare.prepare(QString("INSERT INTO %1 (%2) VALUES (%3)")
                         .arg(table, names.join(','), QStringList(row.size(), "?").join(',')));
    // Names come from the row but types from the schema by position, so the row must have its
    // fields in the schema's order. Every value is bound, field i to parameter i+1.
    for (int i = 0; i < row.size(); ++i) {
        const schema::Type type = schema::table(table)->fields[i].type;
        if (type == schema::Type::Number) {
            sqlite3_bind_int64(statement, i + 1, row.at(i).number().inUnits());
        } else if (type == schema::Type::Integer) {
            sqlite3_bind_int64(statement, i + 1, row.at(i).integer());
        } else {
            // toUtf8() makes a temporary that is gone after this line, so SQLite has to copy the
            // text.
            sqlite3_bind_text(statement, i + 1, row.at(i).text().toUtf8(), -1, SQLITE_TRANSIENT);
        }
    }
    return statement;
}
