#include "framework/forms/line_grid.h"
#include "support/report_desk.h"
#include "support/test_sales.h"
#include "trade/customers/unpaid.h"
#include "trade/stored_sale/void.h"

namespace {
struct ReceivablesTest : testing::Test, ReportDesk {
    ReceivablesTest() {
        shop.add("ctm", {{"ctmno", "C1"},
                         {"ctmname", "福滿堂"},
                         {"tel1", "02-2700"},
                         {"addressc", "台北市南京東路"},
                         {"ctmidno", "12345675"},
                         {"idno", "A123456789"}});
        shop.add("ctm", {{"ctmno", "C2"}, {"ctmname", "早餐店"}});
        shop.add("ctm", {{"ctmno", "C3"}, {"ctmname", "民宿"}});
    }
    void charge(const char *number, const char *customer, const char *month, int total, int paid,
                Decimal rate = 0) {
        shop.add("outp", {{"tradeno", number},
                          {"ctmno", customer},
                          {"monthsec", month},
                          {"tradedate", QDate(2026, 3, 2)},
                          {"amount", total},
                          {"tamount", total},
                          {"moneypay", paid},
                          {"exrate", rate}});
    }
};
}

TEST_F(ReceivablesTest, PaymentsAreWrittenOffAllOrNone) {
    charge("A1", "C1", "011503", 1000, 700);
    charge("A2", "C1", "011503", 500, 0);
    charge("A3", "C2", "011503", 90, 0);
    charge("A4", "C1", "011503", 80, 80);
    in("cashin", {{"ctmno", "C1"}}, [&](QWidget &window) {
        const Rows &listed = window.findChild<LineGrid *>()->lines();
        click(window, "search");
        EXPECT_EQ(told(listed, {"tradeno", "received", "open"}), "A1 700 300, A2 0 500");
        type(window, "300\r");
        QCoreApplication::processEvents();
        type(window, "100");
        picture(window, "cashin-listed");
        EXPECT_LE(window.width(), 1024);
        voidSale(shop, "A2");
        click(window, "save");
        EXPECT_EQ(shop.messages.last(), "S 銷貨單 A2 已被作廢或刪除,請重新查詢");
        EXPECT_EQ(getunpay(shop, "C1"), Decimal(300));

        click(window, "search");
        type(window, "300");
        click(window, "save");
        EXPECT_EQ(shop.messages.last(), "S沖帳完成");
        EXPECT_TRUE(listed.empty());
    });
    EXPECT_EQ(getunpay(shop, "C1"), Decimal());
}

TEST_F(ReceivablesTest, EachDebtorGetsAStatementWhateverCalendarTheMonthsAreIn) {
    charge("A1", "C1", "202602", 10, 0, Decimal::from(u"30.5"));
    charge("A2", "C1", "011503", 1000, 400);
    charge("A3", "C1", "202603", 200, 200);
    charge("A4", "C1", "011504", 7000, 0);
    charge("A5", "C1", "011503", 9000, 0);
    voidSale(shop, "A5");
    charge("B1", "C2", "011412", 55, 0);
    charge("D1", "C3", "011504", 66, 0);
    const QString paper = printed("pctmde3", {{"lcmonthsec", "011503"}});
    EXPECT_TRUE(
        holds(paper, {"對帳月份 115.03", "福滿堂", "統一編號 12345675", "上期未收 305", "A2 1,000 0 400 600",
                      "本期銷貨 1,200", "(含折讓) 600", "應收總計 905", "早餐店", "應收總計 55"}));
    for (const char *absent : {"A3", "A4", "A5", "民宿"}) EXPECT_FALSE(paper.contains(absent)) << absent;

    EXPECT_EQ(printed("pctmde3", {{"xbctmno", "C3"}, {"xectmno", "C1"}}), "");
    EXPECT_EQ(shop.messages.last(), "S無此查詢資料");
}

TEST_F(ReceivablesTest, F4StopsBeforeTheNextStatement) {
    charge("A1", "C1", "011503", 10, 0);
    charge("B1", "C2", "011503", 55, 0);
    shop.devices.openPrinter = [](const QString &name, const QString &title) {
        press(*QApplication::activeModalWidget(), Qt::Key_F4);
        return openPrinter(name, title);
    };
    const QString paper = printed("pctmde3", {{"lcmonthsec", "011503"}});
    EXPECT_TRUE(holds(paper, {"福滿堂"}));
    EXPECT_FALSE(paper.contains("早餐店"));
}
