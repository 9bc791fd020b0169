/*
 * Drives the maintenance window as a user would, through its text field Getkey1 and its buttons,
 * then checks the shop's last message, its store and its files. The fixture registers the window
 * and adds one article, so a goods count of 1 or 0 tells whether the data were kept or replaced.
 * The steps for a dialog are handed to inDialog before that dialog is brought up, and the steps
 * for a nested question are prepared inside the handler of the window that asks it.
 */
#include "home/maintenance_window.h"
#include "store/formats/table_file.h"
#include "support/test_desk.h"
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QTableView>

namespace {
struct MaintenanceWindowTest : testing::Test, TestDesk {
    MaintenanceWindowTest() {
        addMaintenanceWindow(windows);
        shop.presence.enter();
        shop.add("goods", {{"goodno", "A01"}, {"listprice", 35}});
    }

    /// Opens the window, types the text and presses the buttons one after the other.
    void run(const QString &typed, const std::vector<const char *> &buttons) {
        // The handler copies the text and the button names, and is in place before the window is
        // opened below. A list of buttons without Scmdbtn4 relies on the window closing by itself.
        inDialog([=](QWidget &window) {
            window.findChild<QLineEdit *>("Getkey1")->setText(typed);
            picture(window, "autondx");
            for (const char *name : buttons) window.findChild<QPushButton *>(name)->click();
        });
        desk.open("autondx", {1}); // as the back office opens it
    }
    int goods() { return int(shop.store.readValue("SELECT count(*) FROM goods").integer()); }
};
}

TEST_F(MaintenanceWindowTest, RunsTypedCommandsUntilItIsLeft) {
    // The leading @ marks the rest as a statement to run. The window stays open after it, so
    // Scmdbtn4 is needed to leave.
    run("@UPDATE goods SET listprice = 36.5", {"Scmdbtn1", "Scmdbtn4"});
    EXPECT_EQ(shop.messages.last(), "S完成UPDATE goods SET listprice = 36.5指令,請繼續<@QUIT結束>\n1 筆");
    EXPECT_EQ(shop.store.find("goods", "goodno", "A01")["listprice"].number().text(), "36.5");
    run("@UPDATE goods SET price = 1", {"Scmdbtn1", "Scmdbtn4"});
    EXPECT_TRUE(shop.messages.last().startsWith("W"));
}

TEST_F(MaintenanceWindowTest, StaysShutForAnAccountThatCouldLiftItsLimitsThere) {
    shop.settings.set(Setting::rights_check, true);
    // Each round starts from a fresh session with a single right withdrawn and no old messages, so
    // every one of the three rights is shown to be enough to keep the window shut.
    for (const Session::Right right : {Session::New, Session::Edit, Session::Delete}) {
        shop.session = {};
        shop.session.rights[right] = '0';
        shop.messages.asked.clear();
        desk.open("autondx");
        EXPECT_TRUE(shop.messages.last().startsWith("W本功能未授權")) << right;
    }
}

TEST_F(MaintenanceWindowTest, ClosesWhenItsWorkIsDone) {
    // No Scmdbtn4 here or below: the window has to end by itself once the work has succeeded.
    run("BAK\\", {"Scmdbtn1"});
    EXPECT_EQ(shop.messages.last(), "S資料索引完成");
    inDialog([](QWidget &window) {
        window.findChild<QLineEdit *>("Getkey1")->setText("NEW");
        // Prepared before Scmdbtn3 is clicked, because that click brings up the question.
        inDialog([](QWidget &question) { question.findChild<QPushButton *>("replace")->click(); });
        window.findChild<QPushButton *>("Scmdbtn3")->click();
    });
    desk.open("autondx");
    EXPECT_EQ(shop.messages.last(), "S資料結構更新完成");
    EXPECT_EQ(goods(), 0);

    // Loading the samples replaces the goods but must keep this key, which is saved first so that
    // it is in the settings file too.
    const QString key(32, u'A');
    shop.settings.setNamed("cpyaeskey", key);
    shop.settings.save();
    shop.messages.answers = {Answer::Yes};
    run("", {"samples"});
    EXPECT_GT(goods(), 50);
    EXPECT_EQ(shop.settings.named("cpyaeskey"), key);
    // A second Settings reads the folder anew, which shows that the title in memory has also
    // reached the disk.
    EXPECT_EQ(Settings(shop.folder.path()).named("title"), shop.settings.named("title"));
    // The message names the copy of the earlier settings file. Without a match the captured text
    // is empty, which the check below tells apart from a file that is missing.
    const QString told = shop.messages.last(),
                  kept = QRegularExpression("bak/\\w+/sysinit.ovl").match(told).captured();
    EXPECT_TRUE(!kept.isEmpty() && shop.folder.exists(kept)) << told.toStdString();
}

