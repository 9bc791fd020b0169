/*
 * Checks reading a table in slices, where a query holds {slice} and the reader runs it once for
 * each slice of ids or days. The fixture fills one table with 3000 sales. The tests compare the
 * sliced result with a single read, write from a second store between slices, and watch how large
 * the slices grow.
 */
#include "store/slices.h"
#include "support/test_shop.h"
#include <QElapsedTimer>

namespace {
const QDate newYear(2026, 1, 1);

/// Sales in no order of their days: 100 quiet days, one day larger than any first slice, and some without a
/// day.
struct SlicesTest : testing::Test, TestShop {
    SlicesTest() {
        store.write([&] {
            for (int i = 0; i < 3000; ++i) {
                // Odd numbers fall on day 50, even ones spread over days 0 to 100 by i * 7 % 101,
                // and the 31 multiples of 97 get no day.
                const QDate day = i % 97 == 0 ? QDate() : newYear.addDays(i % 2 ? 50 : i * 7 % 101);
                store.insert("inp", {{"tradeno", QString::number(i)}, {"tradedate", day}, {"tamount", i}});
            }
        });
    }
};
}

TEST_F(SlicesTest, EveryRecordComesOnceAndInOrder) {
    const struct {
        Slices slices;
        const char *whole;
    } cases[] = {
        {{"inp", "p"}, "1 ORDER BY id"},
        {{"inp", "p", "tradedate"}, "1 ORDER BY tradedate, id"},
        {{"inp", "p", "tradedate", newYear.addDays(10), newYear.addDays(60)},
         "tradedate BETWEEN '2026-01-11' AND '2026-03-02' ORDER BY tradedate, id"},
        {{"inp", "p", "tradedate", newYear.addDays(50), newYear.addDays(50)},
         "tradedate = '2026-02-20' ORDER BY id"},
        {{"inp", "p", "tradedate", newYear.addYears(1), {}}, "0"},
        {{"inp", "p", "tradedate", newYear.addDays(9), newYear}, "0"},
    };
    for (const auto &[slices, whole] : cases) {
        const QString order = slices.date.isEmpty() ? "id" : "tradedate, id";
        Rows rows;
        // {slice} stands between two parameters, so what replaces it must leave 5 for the first
        // and 2900 for the last.
        EXPECT_TRUE(readInSlices(
            store, slices,
            "SELECT id FROM inp p WHERE tamount > ? AND {slice} AND tamount < ? ORDER BY " + order, {5, 2900},
            [&](const Row &row) { rows.push_back(row); }));
        EXPECT_TRUE(rows ==
                    store.read(QString("SELECT id FROM inp WHERE tamount > ? AND tamount < ? AND ") + whole,
                               {5, 2900}))
            << whole;
    }
}

TEST_F(SlicesTest, AnotherStationWritesInBetweenAndTheReaderCanStop) {
    Store till(store.file());
    qint64 count = 0;
    const auto read = [&](const Going &going) {
        count = 0;
        return readInSlices(
            store, {"inp", {}, "tradedate"}, "SELECT count(*) AS [n:count] FROM inp WHERE {slice}", {},
            [&](const Row &row) { count += row["n"].integer(); }, going);
    };
    double last = 0;
    EXPECT_TRUE(read([&](double done) {
        EXPECT_GE(done, std::exchange(last, done));
        // Adds a sale on the last day after each slice. The count must still be 3000, so sales
        // that arrive during the reading stay out of it.
        till.write([&] { till.insert("inp", {{"tradedate", newYear.addDays(100)}}); });
        return true;
    }));
    EXPECT_EQ(count, 3000);
    EXPECT_EQ(last, 1);
    // Stopping at the first question leaves later slices unread, and the result says that the
    // reading was not finished.
    EXPECT_FALSE(read([](double) { return false; }));
    EXPECT_LT(count, 3000);
}

TEST_F(SlicesTest, NoSliceGrowsBecauseTheOneBeforeItHadFewRecords) {
    // Each busy day is followed by one with a single sale.
    store.write([&] {
        store.execute("DELETE FROM inp");
        // Sales 0 to 598 fall on day 0 and sale 599 on day 1, then 599 on day 2 and one on day 3,
        // and so on.
        for (int i = 0; i < 3600; ++i)
            store.insert("inp", {{"tradedate", newYear.addDays(i / 600 * 2 + (i % 600 == 599))}});
    });
    // Counts 1000 numbers for each sale, so the time of a slice follows the number of its records.
    const QString costly =
        "(WITH RECURSIVE n(i) AS (SELECT p.id UNION ALL SELECT i+1 FROM n WHERE i<p.id+999) "
        "SELECT count(*) FROM n)";
    double records = 0, most = 0, fastest = 1e9; // milliseconds for a record
    int slices = 0;
    QElapsedTimer time;
    time.start();
    readInSlices(
        store, {"inp", "p", "tradedate"},
        "SELECT count(*) AS [n:count], sum(" + costly + ") AS [work:count] FROM inp p WHERE {slice}", {},
        [&](const Row &row) { records = double(row["n"].integer()); },
        [&](double) {
            fastest = std::min(fastest, double(time.nsecsElapsed()) / 1e6 / records);
            if (++slices > 4) most = std::max(most, records); // the first ones only try
            time.restart();
            return true;
        });
    // The largest slice after the fourth, at the fastest rate measured, has to take less than 50
    // ms. A pause of the machine slows one slice but cannot raise that minimum.
    EXPECT_LT(most * fastest, 2 * 25);
}

TEST_F(SlicesTest, ASliceStaysSmallWhereNothingWasWanted) {
    store.write([&] {
        store.execute("WITH RECURSIVE n(i) AS (SELECT 3001 UNION ALL SELECT i+1 FROM n WHERE i<20000) "
                      "INSERT INTO inp (id) SELECT i FROM n");
    });
    int found = 0;
    // The plus keeps SQLite from seeking to the id, so the slices below 12601 are read in vain.
    // Had they grown without bound meanwhile, the first one with a find could bring all 7400
    // wanted records instead of at most 2000.
    readInSlices(
        store, {"inp"}, "SELECT id FROM inp WHERE {slice} AND +id > 12600", {}, [&](const Row &) { ++found; },
        [&](double) { return found == 0; });
    EXPECT_GT(found, 0);
    EXPECT_LE(found, 2000);
}
