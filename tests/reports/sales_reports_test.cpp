/*
 * Builds a small sales history through the program's own selling, voiding, returning and
 * shift-change functions, then checks reports and queries against fixed figures, against each
 * other and against sums over the stored sales. The fixture makes the sales in a fixed order, and
 * the expected document numbers, shifts and totals all follow from it. printed() gives a report's
 * text and listed() a query's rows, both taking the choices of the form as a row. A sale added or
 * moved in the constructor therefore changes expectations in many tests.
 */
#include "core/accounts.h"
#include "pos/shift_change.h"
#include "reports/day_summary.h"
#include "store/rows.h"
#include "support/report_desk.h"
#include "support/test_outside.h"
#include "support/test_sales.h"
#include "trade/stored_sale/returns.h"
#include "trade/stored_sale/void.h"

namespace {
/// One day with every tender, a void, two returns and a change of shift; and a sale on the day before.
struct SalesReportsTest : testing::Test, ReportDesk {
    // ReportDesk is a base class, so its shop exists before this member is set. The date is taken
    // before the constructor moves the clock back and forth.
    const QDate today = shop.clock.today();
    const QString lateShift = "晚班到打烊為止"; ///< longer than a sale keeps it

    SalesReportsTest() {
        TestCashier::stockUp(shop);
        shop.store.write([&] {
            // Splits the goods into two kinds by number: G1 is 糕餅, while G2, G3 and G8 are 飲料.
            shop.store.execute("UPDATE goods SET kindno = iif(goodno < 'G2', '糕餅', '飲料'), unit = '個'");
            shop.store.execute("UPDATE company SET pettycash = ?", {2000});
        });
        shop.add("ctm", {{"ctmno", "C1"}, {"ctmname", "福滿堂"}});
        shop.add("usermark", {{"logno", "bob"}, {"logid", storedPassword("b")}, {"funchk06", 1}, {"ok6", 1}});
        shop.add("possch", {{"schname", lateShift}});
        shop.settings.setNamed("title", "好鄰居生活百貨");
        shop.settings.set(Setting::tax_default_kind, '1');
        shop.settings.set(Setting::pos_other_pay1_name, "悠遊卡");
        shop.session = {
            .user = "amy", .userName = {}, .shift = "早班", .deniedFunctions = {}, .manager = true};

        // The clock goes back one day for A00001 alone. It is also the one sale from stock S2,
        // which lets the stock report tell places and days apart.
        shop.clock.time = shop.clock.time.addDays(-1);
        sell(shop, {{"G1", 7, 100}}, {{"stno", "S2"}});
        shop.clock.time = shop.clock.time.addDays(1);
        sell(shop, {{"G1", 3, 100}, {"G2", 1, 550}}, {{"cashpay", 1000}, {"retcash", 150}});
        // Tax comes on top here: 1000 + 50 is 1050, paid with 1000 by card and 50 as discount.
        // This is the day's whole tax of 50.
        sell(shop, {{"G2", 2, 500}}, {{"taxmark", 1}, {"crdpay", 1000}, {"discount", 50}});
        const QString whole = sell(shop, {{"G3", 1, 400}}, {{"billpay", 100}, {"pcardpay", 300}});
        // A00005 is voided at once. It has to drop out of the sums, but it keeps its number and
        // shows up among the stock movements.
        voidSale(shop, sell(shop, {{"G1", 9, 100}}));
        handOver();
        sell(shop, {{"G8", 4, 150}}, {{"othpay1", 100}, {"othpay2", 200}, {"othpay3", 300}});
        sell(shop, {{"G1", 5, 90}}, {{"ctmno", "C1"}, {"debtamt", 450}});
        // One piece comes back at 100 in cash as A00008; then the sale of 400 is returned whole,
        // which brings G3 to nothing. Both happen after the handover, so they count in the late
        // shift although the goods of 400 were sold in the early one.
        Row line = returnableOfGoods(shop, "G1").front();
        line.set("tradeqty2", 1);
        returnLines(shop, {"bob", "S1"}, {line});
        returnWholeSale(shop, {"bob", "S1"}, wholeSaleToReturn(shop, whole));
    }

    // Each dialog's steps are registered before the action that opens it: the outer ones before
    // changeShift, the sign-in ones before Return is pressed. Afterwards the session belongs to
    // bob, which decides the user and shift of the later sales.
    void handOver() {
        inDialog([&](QWidget &window) {
            inDialog([&](QWidget &signIn) {
                signIn.findChild<Form *>()->setValue("schname", lateShift);
                type(signIn, "bob\rb\r\r");
            });
            press(window, Qt::Key_Return);
        });
        TestCashier cashier(shop);
        changeShift(desk, cashier.sale);
    }

