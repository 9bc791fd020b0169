#include "support/test_shop.h"
#include "trade/balances.h"

namespace {
struct Ledger : testing::Test {
    TestShop shop;
    const QDate march{2026, 3, 1};

    Ledger() {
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
        markBalances(shop.settings, sale, returned);
        shop.store.write([&] {
            shop.store.insert("outp", sale);
            postBalances(shop, sale, +1);
        });
        return sale;
    }
    void takeBack(const Row &sale) {
        shop.store.write([&] {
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
    int sales = 0;
};
}

TEST_F(Ledger, AVoidGivesBackWhatTheSaleTookWhateverTheSwitchesSayNow) {
    const Row prepaid = sell(march, 10, 3, 100);
    switchTo(false);
    const Row ordinary = sell(march, 0, 0, 40);
    EXPECT_EQ(balances(), "7 -100");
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
        openPurgedSales(shop.store, march);
        shop.store.execute("DELETE FROM outp WHERE tradedate<=?", {march});
        shop.store.execute("UPDATE ctm SET pointqty=? WHERE ctmno='A1'", {Decimal(20)});
        for (Balance balance : {Balance::Points, Balance::Prepaid})
            openImportedBalance(shop.store, balance, "A1", march.addDays(5));
    });
    EXPECT_EQ(openingEntries(), "2026-03-01 points 7, 2026-03-06 points 12, 2026-03-01 prepaid -100");
    EXPECT_EQ(balances(), "20 -101");
}
