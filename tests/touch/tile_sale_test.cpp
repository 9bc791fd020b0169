/*
 * Sells goods by touching tiles of each class and compares the resulting sale, written as one line
 * of text, with the expected one. Most cases are rows of a table that check() plays through: it
 * builds a fresh restaurant, adds rows and settings, may move the data to the server, touches the
 * tiles in turn and then compares lines and messages. The later tests do this by hand because they
 * need something between two touches, such as a changed clock, a dead port or a gift. Dates in the
 * rows are chosen around the fixed clock, 16 March 2026 at ten.
 */
#include "base/big5.h"
#include "base/text.h"
#include "pos/sale_dialogs.h"
#include "store/formats/table_file.h"
#include "support/test_outside.h"
#include "touch/test_restaurant.h"
#include "touch/tile_sale.h"
#include "touch/tiles.h"
#include "trade/sale/line_changes.h"
#include <QContextMenuEvent>

namespace {
using enum TileClass;
// This class is tested with its data on the server in every case, which check() sees to.
constexpr TileClass Twin = TileClass::Server;

// Columns and values of a promotion that does not end during a test. The two belong together:
// their order must stay the same, and both go in at the same place of a row.
const QString always = "enddate|endhour|endmin", allDay = "2099-12-31|23|59";
// X carries a different number in each price and cost field, so a result tells which one was used.
// Its price for C1 runs until today and still counts. Of its earlier sales the newest has quantity
// -1 and is passed over, so the last price is 88 and not 44. TEA is stopped up to and including
// today, SOUP's stop ended yesterday, and RICE's row with gmark does not stop it.
const QStringList moreRows{
    "goods;goodno|gbarcode|listprice|listprice2|discrate|cost|scost|limitprice|quantity|safeqty|gdrate1|"
    "peoplemk;"
    "X|471X|100|70|80|30|33|75|5|4|7|1",
    "goods;goodno|listprice|maxqty1|mprice1|maxqty2|mprice2;TIER|120|1|100|2|90",
    "goods2;goodno|maxqty1|mprice1;TIER|5|111",
    "goods;goodno|listprice|listprice2|kindno|stopmark|repeat;OFF|-50|-20|折扣券;GONE|10|||1;ONCE|10||||1",
    "cgitem;goodno|ctmno|saleprice|edate;X|C1|66|2026-03-16;TEA|C1|1|2026-03-15;TEA|C1|2",
    "opitem;tradeno|goodno|ctmno|tradedate|tradeqty|saleprice;1|X|C1|2026-03-10|1|88;2|X|C1|2026-03-01|1|77;"
    "3|ONCE|C1|2026-03-16|1;4|X|C1|2026-03-12|-1|44",
    "endsales;goodno|besdate|eesdate|gmark;TEA|2026-03-01|2026-03-16;SOUP||2026-03-15;RICE||2099-01-01|1"};

// Touches are codes parted by blanks, and fields names what linesOf() adds to each line. What was
// told is compared as well, so a case that leaves it empty also demands silence.
struct Case {
    TileClass tile;
    QString settings, touches, lines;
    QString fields = {}, told = {};
    QStringList rows = {};
};

/// For customer C1, who is a dealer of level 2 and pays 90 percent.
void check(const Case &each, bool onServer) {
    SCOPED_TRACE(QString("%1 %2: %3").arg(int(each.tile)).arg(each.settings, each.touches).toStdString());
    Restaurant r;
    // Rows go in before the move below, which copies them to the server and empties the local
    // tables.
    r.add(moreRows + each.rows);
    r.choose("date_format=2 " + each.settings);
    // Several equal readings wait on port 3, the port that the cases with a scale choose.
    r.devices.answers[3] = QByteArray("ST,GS,+  1.250kg\r\n").repeated(5);
    if (onServer || each.tile == Twin) r.moveToServer();
    TestHost host(r);
    host.sale.set("ctmno", "C1");
    // The unit that the host answers when a case converts units; cases without that setting are
    // not affected.
    host.unit = "CAKE12";
    for (const QString &code : each.touches.split(' ')) sellTile(host, each.tile, code);
    EXPECT_EQ(linesOf(host.sale, each.fields), each.lines);
    EXPECT_EQ(r.told(), each.told);
}
}

