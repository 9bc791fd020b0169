/*
 * Drives the dialog "nvtool" through its single input line, as a user would. A test gives run a
 * list of answers and then looks at what was stored, at the messages, or at the texts that stood
 * in the line. stored makes new Settings from the shop's folder, so it is the saved state that
 * counts, not the one in memory.
 */
#include "home/console.h"
#include "support/test_desk.h"
#include <QLabel>
#include <QLineEdit>

namespace {
struct ConsoleTest : testing::Test, TestDesk {
    QStringList shown; ///< what stood in the line at each answer

    ConsoleTest() { addConsole(windows); }

    /// Answers one question after the other; an empty text takes what stands in the line.
    void run(const QStringList &answers) {
        // The handler is set up before the dialog is opened further down, as the answers have to
        // be given while it is open.
        inDialog([&](QWidget &window) {
            auto *line = window.findChild<QLineEdit *>();
            for (const QString &answer : answers) {
                // displayText is what the eye sees: where the line masks its input it gives the
                // mask, while text() would give the secret itself.
                shown << line->displayText();
                if (!answer.isEmpty()) line->setText(answer);
                press(window, Qt::Key_Return);
            }
            picture(window, "nvtool");
            // The answers may have closed the console already.
            if (window.isVisible()) press(window, Qt::Key_Escape);
        });
        desk.open("nvtool");
    }
    Settings stored() { return Settings(shop.folder.path()); }
};
}

TEST_F(ConsoleTest, ChangesAndStoresSingleSettings) {
    // The first nine answers are three changes of three answers each: "1", "78", "1" is read back
    // by getmark(78, 1), and "_xTitle" is read back as "title". "G" needs only the path after it.
    run({"1", "78", "1", "a", "400", "x", "B", "_xTitle", "好鄰居", "B", "num_sales_prefix", "Q", "G",
         "/tmp/x", "0"});
    EXPECT_EQ(stored().getmark(78, 1), "1");
    EXPECT_EQ(stored().getNmark('0', 400, 1), "x");
    EXPECT_EQ(stored().named("title"), "好鄰居");
    EXPECT_EQ(stored().text(Setting::num_sales_prefix), "Q");
    EXPECT_EQ(stored().named("temppath"), "/tmp/x");
    EXPECT_EQ(shop.messages.last(), "S暫存檔路徑設定完成");
}

TEST_F(ConsoleTest, NeverShowsASecret) {
    const SettingPlace &password = Settings::place(Settings::secrets()[0]);
    shop.settings.set(Settings::secrets()[0], "geheim");
    shop.settings.setNamed("cpyaeskey", "ABCDEF");
    // The empty answers keep what stands in the line, so passing over a masked value must not
    // overwrite it.
    run({QString(QLatin1Char(password.string)), QString::number(password.position), "", "B", "cpyaeskey", "",
         "0"});
    // contains compares whole entries, hence the single "g", the first character of the password.
    EXPECT_FALSE(shown.contains("g"));
    EXPECT_FALSE(shown.contains("ABCDEF"));
    EXPECT_EQ(stored().text(Settings::secrets()[0]), "geheim");
}

TEST_F(ConsoleTest, KeepsACopyOfTheSettingsOnTheServerWithoutPasswords) {
    TestServer &office = shop.devices.headOffice;
    office.execute("CREATE TABLE sysinit (prgname, sysmark, sysmark5, sysmark7)");
    shop.settings.set(Setting::xfer_down_user, "clerk");
    shop.settings.set(Setting::xfer_down_password, "geheim");
    shop.settings.set(Setting::xfer_company_code, "ours");
    run({"J", "hq", "", "sa", "p;w", "C", "savesqlmark pos sysmark5", "savesqlmark pos sysmark",
         "savesqlmark pos prgname", "sqlrun DELETE FROM nothing"});
    EXPECT_EQ(office.login.password, "p;w");
    EXPECT_EQ(shop.messages.asked.mid(1), QStringList({"S通道測試成功", "W通道無法建立,請重新進入"}));
    const Rows copies = office.read("SELECT * FROM sysinit WHERE prgname='pos'");
    // Three saves under the name pos share one row.
    ASSERT_EQ(copies.size(), 1u);
    EXPECT_FALSE(copies[0]["sysmark5"].text().contains("geheim"));

    // The local user is changed so that a fetched copy shows. The password isn't in the copy and
    // must survive the fetch.
    shop.settings.set(Setting::xfer_down_user, "other");
    run({"C", "getsqlmark pos"});
    EXPECT_EQ(stored().text(Setting::xfer_down_user), "clerk");
    EXPECT_EQ(stored().text(Setting::xfer_down_password), "geheim");
    EXPECT_EQ(stored().text(Setting::xfer_company_code), "ours") << "its string was never copied";
}

TEST_F(ConsoleTest, RunsCommandsUntilAnEmptyOne) {
    run({"C", "INSERT INTO stock (stno) VALUES ('A')", "SELECT nothing FROM stock",
         "SELECT stno FROM stock"});
    EXPECT_TRUE(shop.store.find("stock", "stno", "A"));
}
