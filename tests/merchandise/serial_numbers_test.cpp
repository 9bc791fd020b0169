/*
 * Follows units with serial numbers through purchase, sale, return, repair and deletion of a sale,
 * and checks the windows and reports that tell where they are. A unit is a row of pdsn, and its
 * otradeno names the sale it went out with. The tests either type into the windows, which in opens
 * by name, or call the sale functions directly and then ask findCode, the unit's row or a printed
 * report. Purchase P1 and its supplier V1 are set up for each test, while the units are added by
 * the tests that need them.
 */
#include "framework/forms/line_grid.h"
#include "support/test_sales.h"
#include "support/whole_program.h"
#include "trade/goods/goods_code.h"
#include "trade/goods/serials.h"
#include "trade/inventory/carry_forward.h"
#include "trade/sale/add_goods.h"
#include "trade/stored_sale/returns.h"
#include "trade/stored_sale/sale_repair.h"
#include <QComboBox>
#include <QHeaderView>
#include <QTableView>

namespace {
struct SerialNumbersTest : WholeProgram {
    const QDate bought{2026, 3, 2};
    // What a purchase hands to the windows it opens: supplier, document number, date and a text.
    // It has to stay below bought, because members are initialised in the order of their
    // declaration.
    const Values purchase{"V1", "P1", bought, "進貨"};

    SerialNumbersTest() {
        TestCashier::stockUp(shop);
        shop.add("sup", {{"supno", "V1"}, {"supname", "大同電器"}, {"tel1", "02-1234"}});
        shop.add("ctm", {{"ctmno", "C1"}, {"ctmname", "王小明"}});
        shop.add("inp", {{"tradeno", "P1"}, {"supno", "V1"}, {"tradedate", bought}});
        // Two lines with the same goods, so that the choice of goods in the batch window has
        // something to merge.
        for (int i = 0; i < 2; ++i) shop.add("ipitem", {{"tradeno", "P1"}, {"goodno", "G1"}, {"line_no", i}});
    }
    // Adds two units of G1 that are in stock and one of G2 that was sold to C1 with S1. The remark
    // of B holds a percent sign, which a search must take literally.
    void addUnits() {
        shop.add("pdsn", {{"sno", "B"}, {"goodno", "G1"}, {"supno", "V1"}, {"rem", "刮傷 100%"}});
        shop.add("pdsn", {{"sno", "C"}, {"goodno", "G1"}});
        shop.add("pdsn",
                 {{"sno", "A"}, {"goodno", "G2"}, {"ctmno", "C1"}, {"otradeno", "S1"}, {"outdate", bought}});
    }
    Row unit(const char *serial) { return shop.store.find("pdsn", "sno", serial); }
};
}

TEST_F(SerialNumbersTest, AUnitGoesFromPurchaseToSaleToCertificate) {
    shop.messages.answers = {Answer::No};
    const auto batch = [&](QWidget &window) {
        inDialog([](QWidget &goods) {
            // The purchase has two lines of G1, but they are one choice.
            EXPECT_EQ(goods.findChild<QTableView *>()->model()->rowCount(), 1);
            click(goods, "確定");
        });
        click(window, "goods");
        put(window, "first", "SN-0098");
        put(window, "count", "3");
        // The count runs from the fourth character, after "SN-": 0098, 0099, 0100. The last one
        // shows that the number carries over and keeps its four digits.
        put(window, "position", "4");
        click(window, "generate");
        EXPECT_EQ(shown(window, "last"), "SN-0100");
        picture(window, "inpsnadd");
        click(window, "save");
    };
    in(
        "pdsn",
        [&](QWidget &master) {
            // The batch window opens on the click below, so its steps have to be waiting by then.
            // They in turn wait for the choice of goods.
            inDialog(batch);
            click(master, "整批進貨");
            EXPECT_EQ(shown(master, "supname") + shown(master, "suptel"), "大同電器02-1234");
            picture(master, "pdsn");
        },
        purchase);
    ASSERT_TRUE(unit("SN-0100"));
    EXPECT_EQ(unit("SN-0100")["indate"].date(), bought);

    shop.settings.set(Setting::goods_serial_enabled, true);
    shop.settings.set(Setting::goods_serial_at_pos, true);
    shop.settings.set(Setting::goods_warranty_days, 365);
    shop.settings.setNamed("title", "好日子電器行");
    TestCashier cashier(shop);
    cashier.sale.set("ctmno", "C1");
    // The serial number is typed where a goods code would be, and it brings the goods along.
    ASSERT_EQ(addGoods(shop, cashier.sale, "SN-0099", EntryRules::typed()).outcome, EntryResult::Added);
    cashier.pay();
    cashier.save();

    in("ppdsn", [&](QWidget &window) {
        // The range begins and ends with the same number, so the paper must leave out SN-0098,
        // which came in with the same batch.
        for (const char *end : {"xbsno", "xesno"}) put(window, end, "SN-0099");
        click(window, "prtbtn");
    });
    const QString certificate = takePaper("保固證書列印處理");
    // 116.03.16 is 16 March 2027, counted in years of the Republic. That is 365 days after 16
    // March 2026, as there is no 29 February in between.
    for (const char *word : {"王小明", "商品G1", "SN-0099", "116.03.16", "好日子電器行"})
        EXPECT_TRUE(certificate.contains(word)) << word << certificate.toStdString();
    EXPECT_FALSE(certificate.contains("SN-0098"));
}