TEST(Tiles, findAndPriceAlikeHereAndOnTheServer) {
    const QString unknown = "S 無此貨品,請重新輸入";
    // The prices of X show the modes: 70 is its second price, 56 is 80 percent of that, and 63 is
    // the customer's 90 percent. The stock warning comes with the second X only, as 5 - 1 = 4 is
    // not below the safe 4 but 5 - 2 = 3 is. The point tile does not know the barcode 471X, which
    // the standard tile finds.
    const Case cases[]{
        {Standard, "", "471X X", "X 1x100 30, X 1x100 30", "cost"},
        {Standard, "price_default_mode=1 pos_cost_basis", "X RICE", "X 1x70 33, RICE 1x45 -", "cost"},
        {Standard, "price_default_mode=2 pos_accumulate_same", "X 471X", "X 2x56 112", "gamount"},
        {Standard, "price_default_mode=3", "X NONE", "X 1x63", "", unknown},
        {Standard, "price_default_mode=4", "X", "X 1x100"},
        {Coloured, "pos_accumulate_same stock_safe_warning_tile", "X X", "X 2x100", "",
         "S注意!銷售後庫存量: 3 將小於安全庫存"},
        {Coloured, "staff_comm_enabled staff_comm_basis", "X", "X 1x100 7", "rate1"},
        {TileClass::Process, "price_prtile_mode=3 pos_prtile_accumulate", "X TEA X", "X 2x63 1, TEA 1x41 2",
         "bpkno"},
        {Currency, "price_currency_tile", "X", "X 1x100 100 100", "amount oprice"},
        {Points, "", "CUP 471X", "CUP 1x100 -50", "pointqty", unknown},
        {Points, "", "GONE", "", "", "S 此品項目前停用狀態,請選擇其它品項"},
        {Time, "price_mode_time_tile=1", "ROOM X", "ROOM 1x600 90, X 1x70 -", "tunitqty"},
    };
    // Both runs share one expectation, so a price that depends on where the goods are read fails
    // here.
    for (const Case &each : cases)
        for (const bool onServer : {false, true}) check(each, onServer);
}

TEST(Tiles, eachClassHasItsOwnRules) {
    const QString scale = "scale_enabled scale_port=3 ";
    // HEAVY has a gw of 2 against 1.250 on the scale, so it ends as weight 0 without a line, even
    // with a pairing running. The pairing of C ends at ten sharp and still applies; its discount
    // gets number 2.1, and a CAKE touched afterwards does not join the partner. RICE033AB is read
    // as code, price 33 and remark AB, while a price of 000 falls back to 45. Lines with different
    // remarks stay apart, yet a later touch still finds its own line.
    const Case cases[]{
        {Standard, scale + "pos_accumulate_same", "FRUIT FRUIT", "FRUIT 2.4x120"},
        {Standard, scale + "scale_skip_on_tiles", "FRUIT", "FRUIT 1x120"},
        {Coloured,
         scale + "price_tile_combo_promo",
         "HEAVY",
         "",
         "",
         "S 讀取重量為0,請重試!",
         {"goods;goodno|weightmk|gw;HEAVY|1|2",
          "promo;promono|promtype|goodno|goodno2|pedate|petime;9|2|HEAVY|TEA|2099-01-01|23:59"}},
        {Coloured, "goods_unit_conv pos_accumulate_same", "CAKE CAKE", "CAKE12 2x420 24 CAKE",
         "wtradeqty goodno2"},
        {Coloured,
         "price_tile_combo_promo pos_accumulate_same pos_discount_goods=D",
         "471C CAKE",
         "C 1x0 1 -, CAKE 1x40 2 12, D 1x-10折 2.1 -, CAKE 1x40 3.1 12",
         "line_no cost",
         "",
         {"goods;goodno|gbarcode;C|471C",
          "promo;promono|promtype|goodno|goodno2|pedate|petime|mdis;9|2|C|CAKE|2026-03-16|10:00|10"}},
        {Points, "", "CAKE12", "CAKE12 1x420 12 CAKE", "wtradeqty goodno2"},
        {Full, "", "CAKE12", "CAKE12 1x420 12 CAKE", "wtradeqty goodno2"},
        {Menu, "price_default_mode=1 pos_cost_basis", "X", "X 1x100 30", "cost"},
        {Rental, "price_dealer_price_tile", "BIKE RICE", "BIKE 1x150 1, RICE 1x0 1", "rentqty"},
        {Points, "", "ONCE", "ONCE 1x10", "", "S 此商品今日已購入過!"},
        {Full, "price_mode_tile=1 price_dealer_levels=0 pos_cost_standard_tile=0", "X", "X 1x100 33", "cost"},
        {Full, "price_mode_tile=1 price_dealer_levels", "X OFF", "X 1x70, OFF 1x-50"},
        {Full, "price_mode_tile=1 price_dealer_levels price_tile_priority", "X", "X 1x75"},
        {Full, "price_tile_batch pos_tile_accumulate", "TIER TIER TIER", "TIER 3x90"},
        {Full,
         "goods_combo_barcode goods_combo_code_start=1 goods_combo_code_len=4 goods_combo_price_start=5 "
         "goods_combo_price_len=3 goods_combo_rem_start=8 goods_combo_rem_len=2 pos_tile_accumulate",
         "RICE033AB RICE000CD RICE RICE033EF RICE033AB RICE",
         "RICE 2x33 AB, RICE 1x45 CD, RICE 2x45 -, RICE 1x33 EF", "rem"},
        {Full, "goods_assembly_check pos_tile_accumulate", "GIFT GIFT CAKE",
         "GIFT 2x300, CAKE 12x0附, TEA 2x0附, CAKE 1x40"},
        {Twin, "price_stile_batch", "TIER X GIFT",
         "TIER 1x111 111, X 1x100 100, GIFT 1x300 300, CAKE 6x0附 -, TEA 1x0附 -", "gamount"},
    };
    for (const Case &each : cases) check(each, false);
    // The menu class looks in the local tables, which are empty after the move, so X is unknown to
    // it.
    check({Menu, "", "X", "", "", "S 無此貨品,請重新輸入"}, true);
    // Two touches of X join into one line that still counts 4 people, not 8.
    check(
        {Standard, "pos_tileps_people pos_accumulate_same", "X TEA X", "X 2x100 4, TEA 1x50 -", "peopleqty"},
        true);
}