    // Sums a column of today's sales that are not void, straight from the table, as a check that
    // does not pass through the report code. The text is pasted into the statement, so it must be
    // a column or an SQL expression.
    Decimal stored(const QString &sum) {
        return shop.store
            .readValue("SELECT sum(" + sum + ") FROM outp WHERE tradedate = ? AND outmark = 0", {today})
            .number();
    }
};
}

// The customer's sale was made after the handover and so carries bob. Its shift is cut to five
// characters, while the reports below still find and print the full name. The manager's rights
// must not stay behind with the new user.
TEST_F(SalesReportsTest, WhoTakesOverTheShiftIsSignedIn) {
    EXPECT_EQ(told(shop.store.readOne("SELECT * FROM outp WHERE ctmno = 'C1'"), {"salesno", "schno"}),
              "bob 晚班到打烊");
    EXPECT_FALSE(shop.session.manager || shop.session.may(Guarded::DayReport) ||
                 shop.session.may(Session::Adjust));
}

// The drawer is petty cash plus cash taken less change: 2000 + 900 - 150 = 2750. Cash taken is
// 1000 less the 100 paid back. Sales are 2150 + 650 + 50 tax = 2850 on 7 tickets, without the void
// one.
TEST_F(SalesReportsTest, TheDayReportCountsTheDrawer) {
    EXPECT_EQ(told(daySummary(shop, today).rows, {"rem", "tradeqty", "amount"}).simplified(),
              "飲料 7 2150, 糕餅 7 650, , 銷售張數 7 , 稅 額 50, 銷售總額 2850, , 收現金額 900, 折讓金額 50, "
              "預付卡金額 0, "
              "刷卡金額 1000, 悠遊卡金額 100, 其他二金額 200, 其他三金額 300, 簽帳金額 450, 找零金額 150, "
              "零用金 2000, "
              "錢櫃現金(含零用金) 2750,");
    for (const bool small : {false, true}) {
        EXPECT_TRUE(holds(printed("pdateclass2", {{"small", small}}), {"糕餅 7 650", "(含零用金) 2,750"}));
        EXPECT_TRUE(holds(printed("pdateclass3", {{"small", small}}), {"晚班到打烊為止", "銷售總額 550"}));
        EXPECT_TRUE(holds(printed("pdaygoods", {{"small", small}}), {"商品G8 4", "14 2,800"}));
    }
    EXPECT_TRUE(holds(printed("pdaygoods", {{"lcctmno", "C1"}}), {"總計 1 筆 5 450"}));
    // A day without sales prints nothing and gives a message instead.
    EXPECT_EQ(printed("pdateclass2", {{"day", today.addDays(1)}}), "");
    EXPECT_EQ(shop.messages.last(), "S 查無資料");
}

TEST_F(SalesReportsTest, ReportsAndQueriesAgreeWithEachOtherAndTheStoredSales) {
    const Row day = daySummary(shop, today).values, early = daySummary(shop, today, "早班").values,
              late = daySummary(shop, today, lateShift).values;
    for (const std::string field : {"tamount", "tax", "cashpay", "discount", "billpay", "pcardpay", "crdpay",
                                    "othpay1", "othpay2", "othpay3", "debtamt", "retcash"}) {
        EXPECT_EQ(day['n' + field].number(), stored(QString::fromStdString(field))) << field;
        // Each sale of the day belongs to one of the two shifts, so their tenders have to add up
        // to the day's.
        EXPECT_EQ(early['n' + field].number() + late['n' + field].number(), day['n' + field].number())
            << field;
    }
    // The empty shift stands for the whole day. The first pair sets the type to which the others
    // are converted.
    for (const auto &[shift, summary] : {std::pair{QString(), day}, {"早班", early}, {lateShift, late}}) {
        SCOPED_TRACE(shift.toStdString());
        const Row choice{{"ldbdate", today}, {"lcschno", shift}};
        const Rows lines = listed("chkgoods", choice), sales = listed("chkgoods2", choice),
                   goods = listed("chktran", choice);
        EXPECT_EQ(qint64(sales.size()), summary["ncount"].integer());
        for (const std::string field :
             {"tamount", "discount", "billpay", "crdpay", "othpay1", "othpay2", "othpay3"})
            EXPECT_EQ(sumOf(sales, field), summary['n' + field].number()) << field;
        // Petty cash is counted in full in each summary, so the shifts' drawers do not add up to
        // the day's: 2850 early and 1900 late, against 2750.
        EXPECT_EQ(sumOf(sales, "rcash") + 2000, summary["ndrawer"].number());
        EXPECT_EQ(sumOf(lines, "tamount"), summary["ntamount"].number());
        EXPECT_EQ(sumOf(lines, "tax"), summary["ntax"].number());
        // In the list of lines gamount is without tax and tamount with it: 2800 and 2850 for the
        // day.
        EXPECT_EQ(sumOf(lines, "gamount"), summary["ntamount"].number() - summary["ntax"].number());
        EXPECT_EQ(sumOf(goods, "saleprice"), sumOf(lines, "gamount"));
        EXPECT_EQ(sumOf(goods, "tradeqty"), sumOf(lines, "tradeqty"));
    }
}

