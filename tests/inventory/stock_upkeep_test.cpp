/*
 * Checks that rebuilding the stock quantities gives what daily work has already kept, and that a
 * carry forward asks the right questions. BusyShop makes purchases, counts, sales and returns at
 * random while the clock moves on, then compares the quantities before and after a rebuild. It
 * does so again after a carry forward and after more trade on top of it. The CarryForward tests
 * store a few documents by hand, answer No and look only at the wording of the questions and
 * messages.
 */
#include "inventory/stock_desk.h"
#include "store/rows.h"
#include "support/test_cashier.h"
#include "trade/inventory/count.h"
#include "trade/stored_sale/returns.h"
#include "trade/stored_sale/void.h"

namespace {
/// A shop in which all that moves stock happens at random, over some weeks.
struct BusyShop : StockDesk, testing::WithParamInterface<bool> {
    // Filled at the end of the constructor, once the shop has its goods and settings. The random
    // choices of this fixture are drawn from it.
    std::optional<TestCashier> cashier;
    std::set<int> takenBack; ///< the ways in which it has happened

    BusyShop() {
        TestCashier::stockUp(shop);
        // Set again after stockUp, so that the default is W1 whatever that call has left.
        shop.settings.set(Setting::pos_default_store, "W1");
        shop.settings.set(Setting::goods_unit_conv, GetParam());
        shop.settings.set(Setting::sys_qty_decimals, 3);
        shop.settings.set(Setting::pur_avgcost_restore, true);
        cashier.emplace(shop, 15);
    }

    // Callers count on a number from 0 to highest with both ends included: upTo(1) is a coin toss,
    // and upTo(size - 1) is an index into a list.
    int upTo(int highest) { return cashier->upTo(highest); }
    /// A purchase of G0 would ask for the unit.
    QString anyGoods(bool purchase) { return QString("G%1").arg(purchase ? 1 + upTo(8) : upTo(9)); }
    QString anyWarehouse() { return upTo(1) ? "W1" : "W2"; }
    // The draw runs from -20000 to 180000 before the factor of 10, so about one quantity in ten is
    // negative.
    Decimal anyQuantity() { return Decimal::fromUnits(qint64(upTo(200000) - 20000) * 10); }
    // The source may carry a WHERE clause after the table name, as in takeBack. With no rows the
    // result is an empty Row, which callers test as false; this also keeps upTo from being asked
    // for -1.
    Row anyOf(const QString &source) {
        const Rows rows = shop.store.read("SELECT * FROM " + source + " ORDER BY id");
        return rows.empty() ? Row() : rows[upTo(int(rows.size()) - 1)];
    }

    /// Types a value into a cell.
    static void fill(RecordWindow &window, Row &line, const char *column, const Value &value) {
        line.set(column, value);
        window.lines()->filled(line, column);
    }

    /// Adds, edits or deletes a purchase or a count.
    void workOnDocument(bool purchase) {
        in(purchase ? "input" : "chkstock", [&](RecordWindow &window) {
            // Half of the calls look for a stored document to work on. The other half, and those
            // that find none, start a new one.
            const Row stored = upTo(1) ? anyOf(purchase ? "inp" : "sgoods") : Row();
            if (stored) window.goTo(stored["tradeno"]);
            // About one stored document in three is deleted. The return leaves only these steps,
            // and in() still closes the window.
            if (stored && upTo(2) == 0) {
                shop.messages.answers = {Answer::Yes};
                return window.press("delbtn");
            }
            window.press(stored ? "editbtn" : "newbtn");
            window.form().setValue("stno", anyWarehouse());
            // This is a copy: the changes below count for the window only once setLines gives the
            // lines back.
            Rows lines = window.lines()->lines();
            // Half of the time the first line goes, then up to three blank ones are added, so one
            // edit can drop, change and add goods at once.
            if (!lines.empty() && upTo(1)) lines.erase(lines.begin());
            lines.resize(lines.size() + upTo(3), shop.store.blank(purchase ? "ipitem" : "sgitem"));
            for (Row &line : lines) {
                // A blank line must get goods; one that has them is changed to others about one
                // time in four.
                if (line["goodno"].isBlank() || upTo(3) == 0)
                    fill(window, line, "goodno", anyGoods(purchase));
                if (!purchase && upTo(1)) fill(window, line, "stno", anyWarehouse());
                if (upTo(2)) fill(window, line, purchase ? "tradeqty" : "factqty", anyQuantity());
            }
            window.lines()->setLines(lines);
            // The answers are queued in the order in which saving is expected to ask: counts in
            // other units, counts to be added up, and a last No for a new document. Clearing first
            // keeps an answer left from earlier work from being taken for one of these.
            shop.messages.answers.clear();
            if (!purchase && !countedInOtherUnits(shop, lines).isEmpty())
                shop.messages.answers.push_back(Answer::Yes);
            if (!purchase && !addUpCounts(lines).isEmpty()) shop.messages.answers.push_back(Answer::Yes);
            if (!stored) shop.messages.answers.push_back(Answer::No);
            window.press("savebtn");
            // Back in Browsing, the document was saved. If not, the last message tells what
            // stopped it.
            EXPECT_EQ(window.state(), Editing::Browsing) << shop.messages.last().toStdString();
        });
    }

