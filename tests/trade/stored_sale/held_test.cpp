#include "base/temporary_name.h"
#include "support/test_cashier.h"

TEST(HeldSale, ComesBackWholeAndOnce) {
    TestShop shop;
    TestCashier::stockUp(shop);
    TestCashier first(shop), second(shop);
    first.scan("G1", 2);
    first.scan("G5", 3);
    first.sale.remove(0);
    first.scan("G8");
    first.sale.setListsTax(true);
    // Every field of the header and of a line, whatever it is for.
    const auto fill = [](const Row &row, const auto &set) {
        for (int i = 0; i < row.size(); ++i)
            if (row.at(i).isBlank())
                set(row.name(i),
                    row.name(i).ends_with("date") ? Value(QDate(2026, 1, i % 9 + 1)) : Value(i % 9 + 1));
    };
    fill(first.sale.header(), [&](const std::string &field, Value value) { first.sale.set(field, value); });
    fill(first.sale.line(0).row(), [&](const std::string &field, Value value) {
        first.sale.edit(0, [&](SaleLine &line) { line.set(field, value); });
    });
    const Row header = first.sale.header(), line = first.sale.line(0).row();
    const Decimal total = header["tamount"].number();
    const int keys = int(header["imaxno"].integer());

    const QString number = holdSale(shop, first.sale);
    ASSERT_EQ(heldSales(shop.store).size(), 1u);
    shop.clock.time = QDateTime(QDate(2026, 3, 17), QTime(9, 30));
    recallSale(shop, second.sale, number);
    EXPECT_THROW(recallSale(shop, first.sale, number), Refusal);
    EXPECT_TRUE(heldSales(shop.store).empty());
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM topitem").integer(), 0);

    const std::set<std::string> renewed{"tradedate", "tradetime", "monthsec", "tradeno",
                                        "imaxno",    "pkno",      "line_no",  "schno"};
    const auto same = [&](const Row &now, const Row &before) {
        for (int i = 0; i < now.size(); ++i)
            if (!renewed.contains(now.name(i))) {
                EXPECT_EQ(now.at(i), before.at(i)) << now.name(i);
            }
    };
    same(second.sale.header(), header);
    same(second.sale.line(0).row(), line);
    EXPECT_EQ(second.sale["tradedate"].date(), QDate(2026, 3, 17));
    EXPECT_EQ(second.sale["tradetime"].text(), "09:30");
    EXPECT_TRUE(second.sale.listsTax());
    EXPECT_EQ(second.sale["tamount"].number(), total);
    EXPECT_EQ(second.sale.line(1).number(), 2);
    EXPECT_EQ(second.sale.line(1).key(), keys + 2);
    EXPECT_EQ(second.sale.line(0).goods.levy, Decimal(3));

    EXPECT_THROW(holdSale(shop, Sale(shop.store.blank("outp"), shop.store.blank("opitem"), {})), Refusal);
}

TEST(HeldSale, HasANumberOfItsOwnWhateverTheClockSays) {
    TestShop shop;
    TestCashier::stockUp(shop);
    shop.clock.time = QDateTime(QDate(2019, 1, 1), QTime(9, 0));
    // What another station, or this one before it was started again, has made of the same clock.
    const qint64 last = tempfile(shop.clock.now()).mid(1).toLongLong(nullptr, 36);
    for (int ahead = 1; ahead <= 3; ++ahead)
        shop.add("toutp",
                 {{"tradeno", '_' + QString::number(last + ahead, 36).toUpper().rightJustified(9, '0')}});
    TestCashier cashier(shop);
    cashier.scan("G1");
    holdSale(shop, cashier.sale);
    EXPECT_EQ(shop.store.readValue("SELECT count(DISTINCT tradeno) FROM toutp").integer(), 4);
}

TEST(HeldSale, IsPaidInTheShiftThatRecallsIt) {
    TestShop shop;
    TestCashier::stockUp(shop);
    shop.session.shift = "早班";
    TestCashier morning(shop);
    morning.scan("G1");
    const QString number = holdSale(shop, morning.sale);
    shop.session.shift = "晚班";
    TestCashier evening(shop);
    recallSale(shop, evening.sale, number);
    evening.pay();
    EXPECT_EQ(evening.save().header["schno"].text(), "晚班");
}

TEST(HeldSale, OfAnOlderInstallationTakesWhatItLacksFromTheOpenOne) {
    TestShop shop;
    TestCashier cashier(shop);
    cashier.sale.setTaxKind(TaxKind::Included);
    cashier.sale.set("chkcode", "0815");
    shop.add("toutp", {{"tradeno", "OLD"}});
    EXPECT_THROW(recallSale(shop, cashier.sale, "OLD"), Refusal) << "its lines are with a host";
    shop.add("topitem", {{"tradeno", "OLD"}, {"goodno", "G1"}});
    recallSale(shop, cashier.sale, "OLD");
    EXPECT_EQ(cashier.sale.taxKind(), TaxKind::Included);
    EXPECT_EQ(cashier.sale["chkcode"].text(), "0815");
}

TEST(HeldSale, ALevyOnAnItemOfASetMealLowersNoTax) {
    TestShop shop;
    shop.settings.set(Setting::tax_per_item, true);
    shop.add("goods", {{"goodno", "WINE"}, {"staxmk", 1}, {"stax", 20}});
    shop.add("toutp", {{"tradeno", "H"}, {"taxmark", 1}, {"taxrate", 5}});
    shop.add("topitem", {{"tradeno", "H"}, {"goodno", "MEAL"}, {"tradeqty", 1}, {"saleprice", 200}});
    shop.add("topitem",
             {{"tradeno", "H"}, {"pkno", 2}, {"goodno", "WINE"}, {"tradeqty", 1}, {"okind", "附"}});
    TestCashier cashier(shop);
    recallSale(shop, cashier.sale, "H");
    EXPECT_EQ(cashier.sale["tamount"].number(), 210);
}