TEST(Tiles, theFullTileAndItsTwinStopPriceAndPromote) {
    // Each switch is given twice, since the full tile and its twin read settings of different
    // names.
    const QString dealer = "price_dealer_levels price_mode_tile=1 price_mode_sql_tile=1 price_tile_priority "
                           "price_stile_priority ";
    const QString timed = "price_tile_timed_promo price_stile_timed_promo ";
    // Builds one promotion row for X. The fields and values passed in must match in number and
    // order.
    const auto promotion = [](const QString &fields, const QString &values) {
        return QStringList{"promotion1;goodno|" + always + '|' + fields + ";X|" + allDay + '|' + values};
    };
    const QString stopped = "S 此商品目前於2026/03/01~2026/03/16停賣狀態,請選擇其它商品";
    // The clock's Monday decides the day cases: day1 gives half price, day2 alone the usual price,
    // and day2 with day10 refuses X but still sells RICE. With priority the lower price wins: 80
    // beats the last price of 88, 95 does not. Two RICE bring a SOUP at 10 and are marked as used,
    // so the third RICE stays unmarked.
    const Case cases[]{
        {Full, "", "TEA 4710001 SOUP RICE", "SOUP 1x35, RICE 1x45", "", stopped + " / " + stopped},
        {Full, "price_mode_tile=4 price_mode_sql_tile=4", "X RICE", "X 1x66, RICE 1x45"},
        {Full, "price_mode_tile=5 price_mode_sql_tile=5", "X RICE", "X 1x88, RICE 1x45"},
        {Full, timed, "X", "X 1x50促", "", "", promotion("promdis|day1", "50|1")},
        {Full, timed, "X", "X 1x100", "", "", promotion("promdis|day2", "50|1")},
        {Full, timed, "RICE X", "RICE 1x45", "", "S 此商品為限時促銷", promotion("day2|day10", "1|1")},
        {Full, timed + "price_mode_tile=5 price_mode_sql_tile=5 price_tile_priority price_stile_priority",
         "X", "X 1x80促", "", "", promotion("promprice", "80")},
        {Full, timed + "price_mode_tile=5 price_mode_sql_tile=5 price_tile_priority price_stile_priority",
         "X", "X 1x88", "", "", promotion("promprice", "95")},
        {Full, "price_tile_qty_promo price_stile_qty_promo", "RICE RICE RICE",
         "RICE 1x45 Y, RICE 1x45 Y, SOUP 1x10促 Y, RICE 1x45 -", "gnote15"},
    };
    // Taken as a copy, because the class is overwritten for each of the two runs.
    for (Case each : cases)
        for (const TileClass tile : {Full, Twin}) {
            each.tile = tile;
            check(each, false);
        }
    // Here the two classes differ: with the same rows and switches, the full tile stays at 75
    // while its twin takes the promotion's 60.
    check({Full, timed + dealer, "X", "X 1x75", "", "", promotion("promprice", "60")}, false);
    check({Twin, timed + dealer, "X", "X 1x60促", "", "", promotion("promprice", "60")}, false);
    check({Full, timed + "pos_tile_accumulate", "X RICE X", "X 2x50促, RICE 1x45", "", "",
           promotion("promdis", "50")},
          false);
    // The CAKEs inside a GIFT do not count towards the promotion; two touched ones do. A SOUP
    // touched at the normal price does not join the one at 5, and once a pair of CAKEs has earned
    // its SOUP, the next CAKE starts a new line.
    check(
        {Full,
         "price_tile_qty_promo pos_tile_accumulate goods_assembly_check",
         "GIFT CAKE CAKE GIFT SOUP CAKE CAKE",
         "GIFT 2x300, CAKE 12x0附, TEA 2x0附, CAKE 2x40, SOUP 1x5促, SOUP 1x35, CAKE 2x40, SOUP 1x5促",
         "",
         "",
         {"promotion2;goodno|goodno2|tradeqty|tradeqty2|promprice|" + always + ";CAKE|SOUP|2|1|5|" + allDay}},
        false);
}

