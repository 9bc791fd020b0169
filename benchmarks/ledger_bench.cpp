/*
 * Times the recomputing of 100,000 customers' points from a million sales against a bare grouped
 * sum, then repeats it while a second thread sells to one of those customers. That second part
 * fails if a sale waits longer than 1,000 ms or if a point goes missing. The figures in fill(),
 * spoil() and sellMeanwhile() depend on one another.
 */
#include "bare.h"
#include "bench.h"
#include "trade/customers/ledger.h"
#include <QElapsedTimer>
#include <atomic>
#include <thread>

namespace {
/// 100,000 customers with ten sales each, every one of which earns points.
void fill(Store &store) {
    // Yields 0 up to one less than the first bound value, so the row count leads each parameter
    // list.
    const QString numbers = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i+1 FROM n WHERE i+1<?) ";
    store.write([&] {
        store.execute(numbers + "INSERT INTO ctm (ctmno, pointqty) SELECT printf('C%06d', i), ? FROM n",
                      {100000, Decimal(20)});
        // 7919 shares no factor with 100,000, so the sales scatter and each customer gets exactly
        // ten. Each leaves 3 - 1 = 2 points, and ten of them make the 20 stored above.
        store.execute(numbers + "INSERT INTO outp (tradeno, tradedate, ctmno, addpoint, usepoint) "
                                "SELECT printf('S%07d', i), date('2024-01-01', (i/2000) || ' days'), "
                                "printf('C%06d', i*7919%100000), ?, ? FROM n",
                      {1000000, Decimal(3), Decimal(1)});
    });
}

/// Makes the balances of 1,000 customers wrong.
void spoil(Store &store) {
    store.write([&] {
        // Hits the ids 100, 200 up to 100,000. Id 100 is C000099, the customer of sellMeanwhile().
        store.execute("UPDATE ctm SET pointqty=0 WHERE id IN (SELECT id*100 FROM ctm WHERE id<=1000)");
    });
}

void recompute(Store &store) { recomputeBalances(store, Balance::Points, "C000000", "C999999"); }

/// Another till sells to one of the customers whose balance is wrong.
void sellMeanwhile(Bench &bench, Store &store) {
    const QString customer = "C000099";
    std::atomic<bool> selling = true;
    qint64 longest = 0, sold = 0;
    std::thread till([&, file = store.file()] {
        // A connection of its own, as a separate till would have.
        Store own(file);
        while (selling) {
            QElapsedTimer timer;
            timer.start();
            // Sale and balance go in one transaction, so a recomputation sees both or neither.
            own.write([&] {
                own.insert("outp",
                           {{"tradeno", QString::number(++sold)}, {"ctmno", customer}, {"addpoint", 1}});
                addToBalance(own, Balance::Points, customer, 1);
            });
            longest = std::max(longest, timer.elapsed());
            std::this_thread::sleep_for(std::chrono::milliseconds(40));
        }
    });
    for (int i = 0; i < 3; ++i) {
        spoil(store);
        recompute(store);
    }
    selling = false;
    // Only after the join may sold and longest be read, as they are not atomic.
    till.join();
    // Each sale made meanwhile adds one point to the 20: after 70 sales the balance must be 90.
    const bool kept = balanceOf(store, Balance::Points, customer) == 20 + sold,
               good = kept && longest <= 1000;
    bench.failures += !good;
    std::printf("%-60s %6d  limit  1000  %s (ms)\n", "The longest wait of a till that sells meanwhile",
                int(longest),
                good   ? "ok"
                : kept ? "TOO SLOW"
                       : "POINTS LOST");
}

void recomputing(Bench &bench) {
    const QTemporaryDir folder;
    Store store(folder.filePath("zaradido.db"));
    fill(store);
    Bare bare(store.file());
    bench.compare(
        "Points of 100,000 customers: recompute / bare grouped sums", 2, [&] { recompute(store); },
        [&] {
            bare.run("SELECT ctmno, sum(addpoint-usepoint) FROM outp WHERE addpoint<>usepoint AND outmark=0 "
                     "GROUP BY ctmno");
        },
        5, [&] { spoil(store); });
    sellMeanwhile(bench, store);
}

const Benchmark benchmark("recompute", recomputing);
}
