/*
 * Tests the sign-in window by keyboard and by touch, with the windows behind it replaced by
 * recorders. Each recorder notes its name and the user signed in at that moment, then returns an
 * answer that the test can steer through instead and refused. So the list opened shows both the
 * order of the windows and whether the session was already in force. The last test uses a table of
 * its own, because there the real menu is wanted.
 */
#include "core/accounts.h"
#include "home/sign_in.h"
#include "home/window_list.h"
#include "support/test_desk.h"
#include <QAbstractButton>
#include <QLineEdit>
#include <QSignalSpy>

namespace {
struct SignInTest : testing::Test, TestDesk {
    QStringList opened;   ///< windows, and who was signed in
    Value instead;        ///< what the back-office menu answers
    bool refused = false; ///< the maintenance window

    SignInTest() {
        const auto note = [this](const char *name, auto answer) {
            // The name and the answer are copied into the handler, as it is called long after the
            // constructor has returned.
            windows.add(name, [=, this](const Desk &, const Values &) -> std::optional<Value> {
                opened << QString("%1 %2").arg(name, shop.session.user);
                return answer();
            });
        };
        note("output4", [this] {
            // Changes the shift the way a sale could, so a test can see whether the sign-in window
            // shows it afterwards.
            shop.session.shift += "之後";
            return std::nullopt;
        });
        note("autondx", [this] { return refused ? std::nullopt : std::optional<Value>(1); });
        note("funps", [this] { return instead.isBlank() ? std::nullopt : std::optional(instead); });
        note("seekpossch", [] { return std::optional<Value>("早班"); });
        // Both passwords are stored in the form that storedPassword makes. By the tests below,
        // BOSS gets into the back office and amy does not.
        shop.add("usermark", {{"logno", "amy"}, {"logid", storedPassword("a")}, {"ok2", 1}});
        shop.add("usermark", {{"logno", "BOSS"}, {"logid", storedPassword("b")}, {"smark", 1}});
    }
    static QString field(QWidget &window, const char *name) {
        return window.findChild<QLineEdit *>(name)->text();
    }
};
}

TEST_F(SignInTest, ACashierSellsButStaysOutOfTheBackOffice) {
    SignInWindow home(desk);
    show(home);
    picture(home, "signin");
    // F2 asks for the shift before anyone has signed in, which is why its entry in opened ends
    // with a blank and no user.
    press(home, Qt::Key_F2);
    type(home, "amy\rx\r");
    EXPECT_EQ(shop.messages.last(), "W密碼不符;請重新輸入");
    // After a wrong password the account stays and only the password is emptied, so the next
    // typing goes into the password.
    EXPECT_EQ(field(home, "getkey4"), "amy");
    EXPECT_EQ(field(home, "getkey1"), "");

    type(home, "a");
    press(home, Qt::Key_F5);
    EXPECT_EQ(shop.messages.last(), "S非管理者權限,故不可進入後台操作");
    EXPECT_EQ(shop.session.user, "") << "nothing is in force before the whole check has passed";

    // The refusal has kept account and password, so Enter alone is enough to go on to selling.
    press(home, Qt::Key_Return);
    EXPECT_EQ(opened, QStringList({"seekpossch ", "output4 amy"}));
    EXPECT_EQ(shop.session.shift, "早班之後");
    EXPECT_EQ(field(home, "getkey3"), "早班之後") << "the shift that the till was left in";
    EXPECT_FALSE(shop.session.may(Session::Query));
    // Back from selling, both fields are empty again and the session has no rights left.
    EXPECT_EQ(field(home, "getkey4") + field(home, "getkey1"), "");
}