TEST(Tiles, aRefusalOrAFailureUndoesThisTouchAlone) {
    Restaurant r;
    // The promotion starts at eleven with day10 as its sole day, so GIFT sells normally at ten and
    // is refused an hour later.
    r.add({"promotion1;goodno|beghour|day10|" + always + ";GIFT|11|1|" + allDay});
    r.choose("price_tile_timed_promo price_stile_timed_promo goods_assembly_check pos_tile_accumulate");
    TestHost host(r);
    sellTile(host, Full, "GIFT");
    // The second GIFT would raise this line and its components, so the comparison shows whether a
    // touch was undone halfway.
    const QString before = linesOf(host.sale);
    r.clock.time = r.clock.time.addSecs(3600);
    sellTile(host, Full, "GIFT");
    EXPECT_EQ(r.told(), "S 此商品為限時促銷");
    EXPECT_EQ(linesOf(host.sale), before);

    r.moveToServer();
    // Makes the server fail at the promotions, after the goods themselves could be read.
    r.devices.headOffice.refuses = "st_promotion1";
    sellTile(host, Twin, "GIFT");
    EXPECT_EQ(r.told(), "S 無法建立通道,請重新進入系統prom1");
    EXPECT_EQ(linesOf(host.sale), before);
    // GIFT and its two components took three numbers; the failed touches must not use up any.
    EXPECT_EQ(host.sale["imaxno"].integer(), 3);
}

TEST(Tiles, aLookUpTriesAgainBeforeTheTouchFails) {
    Restaurant r;
    r.moveToServer();
    r.devices.headOffice.down = true;
    TestHost host(r);
    // A setting of 0 means three tries, any other value here is taken as it stands. The count of
    // statements is reset for each round, and no line may remain after the failures.
    for (const auto &[setting, tries] : {std::pair(0, 3), {5, 5}}) {
        r.settings.set(S::sql_lookup_tries, setting);
        r.devices.headOffice.statements = 0;
        sellTile(host, Points, "TEA");
        EXPECT_EQ(r.devices.headOffice.statements, tries);
        EXPECT_TRUE(r.told().endsWith("C遠端存取中.........#3 / S 無法建立通道,請重新進入系統"));
    }
    EXPECT_EQ(host.sale.lineCount(), 0);
}

TEST(Tiles, nothingJoinsAGiftAndACancelledUnitIsSilent) {
    Restaurant r;
    r.choose("pos_accumulate_same goods_unit_conv");
    TestHost host(r);
    sellTile(host, Coloured, "TEA");
    // Being a gift sets the line apart: the next TEA opens a line of its own at 50 instead of
    // raising the one at 0.
    giveLine(host.sale, 0);
    sellTile(host, Coloured, "TEA");
    // The host's unit is empty here, which stands for a cancelled choice: CAKE is not sold and no
    // message appears.
    sellTile(host, Coloured, "CAKE");
    EXPECT_EQ(linesOf(host.sale), "TEA 1x0贈品, TEA 1x50");
    EXPECT_EQ(r.told(), "");
}

