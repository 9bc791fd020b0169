#include "support/report_desk.h"
#include "support/test_sales.h"
#include "trade/stored_sale/void.h"

TEST(Commissions, RatesGoIntoTheSaleAndReportsCountAmountsBeforeTax) {
    ReportDesk office;
    TestShop &shop = office.shop;
    TestCashier::stockUp(shop);
    shop.add("ctm", {{"ctmno", "C1"}, {"ctmname", "旅行社"}});
    shop.settings.set(Setting::staff_comm_enabled, true);
    shop.settings.set(Setting::staff_comm_basis, '0');
    TestCashier cashier(shop);
    inDialog([](QWidget &rates) {
        QCoreApplication::processEvents();
        press(rates, Qt::Key_A, Qt::ControlModifier);
        type(rates, "10");
        picture(rates, "outpcomm");
        press(rates, Qt::Key_Escape);
    });
    office.desk.with(cashier.sale).open("outpcomm");
    const Value rate = cashier.sale["rate1"];
    sell(shop, {{"G1", 1, 1000}, {"G2", 1, 50}}, {{"ctmno", "C1"}, {"taxmark", 2}, {"rate1", rate}});
    sell(shop, {{"G1", 2, 100}}, {{"ctmno", "C1"}, {"taxmark", 1}, {"rate1", rate}});
    voidSale(shop, sell(shop, {{"G1", 1, 420}}, {{"ctmno", "C1"}, {"taxmark", 2}, {"rate1", rate}}));

    EXPECT_EQ(office.printed("pdctmcomm"), "");
    EXPECT_EQ(shop.messages.last(), "S 客戶代號不可為空白");
    EXPECT_TRUE(holds(office.printed("pdctmcomm", {{"ctmno", "C1"}}),
                      {"A00001 10:00 1,000 100", "總計 2 筆 1,200 120"}));
    EXPECT_TRUE(holds(office.printed("ptotctmm"), {"C1 旅行社 1,600 160"}));
    EXPECT_TRUE(holds(office.printed("ptotgoodsm"), {"總計 4 筆 1,670"}));

    shop.store.write([&] { shop.store.execute("UPDATE opitem SET rate1 = ?, comm1 = ?", {10, 5}); });
    EXPECT_TRUE(holds(office.printed("ptotgoodsm"), {"總計 4 筆 1,670 167"})) << "of all pieces";
}