TEST_F(SerialNumbersTest, APurchasePresetsNewUnitsButGrantsNoRights) {
    in(
        "pdsn",
        [&](QWidget &window) {
            click(window, "newbtn");
            EXPECT_EQ(window.focusWidget()->objectName(), "sno") << "the next scan is its number";
            // The number is still blank, so F3 is refused and the window stays in the entry of the
            // new unit.
            press(window, Qt::Key_F3);
            EXPECT_EQ(shop.messages.last(), "W序號不可為空白");
            // Accepts the customer query as it stands; the click below is what opens it.
            inDialog([](QWidget &query) { click(query, "確定"); });
            click(window, "ctmno_search");
            EXPECT_EQ(shown(window, "ctmname"), "王小明");
            put(window, "sno", "X1");
            picture(window, "pdsn-adding");
            press(window, Qt::Key_F3);
        },
        purchase);
    ASSERT_TRUE(unit("X1"));
    // Nobody typed the purchase or the supplier. They come from the values the window was opened
    // with.
    EXPECT_EQ(unit("X1")["itradeno"].text() + unit("X1")["supno"].text(), "P1V1");
    EXPECT_EQ(unit("X1")["indate"].date(), bought);

    shop.settings.set(Setting::rights_check, true);
    // The second flag is off. With rights_check on, that hides the button for new units even
    // though the window is opened from a purchase, and the batch sale is refused with a message.
    shop.session.rights = "1011111111";
    in(
        "pdsn",
        [&](QWidget &window) {
            EXPECT_FALSE(window.findChild<QWidget *>("newbtn")->isVisible());
            click(window, "整批銷貨");
            EXPECT_EQ(shop.messages.last(), "W本功能未授權,請洽資訊管理人員");
        },
        purchase);
}

TEST_F(SerialNumbersTest, ARefusedBatchKeepsItsList) {
    // One of the numbers that the batch will reach exists already.
    shop.add("pdsn", {{"sno", "AB1000"}});
    in("outpsnadd", [&](QWidget &window) {
        click(window, "goods");
        EXPECT_EQ(shop.messages.last(), "S 銷貨單號未輸入,故無法選擇貨品明細代入");
        click(window, "save");
        EXPECT_EQ(shop.messages.last(), "S 明細無資料");
        // Counting down from AB1001 gives AB1000, and the next value, 999, has one digit less. The
        // list therefore ends with 2 of the 5 that were asked for, and the message tells so.
        put(window, "first", "AB1001");
        put(window, "count", "5");
        put(window, "position", "3");
        click(window, "遞減");
        click(window, "generate");
        EXPECT_EQ(shop.messages.last(), "S 序號無法繼續往下遞減");
        // AB1000 exists, so nothing of the batch is saved, not even AB1001, which would be free.
        // The two lines stay in the window to be corrected.
        click(window, "save");
        EXPECT_EQ(shop.messages.last(), "S 產品序號AB1000已存在,請檢查");
        EXPECT_EQ(window.findChild<LineGrid *>()->lines().size(), 2u);
    });
    EXPECT_FALSE(unit("AB1001"));
}

TEST_F(SerialNumbersTest, AreFoundByWhatIsKnownOfThem) {
    addUnits();
    const struct {
        // The names of customer and supplier aren't in pdsn itself, so these searches must look
        // them up, and a part of the name is enough. As a wildcard the percent sign would also
        // match A and C. The quote finds nothing and must not break the query.
        const char *field, *typed, *found;
    } cases[] = {{"ctmname", "小明", "A"}, {"supname", "大同", "B"}, {"rem", "%", "B"},
                 {"goodno", "G2", "A"},    {"sno", "C", "C"},        {"chgmemo", "'", ""}};
    for (const auto &c : cases) {
        inDialog([&](QWidget &query) {
            put(query, c.field, c.typed);
            picture(query, "pdsnsfmt");
            click(query, "確定");
        });
        EXPECT_EQ(desk.open("pdsnsfmt").value_or("").text(), c.found) << c.field;
    }
    inDialog([](QWidget &list) {
        auto *order = list.findChild<QComboBox *>("order");
        order->setFocus();
        // Four steps down from the first entry. The list must then be sorted by column 6, and the
        // search looks in that column: V finds B, the one unit with a supplier.
        for (int i = 0; i < 4; ++i) press(list, Qt::Key_Down); // by supplier
        QTest::keyClicks(list.findChild<QLineEdit *>("search"), "V");
        EXPECT_EQ(list.findChild<QTableView *>()->horizontalHeader()->sortIndicatorSection(), 6);
        picture(list, "lookpdsnbrs");
        click(list, "確定");
    });
    EXPECT_EQ(desk.open("lookpdsnbrs").value_or("").text(), "B");
}

