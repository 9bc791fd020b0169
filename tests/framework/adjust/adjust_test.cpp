/*
 * Walks through the adjusting of windows, reports and exports as a user does it, from the key
 * pressed in an open window to the script or layout written into the shop's folder. The handlers
 * given to inDialog nest like the dialogs themselves, window, then choice, then editor, and each
 * is handed over ahead of the key or click that brings up its dialog. A handler also has to leave
 * its dialog, so that the outer one can go on. What was stored is read back from disk, and what
 * the user was told from shop.messages.
 */
#include "customers/window_list.h"
#include "framework/adjust/adjust.h"
#include "framework/printing/preview_pages.h"
#include "framework/widgets/window_care.h"
#include "inventory/window_list.h"
#include "reports/window_list.h"
#include "support/test_desk.h"
#include "support/test_outside.h"
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>

namespace {
// googletest builds this anew for each test, so the windows are registered and the records added
// ahead of every test body. One stock and two customers give the windows and previews something to
// show.
struct AdjustTest : testing::Test, TestDesk {
    // Filters the events of the whole application. Qt forgets a filter that is destroyed, so
    // nothing has to be removed when the test ends.
    WindowCare care;

    AdjustTest() {
        qApp->installEventFilter(&care);
        for (const char *folder : {"prg", "rpt"}) QDir(shop.folder).mkpath(folder);
        addAdjustmentWindows(windows);
        addInventoryWindows(windows);
        addCustomerWindows(windows);
        addSalesReports(windows);
        shop.add("stock", {{"stno", "A1"}, {"stname", "門市"}});
        for (const char *code : {"C1", "C2"}) shop.add("ctm", {{"ctmno", code}, {"ctmname", "王小明"}});
    }
    // A file that can't be opened reads as "-", which keeps a missing file apart from an empty
    // one.
    QByteArray file(const QString &name) {
        QFile file(shop.folder.filePath(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray("-");
    }
    void write(const QString &name, const QByteArray &text) { writeFile(shop.folder.filePath(name), text); }
    // The caption has to match as a whole. The result is null where no button has it, and the
    // tests click it unchecked, so the caption must be on the window at that moment.
    static QPushButton *button(QWidget &window, const QString &caption) {
        for (auto *button : window.findChildren<QPushButton *>())
            if (button->text() == caption) return button;
        return nullptr;
    }
    // Waiting with qWait keeps the event loop running, so told() can be read right afterwards and
    // speaks of this text, not of the one before.
    static void put(QWidget &editor, const QString &text) {
        editor.findChild<QPlainTextEdit *>("text")->setPlainText(text);
        QTest::qWait(500); // the pause after which the text is tried out
    }
    static QString told(QWidget &editor) { return editor.findChild<QLabel *>("told")->text(); }
};
}

// All the tries happen in one editor: a refused save leaves it open, and only the last, right text
// closes it.
TEST_F(AdjustTest, AScriptIsStoredOnlyWhenItCompiles) {
    write("prg/scr_stock.js", "// first");
    inDialog([this](QWidget &stock) {
        inDialog([this](QWidget &choice) {
            inDialog([this](QWidget &editor) {
                put(editor, "ooKey.stno.caption = '倉庫';");
                picture(editor, "adjust-script");
                EXPECT_EQ(told(editor), "內容正確");
                put(editor, "ooKey.stno.caption = '倉庫';\nooKey.nobody.caption = '';");
                EXPECT_TRUE(told(editor).contains("第 2 行")) << told(editor).toStdString();

                // This can't be parsed at all. The save has to be refused with a message, and the
                // file must still hold what was written before the window opened.
                put(editor, "let a = ;");
                button(editor, "存檔")->click();
                EXPECT_TRUE(shop.messages.last().startsWith("W程式prg/scr_stock.js編寫錯誤,請修正"));
                EXPECT_EQ(file("prg/scr_stock.js"), "// first");
                put(editor, "ooKey.stno.caption = '倉庫';");
                button(editor, "存檔")->click();
            });
            picture(choice, "adjust-master");
            button(choice, "確定")->click();
            button(choice, "關閉")->click();
        });
        // When the caption is read the new script is already stored, yet the open window keeps the
        // caption it was built with.
        press(stock, Qt::Key_O, Qt::AltModifier);
        EXPECT_EQ(stock.findChild<QLabel *>("stno_caption")->text(), "庫別代號") << "until it opens again";
        press(stock, Qt::Key_C, Qt::AltModifier);
    });
    desk.open("stock");
    EXPECT_EQ(QString::fromUtf8(file("prg/scr_stock.js")), "ooKey.stno.caption = '倉庫';");
}

// No rpctm.json exists at first, so the editor opens with a layout made for the report. That text
// is kept and serves as the base of the later tries.
TEST_F(AdjustTest, AReportWithoutALayoutGetsOneToStartFrom) {
    inDialog([&](QWidget &report) {
        inDialog([&](QWidget &choice) {
            inDialog([&](QWidget &editor) {
                QTest::qWait(100);
                picture(editor, "adjust-layout");
                QString text = editor.findChild<QPlainTextEdit *>("text")->toPlainText();
                put(editor, "{\n\"pape\": 1}");
                EXPECT_TRUE(told(editor).contains("pape"));
                put(editor, text);
                EXPECT_EQ(told(editor), "內容正確");
                EXPECT_TRUE(editor.findChild<PageView *>()->findNext("王小明"));
                // Works on a copy, because QString::replace changes the string it is called on and
                // the untouched text is needed again for the save below.
                put(editor, QString(text).replace("ctmname", "logid"));
                EXPECT_EQ(told(editor), "報表沒有這個欄位:logid");
                // The layout still names a field that the report lacks, so saving it asks first.
                // With No the editor stays open and the text can be put right.
                shop.messages.answers = {Answer::No};
                button(editor, "存檔")->click();
                EXPECT_TRUE(editor.isVisible());
                put(editor, text.replace("客戶代號", "會員代號"));
                button(editor, "存檔")->click();
            });
            picture(choice, "adjust-report");
            button(choice, "確定")->click(); // the layout is the first choice
            // The second round chooses the export instead of the layout. Its script was never
            // written, so the last message has to name prg/ex_pctm.js as missing.
            choice.findChild<QRadioButton *>("export")->click();
            button(choice, "確定")->click();
            button(choice, "關閉")->click();
        });
        press(report, Qt::Key_G, Qt::AltModifier);
        press(report, Qt::Key_H, Qt::AltModifier);
    });
    desk.open("pctm");
    EXPECT_TRUE(QString::fromUtf8(file("rpt/rpctm.json")).contains("會員代號"));
    EXPECT_EQ(shop.messages.last(), "S匯出檔(prg/ex_pctm.js),不存在");
}

TEST_F(AdjustTest, EachWindowOffersItsOwnLayouts) {
    shop.settings.set(Setting::prt_receipt2_small, true);
    shop.settings.set(Setting::goods_unit_conv, true);
    // One row gives the window, the object name of the choice to click, and the layout that must
    // then open: pdaysis with "2" leads to rpt/rpdaysig.json. An empty name keeps the choice that
    // is set already. The keys default to Alt+G and Alt+H, and just the input window brings its
    // own.
    const struct {
        const char *window, *choose, *layout;
        Qt::Key adjusts = Qt::Key_G, leaves = Qt::Key_H;
    } cases[] = {{"plabelc", "", "lplabelt"},
                 {"pdaysis", "2", "rpdaysig"},
                 {"pchkstock", "1", "rpchkst"},
                 {"pdateclass2", "", "rpdateclass2s"},
                 {"pdaygoods", "small", "rpdaygoods2"},
                 {"pprofit", "cost", "rpprofit2"},
                 {"input", "report", "rpinpfmt2", Qt::Key_O, Qt::Key_C}};
    for (const auto &[window, choose, layout, adjusts, leaves] : cases) {
        inDialog([&](QWidget &opened) {
            inDialog([&](QWidget &choice) {
                inDialog([&](QWidget &editor) {
                    EXPECT_EQ(editor.windowTitle().toStdString(), std::string("rpt/") + layout + ".json");
                    // Cancelling stores nothing, so no case leaves a layout behind for the next.
                    button(editor, "取消")->click();
                });
                if (*choose) choice.findChild<QAbstractButton *>(choose)->click();
                picture(choice, QString("adjust-") + window);
                button(choice, "確定")->click();
                button(choice, "關閉")->click();
            });
            press(opened, adjusts, Qt::AltModifier);
            press(opened, leaves, Qt::AltModifier);
        });
        desk.open(window);
    }
}

TEST_F(AdjustTest, NobodyAdjustsWithoutTheRight) {
    shop.settings.set(Setting::rights_check, true);
    // Only the seventh place is 0. All other rights are given, so a refusal can come from this one
    // alone.
    shop.session.rights = "1111110111";
    write("prg/Scr_output4.js", "");
    desk.open("Scr_stock");
    desk.open("Scr_output4");
    editLayout(desk, "rpctm");
    editScript(desk, "rptset1", "匯出檔");
    // Two windows and two direct calls make four refusals. The count shows that editLayout and
    // editScript ask for the right themselves and don't rely on a window having done so.
    EXPECT_EQ(shop.messages.asked.count("W本功能未授權,請洽資訊管理人員"), 4);
}

// Here the layout is edited with no report window open. The column names are still checked, so
// lgono is refused, but the preview shows the name logid in place of the value stored under it.
TEST_F(AdjustTest, ALayoutWithoutItsReportShowsNoRecords) {
    shop.add("usermark", {{"logno", "boss"}, {"logid", "the-hash"}});
    inDialog([](QWidget &editor) {
        put(editor,
            ReportLayout::listSource({{"a", "logno", 40}, {"b", "logid", 40}, {"c", "lgono", 40}}, {}));
        EXPECT_EQ(told(editor), "報表沒有這個欄位:lgono");
        EXPECT_TRUE(editor.findChild<PageView *>()->findNext("logid"));
        EXPECT_FALSE(editor.findChild<PageView *>()->findNext("the-hash"));
        // Closes the editor without its buttons, so the refused layout is neither saved nor asked
        // about.
        static_cast<QDialog &>(editor).done(0);
    });
    editLayout(desk, "rprecps");
}

TEST_F(AdjustTest, ALayoutStartsFromTheVariantThatItPrints) {
    // The rows come in pairs with has and lacks exchanged, so a starting layout that held both
    // variants would fail in either row. The raw strings include the quotation marks, so only a
    // whole JSON string matches.
    const struct {
        const char *report, *variant, *has, *lacks;
    } cases[] = {{"pchkstock", "預盤表", R"("blank")", R"("cost")"},
                 {"pchkstock", "實盤表", R"("cost")", R"("blank")"},
                 {"pdaysis", "依日小計", R"("by": "paydate")", R"("by": "supno")"},
                 {"pdaysis", "依廠商做小計", R"("by": "supno")", R"("by": "paydate")"}};
    for (const auto &[report, variant, has, lacks] : cases) {
        // Empty again for each case: if the editor never opened, the check for has would fail
        // instead of passing on the text of the case before.
        QString start;
        inDialog([&](QWidget &window) {
            inDialog([&](QWidget &choice) {
                inDialog([&](QWidget &editor) {
                    start = editor.findChild<QPlainTextEdit *>("text")->toPlainText();
                    button(editor, "取消")->click();
                });
                for (auto *each : choice.findChildren<QRadioButton *>())
                    if (each->text() == variant) each->click();
                button(choice, "確定")->click();
                button(choice, "關閉")->click();
            });
            press(window, Qt::Key_G, Qt::AltModifier);
            press(window, Qt::Key_H, Qt::AltModifier);
        });
        desk.open(report);
        EXPECT_TRUE(start.contains(has)) << variant << start.toStdString();
        EXPECT_FALSE(start.contains(lacks)) << variant << start.toStdString();
    }
}