    void sell() {
        startSale(shop, cashier->sale);
        cashier->fill();
        cashier->pay();
        cashier->save(false);
    }

    /// A sale that nothing has happened to yet is voided, returned whole, or returned in part.
    void takeBack(int how) {
        // Leaves out voided sales and those tied to another one through mtradeno, on either side,
        // so each sale is taken back at most once. No mtradeno may be null here, as NOT IN would
        // then match nothing.
        const Row sale =
            anyOf("outp WHERE outmark=0 AND mtradeno='' AND tradeno NOT IN (SELECT mtradeno FROM outp)");
        if (!sale) return;
        const QString number = sale["tradeno"].text();
        const ReturnDesk at{"", anyWarehouse()};
        // Noted only after a sale was found, so that a draw without a sale to take back does not
        // count as a way tried.
        takenBack.insert(how);
        if (how == 0) return void(voidSale(shop, number));
        if (how == 1) return void(returnWholeSale(shop, at, wholeSaleToReturn(shop, number)));
        // The query goes by day, so the lines of other sales of that day have to be removed before
        // one is drawn.
        Rows lines = returnableOfDays(shop, sale["tradedate"].date(), sale["tradedate"].date());
        std::erase_if(lines, [&](const Row &line) { return line["tradeno"].text() != number; });
        Row line = lines.at(upTo(int(lines.size()) - 1));
        // Less than the full quantity of a single line, which makes this the return in part.
        line.set("tradeqty2", Decimal::ratio(line["tradeqty2"].number(), 2, 3, 3));
        returnLines(shop, at, {line});
    }

    void work(int steps) {
        for (; steps > 0; --steps) {
            // Five hours a step make 80 steps last 400 hours, more than 16 days, so documents lie
            // on both sides of a day five days back.
            shop.clock.time = shop.clock.time.addSecs(5 * 3600);
            // Of the twelve draws, 0 and 1 make a purchase, 2 and 3 a count, 4 to 8 a sale, and 9
            // to 11 take one back, with 9 taken off to give how as 0, 1 or 2.
            const int what = upTo(11);
            if (what < 4)
                workOnDocument(what < 2);
            else if (what < 9)
                sell();
            else
                takeBack(what - 9);
        }
    }

    void expectTheRebuildToChangeNothing() {
        // Covers both places where a quantity is kept: per warehouse in dgoods and in total in
        // goods. It reads the store anew at each call.
        const auto stock = [&] { return held() + all(shop.store.read("SELECT * FROM goods"), {"quantity"}); };
        const QString before = stock();
        in<QDialog>("chkqty", [](QDialog &window) {
            picture(window, "chkqty");
            click(window, "rebuild");
        });
        EXPECT_EQ(shop.messages.last(), "S 更新完成");
        EXPECT_EQ(stock(), before);
        // More than 10 spaces mean at least 12 rows, so the comparison cannot pass on a nearly
        // empty stock.
        EXPECT_GT(held().count(' '), 10);
    }
};
}