TEST_F(SerialNumbersTest, ReportsTellWhatHasGoneOutFromWhatIsInStock) {
    addUnits();
    // Prints one kind of report and answers its text. Runs of blanks and line ends become single
    // blanks, so that the columns of a row can be compared as one string.
    const auto lines = [&](QWidget &window, const char *kind) {
        click(window, kind);
        click(window, "prtbtn");
        return takePaper("貨品序號明細表").simplified();
    };
    in("pdsnqty", [&](QWidget &window) {
        picture(window, "pdsnqty");
        const QString stock = lines(window, "未出庫");
        // B and C are the two units of G1 in stock. G2 must be missing altogether, since its one
        // unit is out.
        EXPECT_TRUE(stock.contains("G1 商品G1 2") && !stock.contains("商品G2")) << stock.toStdString();
        EXPECT_TRUE(stock.contains("資料型態 未出庫"));
        // The choice of units in stock still holds. C1 has just the unit that went out, so nothing
        // is left to print.
        put(window, "ctmno", "C1");
        click(window, "prtbtn");
        EXPECT_EQ(shop.messages.last(), "W無此資料");
    });
    in("pdaysn", [&](QWidget &window) {
        picture(window, "pdaysn");
        const QString out = lines(window, "已出庫");
        EXPECT_TRUE(out.contains("A G2 商品G2 王小明 S1") && !out.contains("商品G1")) << out.toStdString();
        // Without a choice the three units are listed, those of G1 as well as the one of G2.
        EXPECT_EQ(lines(window, "全部").count("商品G"), 3);
    });
}

TEST_F(SerialNumbersTest, AUnitThatIsBackCanBeSoldAndIsListedInStock) {
    for (const Setting on : {Setting::goods_serial_enabled, Setting::goods_serial_at_pos})
        shop.settings.set(on, true);
    for (const char *serial : {"SN1", "SN2"}) shop.add("pdsn", {{"sno", serial}, {"goodno", "G1"}});
    TestCashier cashier(shop);
    // Answers whether the unit could be put into the sale. The answer for a question is laid out
    // anew for each scan, as an earlier scan may have used it up.
    const auto scanned = [&](const char *serial) {
        shop.messages.answers = {Answer::No};
        return addGoods(shop, cashier.sale, serial, EntryRules::typed()).outcome == EntryResult::Added;
    };
    // Reads the units in stock off the printed report, joined in the order SN1, SN2, so that a
    // test sees what a user would see.
    const auto inStock = [&] {
        QString units;
        in("pdaysn", [&](QWidget &window) {
            click(window, "未出庫");
            click(window, "prtbtn");
            const QString paper = takePaper("貨品序號明細表");
            for (const char *serial : {"SN1", "SN2"})
                if (paper.contains(serial)) units += serial;
        });
        return units;
    };
    EXPECT_TRUE(scanned("SN1") && scanned("SN2"));
    cashier.pay();
    const Value number = cashier.save(false).header["tradeno"];
    EXPECT_EQ(inStock(), "");

    Rows sold = returnableOfGoods(shop, "G1");
    ASSERT_EQ(sold.size(), 2u);
    // Each unit was scanned by itself and has a line of its own. The second line is that of SN2,
    // so SN1 stays sold.
    returnLines(shop, {}, {sold[1]});
    EXPECT_EQ(inStock(), "SN2");
    EXPECT_FALSE(scanned("SN1"));
    EXPECT_TRUE(scanned("SN2"));
    cashier.pay();
    const Row resold = cashier.save(false).header;
    EXPECT_EQ(inStock(), "");

    // The sale gets its customer afterwards. The repair has to carry C1 over to the unit that went
    // out with it.
    Row given = resold;
    given.set("ctmno", "C1");
    repairSale(shop, shop.store.find("outp", "tradeno", resold["tradeno"]), given, 0);
    EXPECT_EQ(unit("SN2")["ctmno"].text(), "C1");
    // Deleting the sale takes both the customer and the sale off the unit, which puts it back in
    // stock. SN1 belongs to the first sale and keeps its number.
    deleteSale(shop, shop.store.find("outp", "tradeno", resold["tradeno"]));
    EXPECT_EQ(unit("SN2")["ctmno"].text() + unit("SN2")["otradeno"].text(), "");
    EXPECT_EQ(inStock(), "SN2");
    EXPECT_EQ(unit("SN1")["otradeno"], number);
}

