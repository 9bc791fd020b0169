#include "support/test_cashier.h"
#include "trade/customers/ledger.h"
#include "trade/stored_sale/void.h"

namespace {
/// All stock and all balances that aren't 0.
QString holdings(Store &store) {
    QStringList all;
    for (const char *sql : {"SELECT goodno, quantity FROM goods", "SELECT goodno, quantity FROM dgoods",
                            "SELECT ctmno, pointqty FROM ctm", "SELECT ctmno, prepay FROM ctm"})
        for (const Row &row : store.read(sql))
            if (!row.at(1).isBlank()) all << row.at(0).text() + '=' + row.at(1).text();
    return all.join(' ');
}
}

TEST(Void, TakesBackWhatTheSalesMovedWhateverTheSwitchesSayNow) {
    TestShop shop;
    TestCashier::stockUp(shop);
    shop.add("ctm", {{"ctmno", "V1"}, {"prepay", 100000}, {"pointqty", 50}});
    const QString before = holdings(shop.store);
    TestCashier cashier(shop);
    QStringList numbers;
    while (numbers.size() < 30) {
        shop.settings.set(Setting::pre_enabled, numbers.size() % 2 == 0);
        startSale(shop, cashier.sale);
        cashier.fill();
        if (saleRefusal(shop, cashier.sale, true)) continue;
        cashier.pay();
        cashier.sale.set("ctmno", "V1");
        cashier.sale.setTender(Tender::Other2, 30);
        numbers << cashier.save().header["tradeno"].text();
    }
    EXPECT_EQ(balanceOf(shop.store, Balance::Prepaid, "V1"), 100000 - 15 * 30);

    for (const QString &number : numbers) voidSale(shop, number);
    EXPECT_EQ(holdings(shop.store), before);
    EXPECT_THROW(voidSale(shop, numbers[0]), Refusal);
    EXPECT_THROW(voidSale(shop, "NONE"), Refusal);
    EXPECT_EQ(holdings(shop.store), before);
}

TEST(Void, IsNeverDatedBeforeItsSale) {
    TestShop shop;
    const QDate tomorrow(2026, 3, 17); // in the evening a shop may sell for the next day
    for (const char *number : {"S1", "S2", "S3"})
        shop.add("outp", {{"tradeno", number}, {"tradedate", tomorrow}, {"tradetime", "22:30"}});
    EXPECT_EQ(refusalOf([&] {
                  voidSale(shop, "S1", {shop.clock.now(), "wrong"});
              }),
              "S 作廢日期不可早於發票日期,請檢查");
    voidSale(shop, "S2");
    shop.clock.time = QDateTime(tomorrow, QTime(9, 0));
    voidSale(shop, "S3", {shop.clock.now(), "wrong"});
    for (const char *number : {"S2", "S3"}) {
        const Row sale = shop.store.find("outp", "tradeno", number);
        EXPECT_EQ(sale["brecpdate"].text() + ' ' + sale["btime"].text(), "2026-03-17 22:30") << number;
    }
}

TEST(Void, IsRefusedWhereACustomerWhoIsGoneWouldGetMoneyBack) {
    TestShop shop;
    shop.settings.set(Setting::pre_enabled, true);
    shop.add("outp", {{"tradeno", "S1"}, {"ctmno", "C1"}, {"othpay2", 200}});
    EXPECT_TRUE(refusalOf([&] { voidSale(shop, "S1"); }).contains("已不在檔內"));
    shop.add("ctm", {{"ctmno", "C1"}});
    voidSale(shop, "S1");
    EXPECT_EQ(shop.store.find("ctm", "ctmno", "C1")["prepay"].number(), 200);
}

TEST(Void, GivesBackPiecesAndPointsAndNotesWhen) {
    TestShop shop;
    shop.settings.set(Setting::goods_unit_conv, true);
    shop.add("goods", {{"goodno", "CAN"}});
    shop.add("ctm", {{"ctmno", "V1"}, {"pointqty", 50}});
    shop.add("outp", {{"tradeno", "S1"}, {"ctmno", "V1"}, {"pointmk", 1}, {"addpoint", 10}, {"usepoint", 4}});
    shop.add(
        "opitem",
        {{"tradeno", "S1"}, {"goodno", "CARTON"}, {"tradeqty", 1}, {"goodno2", "CAN"}, {"wtradeqty", 12}});
    voidSale(shop, "S1");
    EXPECT_EQ(holdings(shop.store), "CAN=12 CAN=12 V1=44");
    const Row sale = shop.store.find("outp", "tradeno", "S1");
    EXPECT_EQ(sale["brecpdate"].text() + ' ' + sale["btime"].text(), "2026-03-16 10:00");
}
