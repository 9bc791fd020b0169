/*
 * Checks that a customer's points and prepaid money stay right through sales, voids, documents,
 * purges and recomputes. The running totals on the `ctm` row must agree with the rows in `outp`,
 * `adpoint` and `preout` that explain them. `sell`, `takeBack` and `book` change both sides in one
 * write, while `spoil` breaks the totals alone so that `recompute` has something to mend. Where
 * older rows are missing, entries under `openingNumber` make up the difference.
 */
#include "support/test_shop.h"
#include "trade/customers/balances.h"

namespace {
struct Ledger : testing::Test {
    TestShop shop;
    const QDate march{2026, 3, 1};

    Ledger() {
        // One code is the start of the other, so a range from A1 to A1 must not catch A10.
        for (const char *code : {"A1", "A10"}) shop.add("ctm", {{"ctmno", code}});
        switchTo(true);
    }
    void switchTo(bool on) {
        shop.settings.set(Setting::pts_enabled, on);
        shop.settings.set(Setting::pre_enabled, on);
    }
    /// A stored sale of A1.
    Row sell(QDate day, int earned, int used, int offset, const Row &returned = {}) {
        Row sale = shop.store.blank("outp");
        sale.take({{"tradeno", QString::number(++sales)},
                   {"ctmno", "A1"},
                   {"tradedate", day},
                   {"addpoint", Decimal(earned)},
                   {"usepoint", Decimal(used)},
                   {"othpay2", Decimal(offset)}});
        // The marks have to be on the row before it is inserted, since a later void or recompute
        // goes by them and not by the switches of that day. With a `returned` sale, that sale's
        // marks decide.
        markBalances(shop.settings, sale, returned);
        shop.store.write([&] {
            shop.store.insert("outp", sale);
            postBalances(shop, sale, +1);
        });
        return sale;
    }
    void takeBack(const Row &sale) {
        shop.store.write([&] {
            // Sums over the stored sales skip a row with this mark, and the posting of -1 takes
            // the sale out of the running total. With just one of the two, the next recompute
            // would change the balance.
            shop.store.execute("UPDATE outp SET outmark=? WHERE tradeno=?", {Decimal(1), sale["tradeno"]});
            postBalances(shop, sale, -1);
        });
    }
    /// "points prepaid"
    QString balances(const char *customer = "A1") {
        return balanceOf(shop.store, Balance::Points, customer).text() + ' ' +
               balanceOf(shop.store, Balance::Prepaid, customer).text();
    }
    QString openingEntries() {
        QStringList entries;
        for (const Row &row : shop.store.read("SELECT * FROM adpoint WHERE tradeno=?", {openingNumber}))
            entries << row["tradedate"].text() + " points " + row["addpoint"].text();
        for (const Row &row : shop.store.read("SELECT * FROM preout WHERE cashino=?", {openingNumber}))
            entries << row["datadate"].text() + " prepaid " + row["preamt"].text();
        return entries.join(", ");
    }
    void book(Balance balance, const Row &fields) {
        const char *table = balance == Balance::Points ? "adpoint" : "preout";
        Row document = shop.store.blank(table);
        document.take(fields);
        shop.store.write([&] {
            postDocument(shop.store, balance, document);
            shop.store.insert(table, document);
        });
    }
    /// Kind, change and balance of each line: "S+7=7".
    QString statement(Balance balance, QDate first, QDate last) {
        QStringList lines;
        // The kind is an index into `BODS`: B brings forward what came before the period, O is an
        // opening entry, D a document and S a sale.
        for (const StatementLine &line : statementOf(shop.store, balance, "A1", first, last))
            lines << QString("%1%2=%3").arg(QChar("BODS"[line.kind]), line.change.text(),
                                            line.balance.text());
        return lines.join(' ');
    }
    void recompute(const char *first = "A1", const char *last = "A10") {
        for (Balance balance : {Balance::Points, Balance::Prepaid})
            EXPECT_TRUE(recomputeBalances(shop.store, balance, first, last));
    }
    void spoil() {
        shop.store.write([&] { shop.store.execute("UPDATE ctm SET pointqty=?, prepay=?", {99, 99}); });
    }
    int sales = 0;
};
}

TEST_F(Ledger, AVoidGivesBackWhatTheSaleTookWhateverTheSwitchesSayNow) {
    const Row prepaid = sell(march, 10, 3, 100);
    switchTo(false);
    // Sold with the switches off, so its 40 doesn't touch the prepaid balance, and voiding it
    // later with them on gives nothing back.
    const Row ordinary = sell(march, 0, 0, 40);
    EXPECT_EQ(balances(), "7 -100");
    // Comes back from a sale that was counted, so it counts despite the switches: -100 + 30 = -70.
    sell(march, 0, 0, -30, prepaid);
    EXPECT_EQ(balances(), "7 -70");
    takeBack(prepaid);
    EXPECT_EQ(balances(), "0 30");
    switchTo(true);
    takeBack(ordinary);
    EXPECT_EQ(balances(), "0 30");
    EXPECT_EQ(balances("A10"), "0 0");
}