TEST(Tiles, componentsFollowTheirOwnLineOnly) {
    Restaurant r;
    r.choose("pos_tile_accumulate goods_assembly_check");
    TestHost host(r);
    sellTile(host, Full, "GIFT");
    giveLine(host.sale, 0);
    sellTile(host, Full, "GIFT");
    sellTile(host, Full, "GIFT");
    EXPECT_EQ(linesOf(host.sale), "GIFT 1x0贈品, CAKE 6x0附, TEA 1x0附, GIFT 2x300, CAKE 12x0附, TEA 2x0附");
    // Raises the gift from 1 to 3, so its components become 3 x 6 CAKE and 3 x 1 TEA. The other
    // GIFT has the same components, which must stay at 12 and 2.
    raiseLine(host.sale, 0, 2);
    EXPECT_EQ(linesOf(host.sale), "GIFT 3x0贈品, CAKE 18x0附, TEA 3x0附, GIFT 2x300, CAKE 12x0附, TEA 2x0附");
}

TEST(Tiles, componentsCountWhatTheLineActionMadeOfTheLine) {
    struct Raising : TestHost {
        using TestHost::TestHost;
        // Changes the quantity while the touch is still under way, before the components are
        // added.
        void actOnCurrentLine() override { raiseLine(sale, sale.current(), 2); }
    };
    Restaurant r;
    r.store.write([&] { r.store.execute("UPDATE goods SET pgmark=1, gbarcode='471G' WHERE goodno='GIFT'"); });
    r.choose("pos_tile_accumulate goods_assembly_check");
    Raising host(r);
    sellTile(host, Full, "GIFT");
    // 1 + 2 = 3, so the components must be counted from the line as the action left it: 18 and 3,
    // not 6 and 1.
    EXPECT_EQ(linesOf(host.sale), "GIFT 3x300, CAKE 18x0附, TEA 3x0附");
    sellTile(host, Full, "471G"); // a barcode's tile calls no action
    EXPECT_EQ(linesOf(host.sale), "GIFT 4x300, CAKE 24x0附, TEA 4x0附");
}

TEST(Tiles, aCombinationsFailedScriptLeavesNoLinesBehind) {
    Restaurant r;
    addSaleDialogs(r.windows);
    r.add({"goods;goodno|listprice|bommark;SET|500|1"});
    r.choose("sys_custom_feature");
    // The script is written into this folder, which has to exist first.
    QDir(r.folder.path()).mkdir("prg");
    TestHost host(r);
    // Set up before the sale, because the dialog opens inside sellTile() and that call returns
    // only once it is closed.
    inDialog([&](QWidget &counts) {
        // The first script adds TEA and then fails on unknown goods; the second runs in the same
        // dialog, so a leftover TEA would show in the sale.
        for (const char *text : {"addLine('TEA'); addLine('NONE')", "addLine('RICE', 2); addLine('SOUP')"}) {
            writeFile(r.folder.filePath("prg/udf_calprice.js"), text);
            tap(counts, "確定");
        }
    });
    sellTile(host, Standard, "SET");
    EXPECT_TRUE(r.told().endsWith("NONE"));
    // The numbers start at 1, so the failed script has given back its number along with its line.
    EXPECT_EQ(linesOf(host.sale, "pkno"), "RICE 2x45 1, SOUP 1x35 2");
    EXPECT_EQ(host.tally.name, "滷肉飯");
}

TEST(Tiles, onlySomeClassesSpeakEnglish) {
    Restaurant r;
    TestHost host(r);
    // The language holds for the whole program, so it is switched back before the test ends.
    useEnglish(true);
    sellTile(host, Standard, "NONE");
    sellTile(host, Rental, "NONE");
    useEnglish(false);
    EXPECT_EQ(r.told(), "S The absence of such goods, please re-enter / S 無此貨品,請重新輸入");
}