TEST_P(BusyShop, TheRebuildChangesNoQuantityBeforeOrAfterACarryForward) {
    work(80);
    // Voids, whole returns and partial returns must all have come up, or the rebuild would be
    // checked against less than the test promises.
    EXPECT_EQ(takenBack.size(), 3u);
    const QDate lastDay = shop.clock.today().addDays(-5);
    expectTheRebuildToChangeNothing();

    in<QDialog>("clstran", [&](QDialog &window) {
        choose(window, {{"lastday", lastDay}});
        picture(window, "clstran");
        shop.messages.answers = {Answer::Yes};
        click(window, "carry");
    });
    EXPECT_EQ(shop.messages.last(), "S刪除完畢!請重新進入系統!");
    EXPECT_EQ(shop.messages.asked.filter("張單據尚未結清").size(), 1);
    // The earliest sale left is later than the last day, so the carried ones are really gone and
    // the next rebuild has to do without them.
    EXPECT_GT(shop.store.readValue("SELECT tradedate FROM outp ORDER BY 1").date(), lastDay);
    expectTheRebuildToChangeNothing();

    // New work now builds on the carried quantities, and takes back only sales that are still
    // stored.
    work(30);
    expectTheRebuildToChangeNothing();
}

// Runs the test once without and once with goods_unit_conv, which the constructor reads through
// GetParam.
INSTANTIATE_TEST_SUITE_P(UnitConversion, BusyShop, testing::Bool());

using CarryForward = StockDesk;

TEST_F(CarryForward, AsksAboutEInvoicesThatWereNeverTransferred) {
    const QDate lastDay(2026, 2, 28);
    int number = 0;
    const auto sell = [&](QDate day, const char *invoice, const Row &marks, const char *code = "0815") {
        const QString key = QString::number(++number);
        const Row sale{{"tradeno", key}, {"tradedate", day}, {"recpno", invoice}, {"chkcode", code}};
        shop.add("outp", joined(sale, marks));
    };
    // Two of these seven are to be counted: this one, never transferred, and the next, whose void
    // is not. The others drop out for being transferred, for a void already marked in btransmk,
    // for having no invoice number, for a later day, or for an empty chkcode.
    sell(lastDay.addDays(-40), "AB00000001", {});
    sell(lastDay, "AB00000002", {{"transmk", 1}, {"outmark", 1}}); // its void is still to be told
    sell(lastDay, "AB00000003", {{"transmk", 1}});
    sell(lastDay, "AB00000004", {{"outmark", 1}, {"btransmk", 1}});
    sell(lastDay, "", {});
    sell(lastDay.addDays(1), "AB00000005", {});
    sell(lastDay, "AB00000006", {}, ""); // on paper
    in<QDialog>("clstran", [&](QDialog &window) {
        choose(window, {{"lastday", lastDay}});
        const auto question = [&](const char *button) {
            // No leaves the documents in place, so the same sales serve for the next question.
            shop.messages.answers = {Answer::No};
            click(window, button);
            return shop.messages.asked.last();
        };
        shop.settings.set(Setting::einv_enabled, true);
        EXPECT_TRUE(holds(question("carry"), "有 2 張電子發票尚未轉檔"));
        EXPECT_TRUE(holds(question("sales"), "有 2 張電子發票尚未轉檔"));
        EXPECT_FALSE(question("purchases").contains("電子發票"));
        shop.settings.set(Setting::einv_enabled, false);
        EXPECT_FALSE(question("carry").contains("電子發票"));
    });
}

TEST_F(CarryForward, TakesNoDayToComeAndNamesWhatWouldGo) {
    const QDate today = shop.clock.today();
    for (const char *table : {"outp", "inp"}) shop.add(table, {{"tradeno", "1"}, {"tradedate", today}});
    in<QDialog>("clstran", [&](QDialog &window) {
        // With one sale and one purchase stored, each of the first two buttons names 1 document,
        // and carry names both.
        for (const auto &[button, documents] : {std::pair("purchases", 1), {"sales", 1}, {"carry", 2}}) {
            choose(window, {{"lastday", today.addYears(1)}});
            click(window, button);
            EXPECT_EQ(shop.messages.last(), "S 結轉日期不可晚於今天,請檢查");
            // Today itself is still allowed, so this time a question comes instead of the refusal.
            choose(window, {{"lastday", today}});
            shop.messages.answers = {Answer::No};
            click(window, button);
            EXPECT_TRUE(shop.messages.last().startsWith('N'));
            // The date is shown in the ROC calendar, where year 115 is 2026.
            EXPECT_TRUE(holds(shop.messages.last(), QString("115.03.16 止的 %1 張單據").arg(documents)));
        }
    });
}
