/*
 * Works the windows for accounts, shifts and staff records by keyboard and mouse, then checks the
 * store, the messages and whether a sign-in succeeds. The fixture supplies two staff members, and
 * each test adds the accounts or shifts it needs. Steps for a window or picker are queued before
 * the key or call that opens it. Passwords are checked by signing in with them, so a test depends
 * on the stored form only where it must not be readable or must not change.
 */
#include "core/accounts.h"
#include "framework/kinds/record_window.h"
#include "staff/window_list.h"
#include "support/test_desk.h"
#include <QLineEdit>
#include <QTableView>

namespace {
// Staff members E01 and E02 appear in this order in the pickers, so row 0 means E01 and row 1
// means E02 in the tests below.
struct StaffTest : testing::Test, TestDesk {
    TestCare care;
    StaffTest() {
        addStaffWindows(windows);
        shop.settings.set(Setting::ui_no_continue_after_save, true);
        shop.add("sales", {{"salesno", "E01"}, {"salesname", "林美惠"}, {"tel1", "02-2345"}});
        shop.add("sales", {{"salesno", "E02"}, {"salesname", "王大明"}});
    }
    /// Opens a window and leaves it again.
    void in(const char *name, const std::function<void(RecordWindow &)> &steps) {
        // Alt+C leaves the window after the steps. They must therefore finish or abandon any
        // record they began. The cast is unchecked, so only record windows can be opened this way.
        inDialog([&](QWidget &dialog) {
            steps(static_cast<RecordWindow &>(dialog));
            press(dialog, Qt::Key_C, Qt::AltModifier);
        });
        desk.open(name);
    }
    /// In the picker that the next step opens.
    static void choose(int row) {
        // The row is captured by value because the click happens after choose has returned. It
        // goes to the viewport, the part of a table view that receives mouse events.
        inDialog([row](QWidget &picker) {
            auto *grid = picker.findChild<QTableView *>();
            QTest::mouseClick(grid->viewport(), Qt::LeftButton, {},
                              grid->visualRect(grid->model()->index(row, 0)).center());
        });
    }
    SignIn signIn(const char *account, const char *password) {
        return checkSignIn(shop.store, shop.settings, account, QString(password));
    }
};
}

