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
        inDialog([&](QWidget &window) {
            auto *line = window.findChild<QLineEdit *>();
            for (const QString &answer : answers) {
                shown << line->displayText();
                if (!answer.isEmpty()) line->setText(answer);
                press(window, Qt::Key_Return);
            }
            picture(window, "nvtool");
            if (window.isVisible()) press(window, Qt::Key_Escape);
        });
        desk.open("nvtool");
    }
    Settings stored() { return Settings(shop.folder.path()); }
};
}

TEST_F(ConsoleTest, ChangesAndStoresSingleSettings) {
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
    run({QString(QLatin1Char(password.string)), QString::number(password.position), "", "B", "cpyaeskey", "",
         "0"});
    EXPECT_FALSE(shown.contains("g"));
    EXPECT_FALSE(shown.contains("ABCDEF"));
    EXPECT_EQ(stored().text(Settings::secrets()[0]), "geheim");
}

TEST_F(ConsoleTest, RunsCommandsUntilAnEmptyOne) {
    run({"C", "INSERT INTO stock (stno) VALUES ('A')", "SELECT nothing FROM stock",
         "SELECT stno FROM stock"});
    EXPECT_TRUE(shop.store.find("stock", "stno", "A"));
}