TEST(Tiles, aForeignSaleIsTaxedByItsWordAndToldInItsCurrency) {
    Restaurant r;
    r.add({"goods;goodno|listprice|zmark;ZERO|200|1"});
    r.choose("price_currency_tile price_currency_convert_tile tax_by_goods_tile");
    TestHost host(r);
    // The sale is begun again because the host's constructor used the general rules, not those of
    // the currency class.
    host.beginSale(saleRules(Currency, r.settings));
    host.sale.set("curtype", "USD");
    host.sale.set("exrate", 30);
    sellTile(host, Currency, "CUP");
    // 100 / 30 = 3.33 is only told; the sale itself goes on in its own currency at 100.
    EXPECT_EQ(host.tally.note, "USD$ 3.33");
    EXPECT_EQ(host.sale.total(), 100);
    // Changing this word taxes the CUP already in the sale too: 100 x 1.05 + 200 = 305. ZERO adds
    // no tax and is summed up separately as 200.
    host.sale.set("recptype", 1);
    sellTile(host, Currency, "ZERO");
    EXPECT_EQ(host.sale.total(), 305);
    EXPECT_EQ(host.sale["taxamount0"].number(), 200);
}

TEST(Tiles, theCustomerSeesEachTouchAndADeadDisplayStopsNone) {
    Restaurant r;
    r.choose("disp_enabled_point_tile disp_model_point_tile=2 disp_port=2 scr2_tilemt_on");
    TestHost host(r);
    host.sale.set("ctmno", "C1");
    r.devices.deadPorts = {2};
    sellTile(host, Time, "ROOM");
    // The displays work on their own, so the test has to wait before it revives the port;
    // otherwise the first text might still get through.
    host.displays.wait();
    r.devices.deadPorts = {};
    host.sale.remove(0);
    sellTile(host, Time, "ROOM");
    sellTile(host, Points, "CUP");
    host.displays.wait();
    // Holds the second ROOM's text and then that of CUP with its 100. Nothing of the touch on the
    // dead port is sent later, and nobody is told of the failure.
    EXPECT_EQ(r.devices.takeSent(2), "\x0CPRICE:           600TOTAL:           600\x1BQA100\r\x1Bs1");
    EXPECT_EQ(host.tally.count, -50);
    EXPECT_EQ(r.told(), "");

    // CUP was touched last, yet the second screen still shows ROOM: the point tile does not feed
    // it under these settings.
    const Row head = TableFile(r.folder.filePath("Scr2_data.DBF")).read().at(0);
    EXPECT_EQ(head["scr_line2"].text(), "1 X 600=600");
    EXPECT_EQ(head["vipno"].text(), "V001");
    const Rows lines = TableFile(r.folder.filePath("Scr2_datai.DBF")).read();
    // The removed ROOM stays in the file, marked as deleted, ahead of the one sold after it.
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(lines[0]["delmark"].on());
    EXPECT_EQ(lines[1]["tunitqty"].number(), 90);
}

TEST(Tiles, eachClassFeedsTheDisplaysByItsOwnSwitches) {
    const QString counter = "disp_enabled disp_model=0 scr2_enabled scr2_in_use=0";
    const QString full = "disp_mode_touch=1 disp_tile_mode=1 disp_tile_model=0 disp_tile_chars=10 ";
    // Fills the row after the name: four wide characters take 8 of 30 columns.
    const QString blanks(22, u' ');
    const struct {
        TileClass tile;
        QString settings, pole, head;
        // An empty head means that no file may be written at all. The counter's switches do
        // nothing for a rental tile. For the full tile, the second screen's detail switch also
        // silences the pole, and the lines themselves need detail2: GIFT and its two components
        // make three.
        size_t lines;
    } cases[]{
        {Standard, counter,
         "\x0C伴手禮盒" + displayText::wide(u"X    1      300") + blanks + "小計：" +
             displayText::wide(u"         300"),
         "1 X 300=300", 1},
        {Rental, counter, "", "", 0},
        {Full, full + "scr2_tile_detail=0", "\x0CPRICE: 300TOTAL: 300", "", 0},
        {Full, full + "scr2_tile_detail", "", "1 X 300=300", 0},
        {Full, full + "scr2_tile_detail scr2_tile_detail2 goods_assembly_check", "", "1 X 300=300", 3},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.settings.toStdString());
        Restaurant r;
        r.choose("disp_port=2 " + each.settings);
        TestHost host(r);
        sellTile(host, each.tile, "GIFT");
        host.displays.wait();
        EXPECT_EQ(big5::decode(r.devices.takeSent(2)), each.pole);
        const QString head = r.folder.filePath("Scr2_data.DBF");
        // Stops the test here if the file is wrongly missing, since reading it below would make no
        // sense.
        ASSERT_EQ(QFile::exists(head), !each.head.isEmpty());
        if (each.head.isEmpty()) continue;
        EXPECT_EQ(TableFile(head).read().at(0)["scr_line2"].text(), each.head);
        EXPECT_EQ(TableFile(r.folder.filePath("Scr2_datai.DBF")).read().size(), each.lines);
    }
}