TEST_F(Ledger, OpeningEntriesHoldWhatIsNotOnFile) {
    sell(march, 10, 3, 100);
    takeBack(sell(march, 50, 0, 500));
    sell(march.addDays(1), 1, 0, 1);
    switchTo(false);
    sell(march, 0, 0, 40);
    shop.store.write([&] {
        // Has to come before the DELETE, as it sums the sales that are about to go: 7 points and
        // -100 prepaid, without the voided sale and the uncounted 40.
        openPurgedSales(shop.store, march);
        shop.store.execute("DELETE FROM outp WHERE tradedate<=?", {march});
        shop.store.execute("UPDATE ctm SET pointqty=? WHERE ctmno='A1'", {Decimal(20)});
        // The entry is the balance less what the rows explain: 20 - (7 + 1) = 12 points and -101 -
        // (-100 - 1) = 0 prepaid. The zero is written too.
        for (Balance balance : {Balance::Points, Balance::Prepaid})
            openImportedBalance(shop.store, balance, "A1", march.addDays(5));
    });
    EXPECT_EQ(openingEntries(),
              "2026-03-01 points 7, 2026-03-06 points 12, 2026-03-01 prepaid -100, 2026-03-06 prepaid 0");
    EXPECT_EQ(balances(), "20 -101");
    recompute();
    EXPECT_EQ(balances(), "20 -101");
    EXPECT_EQ(statement(Balance::Points, {}, march.addDays(9)), "O7=7 S1=8 O12=20");
    EXPECT_THROW(book(Balance::Prepaid, {{"cashino", openingNumber}}), Refusal);
}

TEST_F(Ledger, ARecomputeChangesNoBalanceThatWasTakenOver) {
    sell(march, 10, 3, 100);
    takeBack(sell(march, 50, 0, 500));
    shop.add("ctm", {{"ctmno", "A10"}, {"pointqty", 5}}); // the older program let a code be used twice
    shop.store.write([&] { shop.store.execute("UPDATE ctm SET prepay=? WHERE ctmno='A1'", {20}); });
    // The rows explain -100 while the balance is 20, hence the entry of 120. Repeating the run on
    // the same day or a day later adds no entry.
    for (const QDate day : {march, march, march.addDays(1)}) {
        shop.store.write([&] { openTakenOverBalances(shop.store, day); });
        recompute();
        EXPECT_EQ(balances(), "7 20");
    }
    EXPECT_EQ(openingEntries(), "2026-03-01 points 0, 2026-03-01 prepaid 120") << "nothing else is missing";
}

TEST_F(Ledger, AStatementListsThePeriodAfterWhatCameBefore) {
    const QDate next = march.addDays(1);
    book(Balance::Points, {{"tradedate", march}, {"ctmno", "A1"}, {"usepoint", 5}});
    book(Balance::Prepaid, {{"datadate", march}, {"ctmno", "A1"}, {"cashpay", 1000}, {"subpay", 200}});
    book(Balance::Points, {{"tradedate", next}, {"ctmno", "A1"}, {"addpoint", 4}});
    book(Balance::Points, {{"tradedate", next}, {"ctmno", "A10"}, {"addpoint", 77}});
    sell(march, 1, 0, 200);
    takeBack(sell(march, 50, 0, 500));
    sell(next, 10, 3, 100);
    sell(next, 0, 0, 0);
    book(Balance::Prepaid, {{"datadate", next}, {"ctmno", "A1"}, {"cashpay", 50}});
    sell(next.addDays(1), 2, 2, -30);

    // Brought forward is -5 + 1 = -4. The voided sale, the sale of zeros and the 77 of A10 get no
    // line. Within a day, points list sales before documents, and prepaid money the other way
    // round.
    EXPECT_EQ(statement(Balance::Points, next, next), "B-4=-4 S7=3 D4=7");
    EXPECT_EQ(statement(Balance::Prepaid, next, next), "B1000=1000 D50=1050 S-100=950");
    // Without a first date there is no B line. The last sale earns 2 and uses 2, so it is listed
    // although its change is 0.
    EXPECT_EQ(statement(Balance::Points, {}, next.addDays(1)), "S1=1 D-5=-4 S7=3 D4=7 S0=7");
    // The period ends before it starts, which leaves just the balance brought forward, without the
    // 30 of the later sale.
    EXPECT_EQ(statement(Balance::Prepaid, next.addDays(1), march), "B950=950");
    EXPECT_EQ(balances(), "7 980");
}

TEST_F(Ledger, ARecomputeMendsItsRangeAndNothingElse) {
    sell(march, 10, 3, 100);
    takeBack(sell(march, 50, 0, 500));
    switchTo(false);
    sell(march, 0, 0, 40);
    shop.add("outp", {{"tradeno", "old"}, {"ctmno", "A1"}, {"othpay2", 1}}); // doesn't say what it was
    book(Balance::Points, {{"ctmno", "A1"}, {"usepoint", 9}});
    book(Balance::Prepaid, {{"ctmno", "A1"}, {"cashpay", 1000}});
    spoil();
    // The range ends before it starts, so it matches nobody.
    recompute("A10", "A1");
    EXPECT_EQ(balances(), "99 99");
    recompute("A1", "A1");
    // Points are 7 - 9 = -2. Prepaid is 1000 - 100 - 1 = 899: the 40 is marked as not counted,
    // while the old sale without marks does count.
    EXPECT_EQ(balances(), "-2 899");
    EXPECT_EQ(balances("A10"), "99 99");
    recompute();
    EXPECT_EQ(balances("A10"), "0 0");
}

TEST_F(Ledger, ARecomputeKeepsASaleThatComesInBetweenAndCanBeStopped) {
    sell(march, 10, 0, 0);
    spoil();
    EXPECT_FALSE(recomputeBalances(shop.store, Balance::Points, "A1", "A1", [](double) { return false; }));
    EXPECT_EQ(balances(), "99 99");
    // The callback stores a sale in the middle of the run. 10 + 5 = 15 shows that this sale is
    // neither lost nor counted twice, and that the callback ran once.
    recomputeBalances(shop.store, Balance::Points, "A1", "A1", [&](double) {
        sell(march, 5, 0, 0);
        return true;
    });
    EXPECT_EQ(balances(), "15 99");
}
