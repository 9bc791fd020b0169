#include "support/test_sales.h"
#include "trade/returns.h"
#include "trade/unpaid.h"
#include "trade/void.h"

namespace {
struct ReturnsTest : testing::Test {
    TestShop shop;
    const ReturnDesk at{"boss", "S2"};

    ReturnsTest() { TestCashier::stockUp(shop); }

    Rows returnable() { return returnableOfDays(shop, {}, shop.clock.today()); }
    Row giveBack(Row line, Decimal quantity) {
        line.set("tradeqty2", quantity);
        return shop.store.find("outp", "tradeno", returnLines(shop, at, {line}).front());
    }
    Row giveAllBack(const QString &number) {
        const Row paid = shop.store.find("outp", "tradeno", number);
        return shop.store.find("outp", "tradeno", returnWholeSale(shop, at, number, paid));
    }
    Decimal stock(const char *goods) {
        return shop.store.find("goods", "goodno", goods)["quantity"].number();
    }
};
}

TEST_F(ReturnsTest, ALineIsRefundedInCashWithItsShareOfAllowanceAndTax) {
    shop.settings.set(Setting::tax_per_item, true);
    const struct {
        const char *goods;
        int taxKind, allowance, quantity;
        const char *refund;
    } cases[] = {{"G1", 2, 100, 3, "-270 0 -270 -270"},
                 {"G1", 2, 100, 1, "-70 0 -70 -70"},
                 {"G1", 1, 105, 3, "-270 -14 -284 -284"},
                 {"G2", 1, 0, 3, "-300 0 -300 -300"}}; // free of tax
    for (const auto &[goods, taxKind, allowance, quantity, refund] : cases) {
        const QString sale =
            sell(shop, {{goods, 3, 100}, {"G6", 1, 700}}, {{"taxmark", taxKind}, {"discount", allowance}});
        const Row back = giveBack(returnableOfGoods(shop, goods).back(), quantity);
        EXPECT_EQ(told(back, {"amount", "tax", "tamount", "cashpay"}), refund);
        EXPECT_EQ(told(back, {"mtradeno", "salesno", "stno"}), sale + " boss S2");
        EXPECT_EQ(unpaidOf(back), Decimal());
    }
}

TEST_F(ReturnsTest, EarlierReturnsUseUpTheLinesInOrder) {
    sell(shop, {{"G1", 3, 10}, {"G2", 1, 10}, {"G1", 2, 20}});
    giveBack(returnable()[0], 2);
    EXPECT_EQ(told(returnable(), {"goodno", "tradeqty2"}), "G1 1, G2 1, G1 2");
    const Row second = giveBack(returnable()[2], 2);
    EXPECT_EQ(told(returnable(), {"goodno", "tradeqty2"}), "G2 1, G1 1");
    voidSale(shop, second["tradeno"].text());
    EXPECT_EQ(told(returnableOfGoods(shop, "G1"), {"tradeqty2"}), "1, 2");
    EXPECT_EQ(returnLines(shop, at, returnable()).size(), 3);
    EXPECT_TRUE(returnable().empty());
    EXPECT_EQ(stock("G1"), Decimal());
}