TEST(Tiles, showTheirPictureOrTheirGround) {
    Restaurant r;
    QImage photo(40, 30, QImage::Format_RGB32);
    photo.fill(Qt::red);
    ASSERT_TRUE(photo.save(r.folder.filePath("tea.png")));
    TestHost host(r);
    host.options.showsPictures = true;
    const auto middleOf = [](Tile &tile) {
        tile.resize(200, 200);
        // The point lies right of the centre at half height, so that it meets the picture or the
        // ground rather than the caption.
        return tile.grab().toImage().pixelColor(170, 100);
    };
    // A missing file leaves the standard tile white. The coloured tile keeps its ground although
    // the picture exists.
    const std::tuple<TileClass, QString, QColor> cases[]{{Standard, "tea.png", Qt::red},
                                                         {Standard, "gone.png", Qt::white},
                                                         {Coloured, "tea.png", QColor(184, 225, 245)}};
    for (const auto &[kind, file, colour] : cases) {
        SaleTile tile(host, kind);
        tile.fill({"TEA", "珍珠奶茶", 50, file});
        // Names are compared because QColor's own comparison also looks at how a colour is stored,
        // not just at its visible value.
        EXPECT_EQ(middleOf(tile).name(), colour.name());
    }
    LendingTile piece(host, LendingTile::Member);
    piece.fill({"BIKE", "腳踏車"});
    const QColor whileFree = middleOf(piece);
    // The same piece is filled again as not free, and its ground has to change with it.
    piece.fill({"BIKE", "腳踏車", false});
    EXPECT_NE(middleOf(piece).name(), whileFree.name());
}

TEST(Tiles, theBasketOpensTheGoodsOnlyForThoseWhoMay) {
    Restaurant r;
    int opened = 0;
    // Counts the openings instead of showing a window.
    r.windows.add("goods", [&](const Desk &, const Values &) { return Value(++opened); });
    TestHost host(r);
    Basket basket;
    BasketTile tile(host, basket, [] {});
    tile.fill({"CUP", "紀念杯"});
    const auto rightClick = [&](const char *settings, const char *denied) {
        r.choose(settings);
        r.session.deniedFunctions = denied;
        QContextMenuEvent event(QContextMenuEvent::Mouse, {5, 5}, {5, 5});
        // Sent directly, so the window has been opened or refused by the time the count is read
        // and set back to 0.
        QCoreApplication::sendEvent(&tile, &event);
        return std::exchange(opened, 0);
    };
    // With the rights switched off the denial is ignored. With them on, "1" denies and "0" allows,
    // and only the denied click leaves a message.
    EXPECT_EQ(rightClick("rights_check=0", "1"), 1);
    EXPECT_EQ(rightClick("rights_check=1", "0"), 1);
    EXPECT_EQ(rightClick("rights_check=1", "1"), 0);
    EXPECT_EQ(r.told(), "S 使用權限不足,不可使用此功能");
}

TEST(Tiles, theBasketClosesItsGapsAndHoldsTen) {
    Restaurant r;
    TestHost host(r);
    Basket basket;
    // Leaves two empty places in front, which the first touch has to close by moving this entry to
    // place 0.
    basket[2] = {"OLD", "", "", 5};
    BasketTile tile(host, basket, [] {});
    tile.fill({"CUP", "紀念杯"});
    // The entry moved up and nine CUPs make ten, so the tenth touch is refused. Touching the same
    // goods again takes a new place instead of raising a quantity.
    for (int touches = 0; touches < 10; ++touches) tile.click();
    EXPECT_EQ(basket[0].quantity, 5);
    EXPECT_EQ(basket[9].code, "CUP");
    EXPECT_EQ(r.told(), "S 選購暫存已滿");
}
