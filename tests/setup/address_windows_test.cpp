/*
 * Works in the address windows as a user does, on five rows of the table addr. getaddr puts one
 * address together from picked names and pushed keys, while addredit loads rows into a grid, saves
 * the ticked ones and leads on to conversion and import. Steps for a window are always registered
 * before the push or desk.open that opens it, so the code reads inside out: first what happens in
 * the next window, then the action that brings it up.
 */
#include "framework/forms/form.h"
#include "framework/forms/line_grid.h"
#include "setup/settings_desk.h"
#include "setup/window_list.h"
#include "store/formats/table_file.h"
#include <QTableView>

namespace {
using User = const SettingsUser &;

struct AddressWindowTest : testing::Test, TestDesk {
    TestCare care;
    AddressWindowTest() {
        addSetupWindows(windows);
        // Each line is serno|fatherno|name|areano. fatherno is the serno of the row above it in
        // the tree and is empty for a county: 300001 lies in 200001, which lies in 100001. County
        // 100002 has no districts, which the first test relies on.
        for (const char *line : {"100001||臺北市|100", "100002||基隆市|200", "200001|100001|中正區|100",
                                 "300001|200001|重慶南路|100005", "300002|200001|衡陽路|100004"}) {
            const QStringList cells = QString(line).split(u'|');
            shop.add("addr",
                     {{"serno", cells[0]}, {"fatherno", cells[1]}, {"name", cells[2]}, {"areano", cells[3]}});
        }
    }
    /// In the list that the next step opens.
    static void take(int row) {
        // The list opens on its first row, so `row` counts from 0 and is the number of steps down.
        inDialog([row](QWidget &list) {
            for (int i = 0; i < row; ++i) press(list, Qt::Key_Down);
            picture(list, "seekcity1");
            press(list, Qt::Key_Return);
        });
    }
    static void pick(User user, const char *button, int row) {
        take(row);
        user.push(button);
    }
    QString names(const char *parent) {
        QStringList found;
        // An empty parent gives the counties. The order by serno puts rows added later behind the
        // older ones.
        for (const Row &row :
             shop.store.read("SELECT name FROM addr WHERE fatherno=? ORDER BY serno", {parent}))
            found << row["name"].text();
        return found.join(u' ');
    }
};
}

TEST_F(AddressWindowTest, ThePaletteComposesAnAddress) {
    asUser([](User user) {
        pick(user, "縣   市", 0);
        pick(user, "鄉鎮市區", 0);
        // The second street comes first, then the first one. Both names stay in the address in the
        // order of picking, but the number in front is the 100005 of the street picked last, not
        // the 100004 of the other.
        pick(user, "路 村 街", 1);
        pick(user, "路 村 街", 0);
        for (const char *word : {"一", "段", "2"}) user.push(word);
        type(user.window, "-1");
        user.push("號");
        picture(user.window, "getaddr");
        user.save();
    });
    EXPECT_EQ(desk.open("getaddr")->text(), "100005臺北市中正區衡陽路重慶南路一段2-1號");

    asUser([](User user) {
        pick(user, "縣   市", 0);
        pick(user, "鄉鎮市區", 0);
        user.enter("Stextbox1", "");
        pick(user, "縣   市", 1);
        pick(user, "鄉鎮市區", 0); // it has none
        EXPECT_EQ(user.shown("Stextbox1"), "基隆市");
        // After the change of county the street list must no longer start with the streets of the
        // district picked before. An empty list passes too, since its data reads as an empty text.
        inDialog([](QWidget &list) {
            EXPECT_NE(list.findChild<QTableView *>()->model()->index(0, 0).data().toString(), "重慶南路");
            press(list, Qt::Key_Escape);
        });
        user.push("路 村 街");
        user.cancel();
    });
    EXPECT_FALSE(desk.open("getaddr"));
}