TEST_F(ReturnsTest, WhatNoLongerHoldsAtTheSaveIsRefusedAndLeavesNoTrace) {
    const QString partly = sell(shop, {{"G1", 3, 10}, {"G2", 1, 10}}), voided = sell(shop, {{"G3", 1, 10}}),
                  whole = sell(shop, {{"G4", 1, 10}});
    const Rows seen = returnable();
    giveBack(seen[0], 1);
    voidSale(shop, voided);
    giveAllBack(whole);
    TestCashier cashier(shop);
    cashier.scan("G5");
    cashier.pay();
    const QString invoiced = cashier.save().header["tradeno"].text();

    const Rows before = shop.store.read("SELECT * FROM opitem");
    const std::pair<std::function<void()>, const char *> cases[] = {
        {[&] { giveBack(seen[0], 0); }, "必須大於 0"},
        {[&] {
             returnLines(shop, at, {seen[1], seen[0]});
         },
         "大於可退貨"},
        {[&] { giveBack(seen[2], 1); }, "已作廢"},
        {[&] { giveBack(returnable().back(), 1); }, "已有開發票"},
        {[&] { giveAllBack(partly); }, "部分退貨"},
        {[&] { giveAllBack(voided); }, "已作廢"},
        {[&] { giveAllBack(whole); }, "無銷貨明細可退貨"},
        {[&] { giveAllBack(invoiced); }, "有開立發票"}};
    for (const auto &[steps, words] : cases) EXPECT_TRUE(refusalOf(steps).contains(words)) << words;
    EXPECT_EQ(shop.store.read("SELECT * FROM opitem"), before);
}

TEST_F(ReturnsTest, PartsGiveBackTheStockThatTheSaleTookWhateverTheGoodsSayToday) {
    shop.store.write([&] {
        shop.store.execute("UPDATE goods SET pqty = ? WHERE goodno = 'G8'", {Decimal::from(u"0.3333")});
    });
    sell(shop, {{"G8", 3, 10}});
    ASSERT_EQ(stock("G0"), Decimal(-1));
    shop.store.write([&] { shop.store.execute("UPDATE goods SET pqty = ?, pgoodno = 'G1'", {12}); });
    for (int i = 0; i < 3; ++i) giveBack(returnable().front(), 1);
    EXPECT_EQ(told(shop.store.read("SELECT * FROM dgoods ORDER BY stno"), {"stno", "goodno", "quantity"}),
              "S1 G0 -1, S2 G0 1");
}

TEST_F(ReturnsTest, AWholeReturnClearsTheChargeAndRefillsThePrepaymentButLeavesThePoints) {
    shop.settings.set(Setting::pre_enabled, true);
    shop.settings.set(Setting::pts_enabled, true);
    shop.add("ctm", {{"ctmno", "C1"}, {"prepay", 500}, {"pointqty", 50}});
    const QString sale =
        sell(shop, {{"G1", 2, 550}, {"G2", -1, 100}},
             {{"ctmno", "C1"}, {"taxmark", 2}, {"othpay2", 300}, {"debtamt", 600}, {"discount", 20}});
    writeOff(shop.store, {{{"tradeno", sale}, {"thispay", 200}}});
    const Value points = shop.store.find("ctm", "ctmno", "C1")["pointqty"];
    shop.settings.set(Setting::pre_enabled, false);

    EXPECT_EQ(told(giveAllBack(sale), {"tamount", "discount", "cashpay", "othpay2", "debtamt", "imaxno"}),
              "-1000 -20 -80 -300 -400 2");
    EXPECT_EQ(getunpay(shop, "C1"), Decimal());
    EXPECT_EQ(told(shop.store.find("ctm", "ctmno", "C1"), {"prepay", "pointqty"}), "500 " + points.text());
    EXPECT_EQ(stock("G1").abs() + stock("G2").abs(), Decimal());
    EXPECT_TRUE(returnable().empty());
}

TEST_F(ReturnsTest, BelongsToTheBusinessDayAndIsNumberedWhereSalesAreTyped) {
    sell(shop, {{"G1", 1, 10}});
    shop.settings.set(Setting::num_sales_mode, '1');
    for (const Setting on :
         {Setting::shift_overnight_enabled, Setting::shift_overnight, Setting::shift_overnight_rule})
        shop.settings.set(on, true);
    shop.settings.set(Setting::shift_overnight_time, "04:00");
    shop.clock.time = QDateTime(QDate(2026, 4, 1), QTime(1, 30));
    EXPECT_EQ(told(giveBack(returnable().front(), 1), {"tradeno", "tradedate", "tradedate2"}),
              "A00002 2026-03-31 2026-04-01");
}
