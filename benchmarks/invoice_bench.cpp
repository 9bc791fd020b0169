/*
 * Shapes a copy of a million sales so that its unused invoice numbers are known, checks the search
 * for them once, and then times it against a plain reading of the same sales.
 */
#include "bare.h"
#include "bench.h"
#include "trade/invoice/blank_numbers.h"

namespace {
/// A million sales, of which the 100,000 of March and April 2024 have the numbers of one book.
void blankNumbers(Bench &bench) {
    QTemporaryDir folder;
    const QString file = folder.filePath("shop.db");
    QFile::copy(bench.database(0, 1000000), file);
    Store store(file);
    store.read("PRAGMA synchronous=OFF");
    store.write([&] {
        // With 2,000 sales a day, March and April have 122,000. Moving the last 11 days to May
        // leaves 100,000, whose numbers run from AB00120000 to AB00219999.
        store.execute(
            "UPDATE outp SET tradedate='2024-05-01' WHERE tradedate BETWEEN '2024-04-20' AND '2024-04-30'");
        store.execute(
            "UPDATE outp SET rem='/' || recpno WHERE tradedate BETWEEN '2024-03-01' AND '2024-04-30'");
        // The months count their years from 1911, so 11303 is March 2024. The book holds 110,000
        // numbers, of which the last 10,000, from 00220000 on, are unused: the single range
        // expected below.
        store.insert("recpseq", {{"tradeno", "1"},
                                 {"brecpmoth", "11303"},
                                 {"erecpmoth", "11304"},
                                 {"rphead3", "AB"},
                                 {"init3", "00120000"},
                                 {"final3", "00229999"}});
    });
    const BlankNumbers blank = findBlankNumbers(store, "11304").value();
    if (blank.ranges.size() != 1 || blank.ranges[0].first != 220000)
        throw std::logic_error("wrong blank numbers");

    Bare bare(file);
    sqlite3_stmt *read =
        bare.prepare("SELECT recpno, rem FROM outp WHERE tradedate BETWEEN '2024-03-01' AND '2024-04-30'");
    const auto plain = [&] {
        while (sqlite3_step(read) == SQLITE_ROW) sqlite3_column_text(read, 0), sqlite3_column_text(read, 1);
        // The statement is prepared once and rewound here, so that each round reads all the rows
        // again.
        sqlite3_reset(read);
    };
    bench.compare(
        "Blank numbers of 100,000 invoices / bare reading", 2, [&] { findBlankNumbers(store, "11304"); },
        plain);
    sqlite3_finalize(read);
}

const Benchmark benchmark("invoices", blankNumbers);
}