TEST_F(SignInTest, ATouchedOrEnteredFieldIsTypedAnew) {
    const TestCare care;
    shop.add("usermark", {{"logno", "7"}, {"logid", storedPassword("A1")}});
    SignInWindow home(desk);
    show(home);
    const auto touch = [&](const QStringList &controls) {
        for (const QString &name : controls)
            QTest::mouseClick(home.findChild<QWidget *>(name), Qt::LeftButton);
    };
    type(home, "amx\ra\r");
    EXPECT_EQ(shop.messages.last(), "W無此帳號,請重新輸入");
    // The account is typed over the unknown "amx"; appended to it, "amy" would not be found.
    type(home, "amy\ra\r");
    EXPECT_EQ(opened, QStringList("output4 amy"));

    // Gives the account 8, which does not exist. The next round can start with 7 at once, as the
    // account field is ready to be overwritten.
    touch({"getkey4", "kbtn8", "getkey1", "kbtna", "kbtn1", "loginbtn"});
    EXPECT_EQ(shop.messages.last(), "W無此帳號,請重新輸入");
    touch({"kbtn7", "getkey1", "kbtna", "kbtn1", "Shape24"});
    EXPECT_EQ(shop.messages.last(), "S非管理者權限,故不可進入後台操作");
    // The password is entered anew; added to the old one it would be "A1A1" and would not fit.
    touch({"kbtna", "kbtn1", "loginbtn"});
    EXPECT_EQ(opened.last(), "output4 7");
}

TEST_F(SignInTest, MaintenanceTakesThePlaceOfTheProgram) {
    SignInWindow home(desk);
    const QSignalSpy finished(&home, &SignInWindow::finished);
    show(home);
    // In turn the menu answers nothing, maintenance is asked for but refuses, and maintenance is
    // done. Just the last one may end the sign-in window.
    for (const char *answer : {"", "refused", "autondx"}) {
        EXPECT_EQ(finished.size(), 0);
        refused = QString(answer) == "refused";
        instead = refused ? "autondx" : answer;
        type(home, "BOSS\rb");
        press(home, Qt::Key_F5);
    }
    EXPECT_EQ(opened,
              QStringList({"funps BOSS", "funps BOSS", "autondx BOSS", "funps BOSS", "autondx BOSS"}));
    EXPECT_EQ(finished.size(), 1);
}

TEST_F(SignInTest, TheKeypadWritesAccountsAndPasswords) {
    SignInWindow home(desk);
    show(home);
    // A+ raises the last character by one code, so 9 becomes a colon. A- lowers it, AB to AA, but
    // leaves a lone character as it is: A, A+, A- ends at B. Eleven digits are cut to ten.
    const std::pair<QString, QString> cases[] = {
        {"1 2 退位 3", "13"}, {"A A+ A+ A-", "C"},
        {"A A A+ A-", "AA"},  {"9 A+", ":"},
        {"A 9 A+", "A:"},     {"1 清除 4", "4"},
        {"A A+ A-", "B"},     {"1 2 3 4 5 6 7 8 9 0 1", "1234567890"},
    };
    for (const auto &[keys, expected] : cases) {
        home.findChild<QLineEdit *>("getkey4")->clear();
        // Buttons are found by their caption, so a caption that no button has would press nothing
        // and show up in the result.
        for (const QString &key : keys.split(' '))
            for (auto *button : home.findChildren<QAbstractButton *>())
                if (button->text() == key) QTest::mouseClick(button, Qt::LeftButton);
        EXPECT_EQ(field(home, "getkey4"), expected) << keys.toStdString();
    }
}

TEST_F(SignInTest, TheMenuOpensItsEntriesByKeys) {
    TestShop other;
    WindowTable table;
    addHomeWindows(table);
    // Hides the list of the fixture: here it only matters whether the entry was reached.
    bool opened = false;
    table.add("plabelc", [&](const Desk &, const Values &) { return opened = true, std::nullopt; });
    const Desk office{other, table};
    inDialog([&](QWidget &menu) {
        picture(menu, "menu");
        press(menu, Qt::Key_Down);
        press(menu, Qt::Key_Right);
        press(menu, Qt::Key_Return);
        EXPECT_TRUE(opened);
        press(menu, Qt::Key_F9);
    });
    // Left by F9, the menu returns no value, which the sign-in window takes as nothing further to
    // open.
    EXPECT_FALSE(office.open("funps"));
}