TEST_F(SerialNumbersTest, AUnitThatWasRecordedAfterTheSaleComesBackOnceAndCanBeSoldAgain) {
    for (const Setting on : {Setting::goods_serial_enabled, Setting::goods_serial_at_pos})
        shop.settings.set(on, true);
    TestCashier cashier(shop);
    // Sold by the goods code, so the lines of the sale don't know which units they stand for.
    for (int i = 0; i < 2; ++i) addGoods(shop, cashier.sale, "G1", EntryRules::typed());
    cashier.pay();
    const Value sale = cashier.save(false).header["tradeno"];
    for (const char *serial : {"SN1", "SN2"})
        shop.add("pdsn", {{"sno", serial}, {"goodno", "G1"}, {"otradeno", sale}});
    const auto linesOfFirst = [&] {
        return linesOfUnit(shop.store, returnableOfGoods(shop, "G1"), unit("SN1"));
    };
    // Either line may be the one of SN1, as the units were tied to the sale only later through
    // otradeno.
    ASSERT_EQ(linesOfFirst().size(), 2);
    returnLines(shop, {}, {linesOfFirst()[0]});
    EXPECT_EQ(findCode(shop, "SN1").serial, "SN1");
    EXPECT_TRUE(findCode(shop, "SN2").problem.startsWith("S 此序號已售出"));
    // One line is still returnable, but it stands for SN2. Offering it for SN1 would pay the same
    // unit back twice.
    EXPECT_EQ(linesOfFirst().size(), 0) << "the other unit isn't paid back for it";

    // This time three units share a single line, 3 at 100 each. Returning one unit must take one
    // piece off it and pay back 100, not 300.
    const QString line = sell(shop, {{"G2", 3, 100}}, {{"taxmark", 2}});
    for (const char *serial : {"SN3", "SN4", "SN5"})
        shop.add("pdsn", {{"sno", serial}, {"goodno", "G2"}, {"otradeno", line}});
    const Rows back = linesOfUnit(shop.store, returnableOfGoods(shop, "G2"), unit("SN4"));
    EXPECT_EQ(told(returnLines(shop, {}, back), {"cashpay"}), "-100") << "one of three";
    EXPECT_TRUE(findCode(shop, "SN3").problem.startsWith("S 此序號已售出"));
}

TEST_F(SerialNumbersTest, AUnitThatIsBackCanStillBeSoldAfterACarryForward) {
    for (const Setting on : {Setting::goods_serial_enabled, Setting::goods_serial_at_pos})
        shop.settings.set(on, true);
    for (const char *serial : {"SN1", "SN2"}) shop.add("pdsn", {{"sno", serial}, {"goodno", "G1"}});
    TestCashier cashier(shop);
    for (const char *serial : {"SN1", "SN2"}) addGoods(shop, cashier.sale, serial, EntryRules::typed());
    cashier.pay();
    cashier.save(false);
    returnLines(shop, {}, {returnableOfGoods(shop, "G1")[1]});
    // The carry forward takes away documents up to today. Which unit is sold and which is back
    // must still be known afterwards.
    ASSERT_TRUE(purgeDocuments(shop, Purge::CarryForward, shop.clock.today()));
    EXPECT_TRUE(findCode(shop, "SN1").problem.startsWith("S 此序號已售出"));
    EXPECT_EQ(findCode(shop, "SN2").serial, "SN2");
}

TEST_F(SerialNumbersTest, ChoicesAnswerNothingWhenCancelled) {
    shop.add("stock", {{"stno", "W1"}});
    shop.add("outp", {{"tradeno", "S1"}, {"outmark", 1}});
    shop.add("outp", {{"tradeno", "S2"}});
    const struct {
        const char *window, *start, *button;
        std::optional<Value> answer;
    } cases[] = {{"chostno", "W1", "確定", "W1"},
                 {"chostno", "W1", "取消", {}},
                 {"seekoutp", "", "確定", "S2"},
                 {"seekoutp", "", "取消", {}}};
    for (const auto &c : cases) {
        inDialog([&](QWidget &window) { click(window, c.button); });
        EXPECT_EQ(desk.open(c.window, {c.start}), c.answer) << c.window;
    }
}