TEST_F(MaintenanceWindowTest, StaysOpenWhenNothingWasDone) {
    // A folder without tables leaves the window open, so Scmdbtn4 has to close it.
    run("nowhere\\", {"Scmdbtn3", "Scmdbtn4"});
    EXPECT_TRUE(shop.messages.last().contains("沒有資料表")) << shop.messages.last().toStdString();
    EXPECT_EQ(goods(), 1);
}

TEST_F(MaintenanceWindowTest, ADataCheckLeavesOneOfTwoEqualSales) {
    const Row sale{{"tradeno", "S00001"}};
    const QString file = shop.folder.filePath("old/OUTP.DBF");
    shop.folder.mkpath("old");
    writeTableFile(file, schema::table("outp")->fields, {sale, sale});
    shop.messages.answers = {Answer::Yes};
    run("old\\", {"Image1"});
    // The repair is made in the file itself: of its two equal rows one is left.
    EXPECT_EQ(TableFile(file).read().size(), 1u);
}

TEST_F(MaintenanceWindowTest, OnlyATakeoverExplainsBalancesWhoseSalesWerePurged) {
    const Row member{{"ctmno", "C1"}, {"prepay", 300}, {"pointqty", 20}};
    shop.folder.mkpath("old");
    writeTableFile(shop.folder.filePath("old/CTM.DBF"), schema::table("ctm")->fields, {member});
    shop.add("ctm", member);
    // Runs Scmdbtn3 on a folder and returns how many opening rows the store then holds. A null
    // answer means that no question is expected. UNION ALL matters, as a plain UNION would merge
    // equal ids of the two tables into one.
    const auto openings = [&](const QString &source, const char *answer) {
        inDialog([&](QWidget &window) {
            window.findChild<QLineEdit *>("Getkey1")->setText(source);
            if (answer)
                inDialog([=](QWidget &question) { question.findChild<QPushButton *>(answer)->click(); });
            window.findChild<QPushButton *>("Scmdbtn3")->click();
        });
        desk.open("autondx", {1});
        return shop.store.read("SELECT id FROM preout UNION ALL SELECT id FROM adpoint").size();
    };
    EXPECT_EQ(openings("BAK\\", nullptr), 0u);
    EXPECT_EQ(openings(shop.folder.filePath("old"), "replace"), 2u);
}

TEST_F(MaintenanceWindowTest, ShowsWhatATakeoverWouldDoAndWhatItMended) {
    const Row sale{{"tradeno", "S00001"}};
    shop.folder.mkpath("old");
    writeTableFile(shop.folder.filePath("old/OUTP.DBF"), schema::table("outp")->fields, {sale, sale});
    inDialog([&](QWidget &window) {
        window.findChild<QLineEdit *>("Getkey1")->setText(shop.folder.filePath("old"));
        inDialog([](QWidget &question) {
            picture(question, "takeover");
            // Enter must not replace anything; the window stays open, and the same button is
            // clicked again below.
            press(question, Qt::Key_Return);
        });
        window.findChild<QPushButton *>("Scmdbtn3")->click();
        EXPECT_EQ(goods(), 1) << "Enter declines";

        inDialog([](QWidget &question) {
            // Three levels deep: the window asks, the answer starts the takeover, and that shows
            // the list of repairs. Its one row stands for the doubled sale.
            inDialog([](QWidget &repairs) {
                picture(repairs, "repairs");
                EXPECT_EQ(repairs.findChild<QTableView *>()->model()->rowCount(), 1);
                press(repairs, Qt::Key_Return);
            });
            question.findChild<QPushButton *>("replace")->click();
        });
        window.findChild<QPushButton *>("Scmdbtn3")->click();
    });
    desk.open("autondx");
    // The old folder has no goods table, so the shop's own article is gone after the takeover.
    EXPECT_EQ(goods(), 0);
}
