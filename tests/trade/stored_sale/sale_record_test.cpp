#include "support/test_cashier.h"

namespace {
struct SaleRecordTest : testing::Test {
    TestShop shop;
    TestCashier cashier{stocked()};

    TestShop &stocked() {
        TestCashier::stockUp(shop);
        shop.add("ctm", {{"ctmno", "C1"}, {"debtday", 10}, {"prepay", 500}, {"cmrate1", 2}});
        shop.settings.set(Setting::ctm_walkin_code, "C1");
        shop.settings.set(Setting::staff_comm_enabled, true);
        return shop;
    }
    /// One field of all lines: "33 33 34 0".
    static QString all(const StoredSale &sale, const char *field) {
        QStringList texts;
        for (const Row &line : sale.lines) texts << line[field].text();
        return texts.join(' ');
    }
};
}

TEST_F(SaleRecordTest, DiscountsAreShared) {
    const auto sell = [&](std::initializer_list<int> prices) {
        for (int price : prices) {
            if (price < 0) {
                cashier.discount(-price);
                continue;
            }
            cashier.scan("G1");
            cashier.sale.edit(cashier.sale.current(), [&](SaleLine &line) { line.setPrice(price); });
        }
        cashier.pay();
        return all(cashier.save(), "disprice");
    };
    EXPECT_EQ(sell({100, 100, 100, -100}), "33 33 34 0");
    EXPECT_EQ(sell({-10, 100}), "0 0") << "nothing stands above the discount";
    EXPECT_EQ(sell({100, 300, -100, 100, -40}), "33 98 0 9 0")
        << "the second one shares what the first has left";
}

TEST_F(SaleRecordTest, FillsWhatReportsRead) {
    shop.settings.set(Setting::pre_enabled, true);
    shop.settings.set(Setting::goods_serial_enabled, true);
    shop.settings.set(Setting::goods_serial_at_pos, true);
    shop.settings.set(Setting::goods_warranty_days, "30");
    shop.add("pdsn", {{"sno", "SN1"}, {"goodno", "G1"}});
    startSale(shop, cashier.sale);
    cashier.scan("G1", 2); // 71 a piece
    cashier.sale.edit(0, [](SaleLine &line) { line.setPrice(60), line.set("sno", "SN1"); });
    cashier.scan("G9", 3); // five pieces of G0 each
    cashier.sale.set("idno", "12345675");
    cashier.sale.setTender(Tender::Other2, 200);
    cashier.pay();
    const StoredSale sale = cashier.save();

    EXPECT_EQ(sale.header["monthsec"].text(), "011504") << "the bill of March is closed on the tenth";
    EXPECT_EQ(sale.header["curtype"].text(), "NTD");
    EXPECT_EQ(sale.header["remark"].text(), "前檯收銀找零:" + sale.header["retcash"].text());
    EXPECT_EQ(sale.header["amount"].number(), Decimal(1185));
    EXPECT_EQ(sale.header["comm1"].number(), Decimal(24)) << "2 % of what the sale brings without its tax";
    EXPECT_EQ(all(sale, "cost"), "20 20");
    EXPECT_EQ(all(sale, "saleprice2"), "71 355");
    EXPECT_EQ(all(sale, "discrate"), "84.51 100");
    EXPECT_EQ(all(sale, "wtradeqty"), "2 15");
    EXPECT_EQ(shop.store.find("ctm", "ctmno", "C1")["prepay"].number(), Decimal(300));
    const Row piece = shop.store.find("pdsn", "sno", "SN1");
    EXPECT_EQ(piece["otradeno"], sale.header["tradeno"]);
    EXPECT_EQ(piece["wddate"].date(), QDate(2026, 4, 15));

    shop.settings.set(Setting::pos_cost_basis, true);
    cashier.scan("G1");
    cashier.pay();
    EXPECT_EQ(all(cashier.save(), "cost"), "15");
}

TEST_F(SaleRecordTest, CommissionsByGoodsCountEveryPiece) {
    shop.settings.set(Setting::staff_comm_basis, '1');
    startSale(shop, cashier.sale);
    for (const int quantity : {10, 1}) {
        cashier.scan("G1", quantity);
        cashier.sale.edit(cashier.sale.current(),
                          [](SaleLine &line) { line.setPrice(380), line.set("rate1", 10); });
    }
    cashier.pay();
    const StoredSale sale = cashier.save();
    EXPECT_EQ(sale.header["comm1"].number(), 418);
    EXPECT_EQ(all(sale, "comm1"), "38 38") << "for one unit";
}
