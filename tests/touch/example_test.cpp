/*
 * Works through ExampleWindow by touching its buttons by name, and checks the lines of the sale,
 * the faces of the tables, the news label and the messages. A table or dialog keeps control inside
 * the click that opens it, so atTable() and tapThrough() queue their steps before they click.
 * dineWithTheFullSet() runs once on the plain Restaurant and once on a PostgreSQL server. Within a
 * test the steps build on each other: the sale and the floor stay as the step before left them.
 */
#include "support/private_postgres.h"
#include "support/test_outside.h"
#include "touch/example/example_window.h"
#include "touch/floor_map.h"
#include "touch/test_restaurant.h"
#include <QLabel>
#include <QTabWidget>
#include <QTableView>

namespace {
struct Example {
    Restaurant &r;
    ExampleWindow window{r.desk, r.options()};

    explicit Example(Restaurant &restaurant) : r(restaurant) {
        setUpRestaurant(r.settings);
        show(window);
    }
    void page(int at) { window.findChild<QTabWidget *>()->setCurrentIndex(at); }
    void taps(const QStringList &names) {
        for (const QString &name : names) tap(window, name);
    }
    /// Touches a button, and then those in the window that it opens.
    void tapThrough(const QString &name, const QStringList &inWindow) {
        // Queued before the tap below, which comes back only when the dialog has closed. The last
        // touch, 確定, has to close it, or inDialog() fails the test.
        inDialog([&](QWidget &dialog) {
            for (const QString &each : inWindow) tap(dialog, each);
            picture(dialog, dialog.objectName());
            tap(dialog, "確定");
        });
        tap(window, name);
    }
    void atTable(int key, const std::function<void()> &steps, const QString &end) {
        // Ties the queued steps to this call: if click() returns without having run them, the
        // timer dies with this object and never uses the references to steps and end.
        QObject whileOpen;
        QTimer::singleShot(0, &whileOpen, [&] {
            steps();
            tap(window, end);
        });
        window.findChild<QAbstractButton *>("Tablebtn" + QString::number(key))->click();
    }
    QString faceOf(int key) {
        const auto *button = window.findChild<QAbstractButton *>("Tablebtn" + QString::number(key));
        // The cast is unchecked, so the name has to belong to a TableButton.
        const TableFace &face = static_cast<const TableButton *>(button)->face();
        return face.state + face.guests;
    }
    QString news() { return window.findChild<QLabel *>("news")->text(); }
};

void dineWithTheFullSet(Restaurant &r) {
    Example example(r);
    example.atTable(
        1,
        [&] {
            example.taps({"全日菜單"});
            example.tapThrough("珍珠奶茶", {"大杯", "少冰", "加料", "布丁"});
            example.taps({"主食"});
            example.tapThrough("超值套餐", {"牛肉麵", "附餐", "貢丸湯"});
            example.taps({"牛肉麵"});
            example.tapThrough("牛肉麵", {"貢丸湯"});
            picture(example.window, "full");
            EXPECT_EQ(
                linesOf(example.window.sale, "rem"),
                "TEA 1x75 大杯/少冰,布丁(+10), MEAL 1x240 -, NOODLE 1x0附 -, SOUP 1x0附 -, NOODLE 1x150 -, "
                "NOODLE 1x150 -, SOUP 1x18促 -");
        },
        "送單");
    // 75 + 240 + 150 + 150 + 18 = 633; the dishes marked 附 add 0.
    EXPECT_EQ(example.faceOf(1), "用餐中2人$633");

    r.clock.time = r.clock.time.addSecs(80 * 60);
    r.messages.answers = {Answer::Yes, Answer::Yes};
    // Moves the order from table 1 to table 2, splits table 6 and reserves table 3. Joining 4 and
    // 5 waits for the 執行 after the picture, which so shows the choice still pending. The two
    // answers go to the move and the split.
    example.taps({"換桌", "Tablebtn1", "Tablebtn2", "拆桌", "Tablebtn6", "保留", "Tablebtn3", "執行", "併桌",
                  "Tablebtn4", "Tablebtn5"});
    picture(example.window, "floor");
    example.taps({"執行"});
    EXPECT_EQ(example.faceOf(3), "保留中0人");
    EXPECT_EQ(example.faceOf(7), "0人");
    // The order came along from table 1, with its total unchanged.
    example.atTable(
        2, [&] { EXPECT_EQ(example.window.sale.total(), 633); }, "結帳");
    EXPECT_EQ(example.faceOf(2), "已結帳2人$633");
    // After 版面, touching table 2 reports its size in the news instead of opening it.
    example.taps({"清桌", "Tablebtn2", "執行", "版面", "Tablebtn2"});
    EXPECT_EQ(example.faceOf(2), "0人");
    EXPECT_EQ(example.news(), "A2: 140 x 110");
    EXPECT_EQ(r.told(), "Y確定換桌至A2? / S換桌完成! / Y拆成左右兩桌? / WA6拆桌作業完成!");
}
}

