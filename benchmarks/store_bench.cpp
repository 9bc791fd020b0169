/*
 * Shows what the Store class adds to SQLite itself, once in writing and once in reading. A header
 * with ten lines is saved, and one code is looked up among 300,000, each time through the store
 * and through a prepared statement. Both sides write the same values into files of their own, but
 * read from one and the same file.
 */
#include "bare.h"
#include "bench.h"

namespace {
/// A document of a shop's usual kind: every third field filled.
Row filled(Store &store, const char *table) {
    // Fills the fields 0, 3, 6 and so on and leaves the others as blank() gives them: of ten
    // fields, four are filled.
    Row row = store.blank(table);
    int i = 0;
    for (const schema::Field &field : schema::table(table)->fields) {
        if (i++ % 3) continue;
        if (field.type == schema::Type::Text) row.set(field.name, "珍珠奶茶");
        if (field.type == schema::Type::Number) row.set(field.name, 1);
        if (field.type == schema::Type::Date) row.set(field.name, QDate(2026, 3, 16));
    }
    return row;
}

void saving(Bench &bench) {
    QTemporaryDir folder;
    Store store(folder.filePath("ours.db"));
    { Store schema(folder.filePath("bare.db")); }
    // The Store above lived just long enough to leave the tables in the file, which the inserts
    // prepared next rely on.
    Bare bare(folder.filePath("bare.db"));
    Row header = filled(store, "outp"), line = filled(store, "opitem");
    sqlite3_stmt *headerInsert = insertOf(bare, "outp", header), *lineInsert = insertOf(bare, "opitem", line);
    // One more than the place in the row, since SQLite numbers parameters from 1.
    const int headerKey = header.find("tradeno") + 1, lineKey = line.find("tradeno") + 1,
              number = line.find("pkno") + 1;

    int sale = 0, bareSale = 0;
    const auto ours = [&] {
        const QString tradeno = QString::number(++sale);
        header.set("tradeno", tradeno);
        line.set("tradeno", tradeno);
        store.write([&] {
            store.insert("outp", header);
            for (int i = 0; i < 10; ++i) {
                // The one value that tells the ten lines of a sale apart.
                line.set("pkno", i);
                store.insert("opitem", line);
            }
        });
    };
    const auto plain = [&] {
        const QByteArray tradeno = QByteArray::number(++bareSale);
        bare.run("BEGIN IMMEDIATE");
        // SQLITE_STATIC spares a copy. The text must then live until the last step that uses it,
        // and tradeno does, to the end of this run.
        sqlite3_bind_text(headerInsert, headerKey, tradeno, -1, SQLITE_STATIC);
        sqlite3_step(headerInsert);
        sqlite3_reset(headerInsert);
        // Bound once for all ten lines, as a reset leaves bindings in place.
        sqlite3_bind_text(lineInsert, lineKey, tradeno, -1, SQLITE_STATIC);
        for (int i = 0; i < 10; ++i) {
            sqlite3_bind_int(lineInsert, number, i);
            sqlite3_step(lineInsert);
            sqlite3_reset(lineInsert);
        }
        bare.run("COMMIT");
    };
    bench.compare("A header and ten lines saved: store / prepared statements", 2, ours, plain);
    sqlite3_finalize(headerInsert);
    sqlite3_finalize(lineInsert);
}

void lookingUp(Bench &bench) {
    const QString file = bench.database(300000, 0);
    Store store(file);
    Bare bare(file);
    sqlite3_stmt *statement = bare.prepare("SELECT * FROM goods WHERE goodno=?");
    const int columns = sqlite3_column_count(statement);
    int next = 0;
    // Both sides draw from this one sequence. It jumps through the table, beginning with G007919,
    // and doesn't favour neighbouring rows that were just read.
    const auto code = [&] { return QString("G%1").arg((next += 7919) % 300000, 6, 10, QChar('0')); };
    const auto ours = [&] {
        if (!store.find("goods", "goodno", code())) std::abort();
    };
    const auto plain = [&] {
        // Copied by SQLite, because the UTF-8 text is gone before the step below.
        sqlite3_bind_text(statement, 1, code().toUtf8(), -1, SQLITE_TRANSIENT);
        if (sqlite3_step(statement) != SQLITE_ROW) std::abort();
        // Fetches every value in its own type, so that the bare side, too, reads the whole row and
        // doesn't merely find it.
        for (int i = 0; i < columns; ++i) {
            if (sqlite3_column_type(statement, i) == SQLITE_INTEGER) {
                sqlite3_column_int64(statement, i);
            } else {
                sqlite3_column_text(statement, i);
            }
        }
        sqlite3_reset(statement);
    };
    bench.compare("A code found among 300,000 goods: store / prepared statement", 2, ours, plain);
    sqlite3_finalize(statement);
}

const Benchmark first("store", saving), second("look-up", lookingUp);
}