TEST_F(AddressWindowTest, AnAddressTooLongForItsFieldIsSaid) {
    Form form(desk, {field::address("地址", "addressc")}, "ctm");
    form.setState(Editing::Changing);
    show(form);
    // A Chinese character takes two places: 28 of them fill 56 of 60, so of 臺北市 only the first two
    // characters fit and the third is named in the message.
    form.setValue("addressc", QString(28, u'長'));
    asUser([](User user) {
        pick(user, "縣   市", 0);
        user.save();
    });
    form.choose("addressc");
    EXPECT_EQ(shop.messages.last(), "S內容超過欄位長度(60個字元),「市」未能填入");
    EXPECT_EQ(form.value("addressc").text(), QString(28, u'長') + "臺北");
}

TEST_F(AddressWindowTest, TickedRowsAreSavedAndACopyIsANewRow) {
    shop.messages.answers = {Answer::Yes};
    asUser([&](User user) {
        auto &grid = *user.window.findChild<LineGrid *>();
        const auto change = [&](int at, const char *name, bool ticked) {
            Row line = grid.lines().at(at);
            line.set("name", name);
            line.set("tranmk", ticked);
            grid.setLine(at, line);
        };
        const auto choose = [&](const char *button, int row) {
            take(row);
            user.click(button);
        };
        EXPECT_FALSE(user.button("存檔")->isEnabled());
        // County 臺北市, then district 中正區, so that the grid loads its two streets.
        choose("Stextbox2_pick", 0);
        choose("Stextbox3_pick", 0);
        user.push("代入資料");
        user.control<QTableView>("grid1").selectRow(0);
        user.push("覆製一行");
        change(1, "未勾選", false);
        change(2, "博愛路", true);
        picture(user.window, "addredit");
        user.push("存檔");
        EXPECT_EQ(names("200001"), "重慶南路 衡陽路 博愛路");
        EXPECT_FALSE(user.button("存檔")->isEnabled());

        choose("Stextbox2_pick", 1);
        user.push("代入資料");
        EXPECT_EQ(shop.messages.last(), "W無此期間資料") << "the streets of the other county";
        user.enter("Stextbox2", "");
        user.push("代入資料");
        // Two lines are the two counties, the rows without a parent; the district has three
        // streets by now.
        EXPECT_EQ(grid.lines().size(), 2u);
        user.push("離開");
    });
    desk.open("addredit");
}

TEST_F(AddressWindowTest, ConvertsAndImportsFromTheUsualFiles) {
    using schema::C;
    asUser([&](User user) {
        asUser([&](User conversion) {
            conversion.push("地址轉檔");
            EXPECT_EQ(shop.messages.last(), "W找不到檔案");
            // Written only after the first attempt, which has to report that the file isn't found.
            writeTableFile(
                shop.folder.filePath("rall1.dbf"),
                {C("city", 6), C("area", 8), C("road", 30), C("zipcode", 6), C("zip3a", 3), C("scoop", 9)},
                {{{"city", "臺南市"},
                  {"area", "東區"},
                  {"road", "大學路"},
                  {"zipcode", "701007"},
                  {"zip3a", "701"},
                  {"scoop", "全"}}});
            picture(conversion.window, "addrtran2");
            conversion.push("地址轉檔");
        });
        user.push("地址轉檔");
        EXPECT_EQ(shop.messages.last(), "S 地址轉檔處理完成。");
        asUser([&](User import) {
            shop.settings.set(Setting::rights_check, true);
            // Import needs both rights. Each is taken away alone, from a fresh session, so that
            // neither refusal can hide behind the other.
            for (const Session::Right right : {Session::New, Session::Edit}) {
                shop.session = {};
                shop.session.rights[right] = '0';
                import.push("匯入資料");
                EXPECT_TRUE(shop.messages.last().startsWith("W本功能未授權")) << right;
            }
            shop.session = {};
            import.push("匯入資料");
        });
        user.push("匯入地址"); // and the window closes
    });
    desk.open("addredit");
    EXPECT_EQ(shop.messages.last(), "S 匯入資料成功。");
    // The names from the start are gone, so the import replaces the table, and its numbers begin
    // at 100001 and 200001 again.
    EXPECT_EQ(names("") + names("100001") + names("200001"), "臺南市東區大學路");
}
