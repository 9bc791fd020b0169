/*
 * Compares the import of 100,000 goods from a CSV file with bare inserts of the same values, and
 * checks the memory used meanwhile. Both ways start each round with a fresh copy of an empty
 * database and write everything in one transaction. The bare way makes its cells in memory, so
 * reading and parsing the file count against the import alone.
 */
#include "bare.h"
#include "bench.h"
#include "store/formats/record_import.h"
#include <QFile>
#include <cstdio>

namespace {
constexpr int goodsInFile = 100'000;

QByteArrayList cellsOf(int goods) {
    // Starting at a million keeps each number at seven digits and so the barcode at 13.
    const QByteArray number = QByteArray::number(1'000'000 + goods);
    return {"G" + number, "阿里山高山茶 " + number, "471000" + number, "類" + QByteArray::number(goods % 40),
            "35"};
}

/// Megabytes that the process has held at most since the last call; 0 where the system doesn't tell.
double peakMemory() {
    QFile status("/proc/self/status"), reset("/proc/self/clear_refs");
    // The peak has to be read before it is reset: writing 5 to clear_refs sets VmHWM back to the
    // present size.
    const QString all = status.open(QFile::ReadOnly) ? status.readAll() : "";
    if (reset.open(QFile::WriteOnly)) reset.write("5");
    return all.section("VmHWM:", 1).section("kB", 0, 0).toDouble() / 1024;
}

void importing(Bench &bench) {
    const QTemporaryDir folder;
    QFile csv(folder.filePath("goods.csv"));
    if (!csv.open(QFile::WriteOnly)) throw std::runtime_error("no room for the file");
    csv.write("代號,名稱,條碼,類別,售價\r\n");
    for (int i = 0; i < goodsInFile; ++i) csv.write(cellsOf(i).join(',') + "\r\n");
    csv.close();

    const QString empty = folder.filePath("empty.db"), used = folder.filePath("used.db");
    Store(empty).build();
    const auto fresh = [&] {
        // QFile::copy doesn't overwrite, so the used file has to go first.
        QFile::remove(used);
        QFile::copy(empty, used);
        return used;
    };
    const auto ours = [&] {
        Store store(fresh());
        RecordImport goods(store, "goods", {"goodno", "goodname", "gbarcode", "kindno", "listprice"}, true);
        store.write([&] {
            readImportFile(csv.fileName(), {.titles = true}, [&](const FileLine &line) { goods.take(line); });
        });
    };
    const auto plain = [&] {
        Bare bare(fresh());
        sqlite3_stmt *insert = bare.prepare(
            "INSERT INTO goods (goodno, goodname, gbarcode, kindno, listprice) VALUES (?,?,?,?,3500000)");
        bare.run("BEGIN IMMEDIATE");
        for (int i = 0; i < goodsInFile; ++i) {
            const QByteArrayList cells = cellsOf(i);
            // SQLite needn't copy the texts: the cells live until the statement has been stepped,
            // and the next round binds new ones before it steps again. The price stands in the
            // SQL, so four values are enough.
            for (int at = 0; at < 4; ++at) sqlite3_bind_text(insert, at + 1, cells[at], -1, SQLITE_STATIC);
            sqlite3_step(insert);
            sqlite3_reset(insert);
        }
        bare.run("COMMIT");
        sqlite3_finalize(insert);
    };
    // Called for the reset alone, so that earlier peaks don't count; memory still in use at this
    // moment does.
    peakMemory();
    bench.compare("Importing 100,000 goods from CSV / bare inserts", 3, ours, plain);
    const double megabytes = peakMemory();
    // Exactly 300 already fails, while the 0 of a system that doesn't tell passes.
    bench.failures += megabytes >= 300;
    std::printf("%-60s %6.0f  limit %5d  %s\n", "Importing 100,000 goods: megabytes of memory", megabytes,
                300, megabytes >= 300 ? "TOO LARGE" : "ok");
}

const Benchmark benchmark("import", importing);
}