TEST(Example, theFullSet) {
    Restaurant r;
    dineWithTheFullSet(r);
}

TEST(Example, theFullSetAndTheServersTilesOnARealServer) {
    // Declared before the restaurant, so that it is destroyed after the restaurant that is
    // connected to it.
    PrivatePostgres postgres;
    Restaurant r;
    // C1 has bought NOODLE at 99 before. That price comes back in the sale below, where the other
    // tests get 150, so ctmno is set before the tiles are touched.
    r.add({"meb;ctmno|ctmname;C1|會員小明",
           "opitem;goodno|ctmno|tradedate|tradeqty|saleprice;NOODLE|C1|2026-03-01|1|99"});
    r.choose("price_mode_sql_tile=5 price_stile_timed_promo price_stile_qty_promo price_stile_batch");
    r.moveToServer(postgres.connect());
    dineWithTheFullSet(r);

    Example example(r);
    example.window.sale.set("ctmno", "C1");
    example.page(2);
    example.taps({"thobjs", "thobjps", "thobjtax", "thobjmp", "thobjmt"});
    EXPECT_EQ(linesOf(example.window.sale), "NOODLE 1x99, TEA 1x50, CAKE12 1x420, CUP 1x100, ROOM 1x600");
    example.page(3);
    r.messages.answers = {Answer::Yes};
    example.taps({"gobjs"});
    EXPECT_TRUE(example.window.findChild<QAbstractButton *>("gobjs")->text().contains("C1/會員小明"));
}

TEST(Example, theCompactSet) {
    Restaurant r(ButtonSet::Compact);
    Example example(r);
    r.choose("pos_discount_goods=D");
    r.messages.answers = {Answer::Yes};
    example.atTable(
        3,
        [&] {
            example.taps({"主食"});
            example.tapThrough("牛肉麵", {"加麵", "加蛋"});
            // 加麵 was chosen in the dialog, and a second touch takes it back: only 加蛋 is left in
            // the remark.
            example.taps({"加麵", "飲料點心", "拿鐵咖啡"});
            example.tapThrough("鳳梨酥", {"+1"});
            example.taps({"少冰"});
            picture(example.window, "compact");
            EXPECT_EQ(linesOf(example.window.sale, "rem"),
                      "NOODLE 1x160 加蛋, COFFEE 1x80 -, CAKE 1x40 -, D 1x-10折 -, CAKE 2x40 少冰");
        },
        "送單");
    picture(example.window, "compact_floor");
    // 160 + 80 + 40 - 10 + 2 x 40 = 350.
    EXPECT_EQ(example.faceOf(3), "用餐中2人$350");

    // The order comes back with its discount and its tastes.
    example.atTable(
        3,
        [&] {
            Sale &sale = example.window.sale;
            // Cancels the pad that 數量 opens; the total must still be 350 afterwards.
            inDialog([](QWidget &pad) { tap(pad, "取消"); });
            example.taps({"數量"});
            EXPECT_EQ(sale.total(), 350);
            sale.select(0);
            example.taps({"加蛋", "主食", "超值套餐"});
            sale.select(5);
            example.tapThrough("數量", {"+1"});
            EXPECT_EQ(linesOf(sale), "NOODLE 1x150, COFFEE 1x80, CAKE 1x40, D 1x-10折, CAKE 2x40, "
                                     "MEAL 2x180, RICE 2x0附, -小菜 2x0附");
        },
        "結帳");
}