TEST_F(SalesReportsTest, QueriesAreNarrowedSortedAndPrinted) {
    // Without a date both days count. G1 has 7 + 3 + 5 - 1 = 14 pieces for 1350, on average 96.4,
    // shown as 96. G3 was sold and returned, and is not listed.
    EXPECT_EQ(told(listed("chktran"), {"goodno", "tradeqty", "aveprice", "saleprice"}),
              "G2 3 517 1550, G1 14 96 1350, G8 4 150 600");
    EXPECT_EQ(told(listed("chktran", {{"order", "1"}, {"xbgoodno", "G2"}}), {"goodno"}), "G8, G2");
    // A sale's number stands on its first line alone, so the second line of A00002 has it blank.
    EXPECT_EQ(told(listed("chkgoods", {{"lcsalesno", "amy"}}), {"tradeno", "goodno"}),
              "A00001 G1, A00002 G1,  G2, A00003 G2, A00004 G3");
    EXPECT_EQ(told(listed("chkgoods2", {{"lcctmno", "C1"}}), {"ctmname", "tamount"}), "福滿堂 450");
    // An empty end date finds nothing, and neither does part of a user's code: "am" does not match
    // amy.
    for (const Row &nothing : {Row{{"ldedate", QDate()}}, Row{{"lcsalesno", "am"}}})
        for (const char *query : {"chkgoods", "chkgoods2", "chktran"}) {
            shop.messages.asked.clear();
            EXPECT_TRUE(listed(query, nothing).empty()) << query;
            EXPECT_EQ(shop.messages.last(), "S查無資料") << query;
        }
    EXPECT_TRUE(holds(printed("chkgoods"), {"總計 9 筆 21 3,500 3,500 50 3,550"}));
    EXPECT_TRUE(holds(printed("chkgoods2"), {"悠遊卡", "總計 8 筆 3,550"}));
    EXPECT_TRUE(holds(printed("chktran"), {"總計 3 筆 21 3,500"}));
}

// The script sets a field of the report's form by its name. The labels change, but the tender
// keeps the name given in the settings.
TEST_F(SalesReportsTest, AScriptSwitchesOnEnglishLabels) {
    writeFile(shop.folder.filePath("prg/Scr_pdateclass2.js"), "ooKey.pengmark.value = true;");
    EXPECT_TRUE(holds(printed("pdateclass2"), {"Tickets 7", "悠遊卡 amount 100", "Cash Box 2,750"}));
}

// Tax is taken out of the price before the profit: 1350 holds 64, and less a cost of 14 x 20 = 280
// this leaves 1006, which is 78.2 % of 1286. The second report, with lchk set, uses 15 a piece, so
// 5 cost 75.
TEST_F(SalesReportsTest, ProfitIsAtTheChosenCostAndOnlyForThoseWhoSeeCosts) {
    shop.settings.set(Setting::rights_enabled, false);
    EXPECT_TRUE(
        holds(printed("pprofit"), {"商品G1 14 1,350 64 280 1,006 78.2", "總計 4 筆 21 3,500 119 540 2,841"}));
    EXPECT_TRUE(holds(printed("pcprofit", {{"lchk", true}}),
                      {"福滿堂 商品G1 90 5 450 21 75 354 82.5", "總計 9 筆 21 3,500"}))
        << "strangers buy too";
    shop.settings.set(Setting::rights_enabled, true);
    const QString paper = printed("pprofit");
    EXPECT_TRUE(holds(paper, {"商品G1 14 1,350"}));
    // The line is still printed for those who may not see costs, so it is these figures that have
    // to be missing, not the goods.
    for (const char *secret : {"280", "1,006", "78.2"}) EXPECT_FALSE(paper.contains(secret)) << secret;

    shop.settings.set(Setting::rpt_profit_total_enabled, false);
    in("rptmodule", {}, [](QWidget &menu) { click(menu, "pprofit"); });
    EXPECT_TRUE(holds(shop.messages.last(), {"啟動銷貨毛利總計表"}));
}

