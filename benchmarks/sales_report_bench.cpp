/*
 * Checks that reports about one day, and the opening of a customer's history, take hardly longer
 * in a shop with 1,000,000 sales than in one with 1,000. A year's statistics are compared with a
 * bare statement, and the wait they cause a till is measured along with the reading of the history
 * to its end. BusyShop fills both shops by one formula, counted back from the same last day, so
 * that this day is alike in both.
 */
#include "all_windows.h"
#include "bare.h"
#include "bench.h"
#include "framework/forms/form.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include "home/installation.h"
#include "reports/day_summary.h"
#include "trade/sale/sale.h"
#include "trade/stored_sale/returns.h"
#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QTimer>

namespace {
const QDate lastDay(2025, 12, 31);
constexpr int goods = 100000;

/// A shop that has made 1,000 sales of two lines on each of so many days, all to its walk-in customer.
struct BusyShop {
    QTemporaryDir folder;
    SilentMessages messages;
    Installation installation{folder.path(), messages};
    Shop &shop = installation.shop;
    WindowTable windows = allWindows();

    explicit BusyShop(int days) {
        Store &store = shop.store;
        // Counts down from the bound value to 0 and so yields one row more than that value, which
        // is why the bindings subtract 1. Going down, it stores the oldest sales first.
        const QString count = "WITH RECURSIVE n(i) AS (SELECT ? UNION ALL SELECT i-1 FROM n WHERE i>0) ";
        const QString sale =
            "printf('S%07d', 9999999 - %1), date('2025-12-31', -(%1/1000) || ' days'), 'C001'";
        // Number, date and customer of the sale that lies so many places before the newest: 0 is
        // S9999999 on 2025-12-31, 2500 is S9997499 two days earlier. Sales and lines share it, so
        // that they fit together.
        const auto saleAt = [&](const char *place) { return QString(sale).replace("%1", place); };
        store.write([&] {
            store.execute(count + "INSERT INTO goods (goodno, goodname, kindno) "
                                  "SELECT printf('G%06d', i), '商品' || i, i%20 FROM n",
                          {goods - 1});
            // The amount of 70 is that of the two lines of 35 each below.
            store.execute(
                count + "INSERT INTO outp (tradeno, tradedate, ctmno, tamount, moneypay, cashpay) SELECT " +
                    saleAt("i") + ", ?, ?, ? FROM n",
                {days * 1000 - 1, Decimal(70), Decimal(70), Decimal(70)});
            store.execute(count +
                              "INSERT INTO opitem (tradeno, tradedate, ctmno, pkno, line_no, goodno, "
                              "tradeqty, saleprice) SELECT " +
                              saleAt("i/2") + ", i%2, i%2*100000, printf('G%06d', i*i/7%?), ?, ? FROM n",
                          {days * 2000 - 1, goods, Decimal(1), Decimal(35)});
        });
    }

    void in(const char *name, const std::function<void(QWidget &)> &work) {
        Sale sale(shop.store.blank("outp"), shop.store.blank("opitem"), {});
        sale.set("ctmno", "C001");
        // Set before open(), which returns only once the window is closed: the timer fires inside
        // its event loop. For the same reason the references it captures are still valid then.
        QTimer::singleShot(0, [&] {
            auto *window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            work(*window);
            window->done(0);
        });
        Desk{shop, windows}.with(sale).open(name);
    }
    void openHistory() {
        in("lookoutph", [](QWidget &window) { window.repaint(); });
    }
    void goToEndOfHistory() {
        in("lookoutph", [](QWidget &window) { window.findChild<RowList *>()->complete(); });
    }
    void countYear() {
        in("chktran", [](QWidget &window) {
            window.findChild<Form *>()->show({{"ldbdate", QDate(2025, 1, 1)}, {"ldedate", lastDay}});
            window.findChild<QAbstractButton *>("load")->click();
            // An empty list would make a fast but worthless run.
            if (window.findChild<RowList *>()->size() == 0) std::abort();
        });
    }
};

void reporting(Bench &bench) {
    theme::apply(*qApp, 1);
    BusyShop old(1000), young(1);
    const auto compare = [&](const char *name, const std::function<void(BusyShop &)> &work) {
        bench.compare(
            name, 1.5, [&] { work(old); }, [&] { work(young); });
    };
    compare("One day's report: 1,000,000 sales / 1,000", [](BusyShop &at) { daySummary(at.shop, lastDay); });
    compare("One day's returnable lines: 1,000,000 sales / 1,000", [](BusyShop &at) {
        // 1,000 sales of two lines each make 2,000, however old the shop is.
        if (returnableOfDays(at.shop, lastDay, lastDay).size() != 2000) std::abort();
    });
    compare("The walk-in customer's history opens: 1,000,000 / 1,000",
            [](BusyShop &at) { at.openHistory(); });

    Bare bare(old.shop.store.file());
    bench.compare(
        "A year's statistics of 100,000 goods / the bare statement", 2.5, [&] { old.countYear(); },
        [&] {
            // CROSS JOIN holds SQLite to this order, lines first and then the sale of each. The
            // plus before the last goodno keeps an index on that column from being used for the
            // grouping.
            bare.run("SELECT i.goodno, sum(i.tradeqty), sum(imul(i.tradeqty, i.saleprice, 0)) "
                     "FROM opitem i CROSS JOIN outp o ON o.tradeno = i.tradeno "
                     "WHERE i.tradedate BETWEEN '2025-01-01' AND '2025-12-31' AND o.outmark = 0 GROUP BY "
                     "+i.goodno");
        });
    bench.tillWaits("A till's longest wait: statistics, the end of the history", 200, old.shop.store.file(),
                    [&] {
                        old.countYear();
                        old.goToEndOfHistory();
                    });
}

const Benchmark benchmark("reports", reporting);
}