TEST(Example, tablesThatPayTogetherHaveOneBill) {
    Restaurant r;
    Example example(r);
    const auto order = [&](const char *goods) {
        // Copies goods, a parameter of the outer call, which has returned before atTable() runs
        // these steps.
        return [&example, goods] { example.taps({"全日菜單", "主食", goods}); };
    };
    example.atTable(2, order("牛肉麵"), "送單");
    example.atTable(3, order("貢丸湯"), "送單");
    // Table 3 is touched twice, yet its soup stands on the bill once. Both tables then show the
    // whole bill, 150 + 35 = 185.
    example.taps({"併桌結帳", "Tablebtn2", "Tablebtn3", "Tablebtn3", "執行"});
    example.atTable(
        2, [&] { EXPECT_EQ(linesOf(example.window.sale, "bpkno"), "NOODLE 1x150 1, SOUP 1x35 2"); }, "結帳");
    for (const int table : {2, 3}) EXPECT_EQ(example.faceOf(table), "已結帳2人$185");
    EXPECT_EQ(r.store.readOne("SELECT tamount FROM outp")["tamount"].number(), 185);
}

TEST(Example, theListScrollsToANewLine) {
    Restaurant r;
    Example example(r);
    example.page(1);
    example.taps({"全日菜單", "主食"});
    for (int touches = 0; touches < 25; ++touches) tap(example.window, "貢丸湯");
    const auto *list = example.window.findChild<QTableView *>();
    // Rows count from 0, so 24 is the last of 25. If touches shared a line, the index would be
    // invalid and its null rectangle would fail the check too.
    EXPECT_TRUE(list->viewport()->rect().contains(list->visualRect(list->model()->index(24, 0))));
}

TEST(Example, theTiles) {
    Restaurant r;
    // Answers the lookup at once with CAKE12, so no dialog has to be handled.
    r.windows.add("lookpgood", [](const Desk &, const Values &) { return Value("CAKE12"); });
    Example example(r);
    example.page(2);
    // The second touch of thobjps raises the quantity, giving TEA 2x50 rather than two lines.
    example.taps({"thobjps", "thobjps", "thobjpst", "mnobjps", "thobj", "thobjr", "thobjtax"});
    EXPECT_TRUE(example.news().endsWith("USD$ 14.00"));
    example.tapThrough("thobjpr", {"水洗", "整燙"});
    example.taps({"thobjmp", "thobjmt"});
    EXPECT_TRUE(example.news().endsWith("(1.50)"));
    picture(example.window, "tiles");
    EXPECT_EQ(
        linesOf(example.window.sale),
        "TEA 2x50, CAKE12 1x420, SOUP 1x35, GIFT 1x300, CAKE 6x0附, TEA 1x0附, BIKE 1x200, CAKE12 1x420, "
        "SHIRT 1x60, -水洗 1x0附, -整燙 1x0附, CUP 1x100, ROOM 1x600");
    EXPECT_EQ(example.window.sale.line(8)["pklist1"].text(), "1,3,");

    example.page(3);
    r.choose("scale_on_weigh_tile scale_port_weigh_tile=4 date_format=2");
    // TestDevices doesn't use an answer up, so each read of port 4 gives all five equal readings.
    r.devices.answers[4] = QByteArray("ST,GS,+  1.250kg\r\n").repeated(5);
    example.taps({"thobje"});
    EXPECT_EQ(example.news(), "現切水果 1.25kg");
    r.messages.answers = {Answer::Yes, Answer::Yes, Answer::Yes};
    example.taps({"gsobj", "mgobj", "gobj", "gobj"});
    picture(example.window, "others");
    EXPECT_EQ(example.news(), "選購暫存:紀念杯");
    EXPECT_EQ(example.window.findChild<QAbstractButton *>("mgobj")->text(),
              "貨號:BIKE\n貨名:腳踏車\n會員:C1/王小明\n預計歸還:2026/03/23");
    // gobj was touched twice and ends without a due date, while mgobj, touched once, shows one.
    EXPECT_FALSE(static_cast<LendingTile *>(example.window.findChild<QAbstractButton *>("gobj"))
                     ->loan()
                     .due.isValid());

    // Takes away the messages so far, so that the next told() gives only that of udfbtn.
    r.told();
    example.taps({"udfbtn"});
    EXPECT_EQ(r.told(), "W程式檔udfbtn_click未建立,請先建立!");
    // The script is named after the button. The same window finds it at the next touch, and 42
    // proves that the product was worked out.
    writeFile(r.folder.filePath("prg/udfbtn_click.js"), "ooKey.news.caption = 6 * 7");
    example.taps({"udfbtn"});
    EXPECT_EQ(example.news(), "42");
}