// EGG is marked TN and bears no tax: 100 - 80 = 20. BOX has no cost of its own and takes 12 x 10 =
// 120 from PIECE; 210 holds 10 tax, so the profit is 80, or 40 % of 200. OFF has no goods record
// here, costs 0 and gets no percentage.
TEST_F(SalesReportsTest, NoTaxCountsAsProfitAndABoxCostsWhatItsPiecesDo) {
    shop.settings.set(Setting::goods_unit_conv, true);
    shop.add("goods", {{"goodno", "EGG"}, {"cost", 8}});
    shop.add("goods", {{"goodno", "PIECE"}, {"cost", 10}});
    shop.add("goods", {{"goodno", "BOX"}, {"pgoodno", "PIECE"}, {"pqty", 12}});
    const QDate day(2026, 1, 5);
    for (const auto &[number, of] : {std::pair("T1", ""), {"T2", "T1"}})
        shop.add("outp",
                 {{"tradeno", number}, {"mtradeno", of}, {"tradedate", day}, {"taxmark", 2}, {"taxrate", 5}});
    const auto add = [&](const char *number, int line, const char *goods, int quantity, int price,
                         const Row &more) {
        Row sold{
            {"tradeno", number},    {"pkno", line},       {"tradedate", day},           {"goodno", goods},
            {"tradeqty", quantity}, {"saleprice", price}, {"gamount", quantity * price}};
        shop.add("opitem", joined(more, sold));
    };
    add("T1", 1, "EGG", 10, 10, {{"dtype", "TN"}});
    add("T1", 2, "BOX", 1, 210, {{"dtype", ""}});
    add("T1", 3, "OFF", 1, -21, {{"dtype", ""}});
    // The return names its sale by mtradeno and the returned line by bpkno. It takes back 10 of
    // sales and 8 of cost, which gives the totals of 279 and 192.
    add("T2", 1, "EGG", -1, 10, {{"bpkno", 1}});
    shop.settings.set(Setting::rights_enabled, false);
    const Row ofDay{{"xbeginno", day}, {"xendno", day}};
    EXPECT_TRUE(holds(printed("pcprofit", ofDay), {"10 10 100 0 80 20 20.0", "210 1 210 10 120 80 40.0",
                                                   "-21 1 -21 -1 0 -20 T2", "總計 4 筆 11 279 9 192 78"}));
    EXPECT_TRUE(holds(printed("pprofit", ofDay), {"總計 3 筆 11 279 9 192 78"}));
}

// The opening stock is what moved before today: 50 bought less 7 sold is 43. Today runs 43 + 50 =
// 93, - 2 = 91, - 3 = 88, - 9 = 79 for the void sale, - 5 = 74 and + 1 = 75.
TEST_F(SalesReportsTest, MovementsOfOneGoodsRunOnFromItsOpeningStock) {
    shop.add("stock", {{"stno", "S1"}, {"stname", "門市"}});
    shop.add("sup", {{"supno", "F1"}, {"supname", "大盤商"}});
    for (const auto &[number, day] : {std::pair{"P1", today.addDays(-9)}, {"P2", today}}) {
        shop.add("inp", {{"tradeno", number}, {"stno", "S1"}});
        shop.add(
            "ipitem",
            {{"tradeno", number}, {"tradedate", day}, {"supno", "F1"}, {"goodno", "G1"}, {"tradeqty", 50}});
    }
    shop.add("sgoods", {{"tradeno", "K1"}, {"datadate", today}});
    shop.add("sgitem", {{"tradeno", "K1"}, {"stno", "S1"}, {"goodno", "G1"}, {"tradeqty", -2}});
    EXPECT_TRUE(holds(printed("pgio", {{"lcgoodno", "G1"}}),
                      {"上期庫存 43 43", "進貨 P2 S1 大盤商 50 93", "盤點 K1 S1 -2 91",
                       "A00005 S1 (作廢) -9 79", "A00008 S1 1 75"}));
    // Yesterday's 7 pieces left from S2, so S1 alone opens with all 50.
    EXPECT_TRUE(holds(printed("pgio", {{"lcgoodno", "G1"}, {"lcstno", "S1"}}), {"上期庫存 50 50"}));
    // A00006 sold 4 of G8, yet the movement is 10 of G0, and G8 itself has none to show.
    EXPECT_TRUE(holds(printed("pgio", {{"lcgoodno", "G0"}}), {"銷貨 A00006 S1 -10 -10"}));
    EXPECT_EQ(printed("pgio", {{"lcgoodno", "G8"}}), "");
    EXPECT_EQ(shop.messages.last(), "W無此資料");
}

TEST(ShiftPicker, TheNumberedOneAnswersTheCodeAndListsByName) {
    ReportDesk office;
    office.shop.add("possch", {{"schno", "01"}, {"schname", "晚班"}});
    office.shop.add("possch", {{"schno", "02"}, {"schname", "早班"}});
    // The steps are registered before the picker opens. Return takes the first row, and by name 早班
    // sorts before 晚班, so the answer is 02; ordered by code it would be 01.
    inDialog([](QWidget &picker) {
        picture(picker, "seekpossch2");
        press(picker, Qt::Key_Return);
    });
    EXPECT_EQ(office.desk.open("seekpossch2", {0, 0}), Value("02"));
}