TEST_F(StaffTest, AnAccountIsMadeForAStaffMemberWithoutOne) {
    // E01 already has an account, so picking it must be refused, while E02 is still free.
    shop.add("usermark", {{"logno", "E01"}, {"logid", storedPassword("first")}, {"smark", 1}});
    in("usermark", [&](RecordWindow &window) {
        EXPECT_EQ(window.form().typed("logid"), "") << "a stored password never comes to the screen";
        picture(window, "usermark");
        choose(0);
        press(window, Qt::Key_A, Qt::AltModifier);
        EXPECT_EQ(shop.messages.last(), "S 此帳號已建立過,請選則其它員工編號,或採修改方式操作");
        EXPECT_EQ(window.form().typed("salesname"), "");
        // The refused pick left no account behind, so saving now fails for want of one.
        press(window, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S員工帳號未輸入");
        choose(1);
        QTest::mouseClick(window.findChild<QWidget *>("logno_pick"), Qt::LeftButton);
        type(window, "night");
        EXPECT_EQ(window.form().typed("salesname"), "王大明");
        picture(window, "usermark-adding");
        press(window, Qt::Key_F3);
    });
    EXPECT_EQ(signIn("E02", "night").result, SignIn::Passed);
    EXPECT_FALSE(shop.store.find("usermark", "logno", "E02")["logid"].text().contains("night"));
}

TEST_F(StaffTest, APasswordChangesOnlyWhenOneIsTyped) {
    shop.add("usermark", {{"logno", "E01"}, {"logid", "in clear"}, {"smark", 1}});
    // Opens the account for editing, types the keys, saves and returns the stored password. With
    // raced set, the row changes in the store after the window has read it, so the first save is
    // refused and a second is needed.
    const auto edit = [&](const QString &keys, bool raced = false) {
        in("usermark", [&](RecordWindow &window) {
            press(window, Qt::Key_E, Qt::AltModifier);
            if (raced) shop.store.write([&] { shop.store.execute("UPDATE usermark SET costmk=1"); });
            type(window, keys);
            press(window, Qt::Key_F3);
            if (raced) press(window, Qt::Key_F3); // the first save was refused
        });
        return shop.store.find("usermark", "logno", "E01")["logid"].text();
    };
    // Saving without typing replaces the clear text by its hashed form, and the old password still
    // signs in. The next saves must leave that form exactly as it is.
    const QString hashed = edit("");
    EXPECT_FALSE(hashed.contains("clear"));
    EXPECT_EQ(signIn("E01", "in clear").result, SignIn::Passed);
    EXPECT_EQ(edit(""), hashed);
    EXPECT_EQ(edit("x\b"), hashed) << "typed and taken back";
    edit("new", true);
    EXPECT_EQ(signIn("E01", "new").result, SignIn::Passed);
}

TEST_F(StaffTest, FunctionsAreBarredWithTheAccountOrNotAtAll) {
    shop.settings.set(Setting::rights_enabled, true);
    shop.add("usermark", {{"logno", "E01"}, {"logid", storedPassword("")}, {"smark", 1}});
    // Bars one function in the popup and ends the edit with the given key. Closing the popup
    // stores nothing by itself: F4 drops the bar with the rest of the edit and gives 0, F3 saves
    // it and gives 1.
    const auto bar = [&](Qt::Key end) {
        in("usermark", [&](RecordWindow &window) {
            press(window, Qt::Key_E, Qt::AltModifier);
            inDialog([](QWidget &popup) {
                QTest::mouseClick(popup.findChild<QWidget *>("funchk23"), Qt::LeftButton, {}, {10, 10});
                picture(popup, "funlistchk");
                press(popup, Qt::Key_Escape); // there is nothing to cancel
            });
            press(window, Qt::Key_X, Qt::AltModifier);
            picture(window, "usermark-rights");
            press(window, end);
        });
        return getfunchk(signIn("E01", "").session, "作廢");
    };
    EXPECT_EQ(bar(Qt::Key_F4), "0");
    EXPECT_EQ(bar(Qt::Key_F3), "1");
}

TEST_F(StaffTest, TheBackOfficeIsNotLockedForGood) {
    shop.add("usermark", {{"logno", "E01"}, {"logid", storedPassword("")}, {"smark", 1}});
    // This account lacks the smark that E01 has, so deleting E01 would leave none that has it.
    // That is what brings the question answered with No.
    shop.add("usermark", {{"logno", "E02"}, {"logid", storedPassword("")}});
    in("usermark", [&](RecordWindow &window) {
        shop.messages.answers = {Answer::No};
        press(window, Qt::Key_D, Qt::AltModifier);
        EXPECT_TRUE(shop.messages.last().contains("無法再進入後檯"));
    });
    EXPECT_TRUE(shop.store.find("usermark", "logno", "E01"));
}

TEST_F(StaffTest, AccountsNeedStaff) {
    shop.store.write([&] { shop.store.execute("DELETE FROM sales"); });
    EXPECT_FALSE(desk.open("usermark"));
    EXPECT_EQ(shop.messages.last(), "S 無建立任何員工資料故無法建立密碼");
}

TEST_F(StaffTest, ShiftsNumberThemselvesAndNoNumberComesTwice) {
    // Gives every shift a name of its own, so that a save is not refused because of the name.
    int names = 0;
    const auto add = [&](const char *taken = nullptr) {
        QString code;
        in("possch", [&](RecordWindow &window) {
            press(window, Qt::Key_A, Qt::AltModifier);
            type(window, QString("Noon%1").arg(++names));
            // Added after the window has begun its new record, so the number due next is already
            // gone when the save comes. With 000002 taken, the shift is stored as 000003.
            if (taken) shop.add("possch", {{"schno", taken}}); // another station is faster
            picture(window, "possch");
            press(window, Qt::Key_F3);
            code = window.record()["schno"].text();
        });
        return code;
    };
    EXPECT_EQ(add(), "000001");
    EXPECT_EQ(add("000002"), "000003");
    EXPECT_EQ(add("NIGHT"), "000004") << "a code that is no number sorts last";
}

TEST_F(StaffTest, ShiftsThatSalesCouldNotTellApartAreRefused) {
    shop.add("possch", {{"schno", "000001"}, {"schname", "Saturday am"}});
    // The first name begins like the stored Saturday am, the two sharing Saturday a, and is
    // refused. The second has a beginning of its own and is stored.
    const std::pair<const char *, bool> names[] = {{"Saturday afternoon", false}, {"Afternoon", true}};
    for (const auto &[name, isStored] : names)
        in("possch", [&](RecordWindow &window) {
            press(window, Qt::Key_A, Qt::AltModifier);
            type(window, name);
            press(window, Qt::Key_F3);
            EXPECT_EQ(bool(shop.store.find("possch", "schname", name)), isStored);
            EXPECT_EQ(shop.messages.last().contains("「Saturday am」"), !isStored);
            // A refused record stays open in the window and has to be abandoned before the window
            // can be left.
            if (!isStored) window.press("abortbtn");
            shop.messages.asked.clear();
        });
}

TEST_F(StaffTest, AShiftIsFoundByTheBeginningOfItsName) {
    int code = 0;
    for (const char *name : {"早班", "早午班", "夜班"})
        shop.add("possch", {{"schno", QString::number(++code)}, {"schname", name}});
    // A row of -1 means that no picker is expected. 夜 fits one shift, which is taken at once; 早
    // fits two, so the picker opens and row 1 gives code 2. A dash stands for no result.
    const auto find = [&](const QString &name, int row = -1) {
        inDialog([&](QWidget &dialog) {
            dialog.findChild<QLineEdit *>("schname")->setText(name);
            if (row >= 0) choose(row);
            press(dialog, Qt::Key_Return);
        });
        const auto found = desk.open("posschsfmt");
        return found ? found->text() : QString("-");
    };
    EXPECT_EQ(find("夜"), "3");
    EXPECT_EQ(find("早", 1), "2");
    EXPECT_EQ(find("晚"), "-");
    EXPECT_EQ(find(""), "-");
}

TEST_F(StaffTest, ACodeFromThePickerIsTestedLikeATypedOne) {
    in("sales", [&](RecordWindow &window) {
        picture(window, "sales");
        press(window, Qt::Key_A, Qt::AltModifier);
        inDialog([](QWidget &picker) {
            picture(picker, "seeksales");
            press(picker, Qt::Key_Return);
        });
        press(window, Qt::Key_F2);
        // Leaving the box triggers the test for an existing code. The picked code is already on
        // file, so the focus returns to the box.
        press(window, Qt::Key_Tab);
        EXPECT_EQ(shop.messages.last(), "W此編號已存在檔內");
        EXPECT_TRUE(window.form().editor("salesno")->hasFocus());
        picture(window, "sales-adding");
        press(window, Qt::Key_F4);
    });
}
