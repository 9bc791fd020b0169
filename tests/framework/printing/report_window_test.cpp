/*
 * Works report windows as a user would and judges them by what comes out: the text of the PDF, the
 * messages shown and the exported sheets. The fixture gives a shop three customers and a printer
 * that writes into the shop's folder. A modal window blocks its caller, so the work on it is
 * queued on the event loop before the window is opened. The printed text is read from one fixed
 * file that is removed after reading, so a reading shows what was printed since the one before.
 */
#include "customers/window_list.h"
#include "devices/printers.h"
#include "framework/printing/report_export.h"
#include "framework/printing/report_panel.h"
#include "framework/printing/report_window.h"
#include "support/output_of.h"
#include "support/test_outside.h"
#include "support/test_shop.h"
#include "support/whole_sheet.h"
#include <QApplication>
#include <QLineEdit>
#include <QPrinter>
#include <QProgressDialog>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QToolButton>

namespace {
struct ReportWindowTest : testing::Test {
    TestShop shop;
    WindowTable windows;
    // Declared after the shop and the table of windows because it is built from them. Windows that
    // a test adds to the table later can still be opened through it.
    Desk desk{shop, windows};

    ReportWindowTest() {
        addCustomerWindows(windows);
        shop.devices.openPrinter = openPrinter;
        // The folder here and the path in printed() must agree, or the tests would find no paper.
        shop.devices.reportPrinter.name = "file:" + shop.folder.filePath("pdf");
        // 會員 is also the beginning of 會員二, so that a search by prefix would show up as one
        // customer too many.
        shop.add("ctm", {{"ctmno", "C01"}, {"ctmname", "王小明"}, {"ctmkname", "會員"}});
        shop.add("ctm", {{"ctmno", "C02"}, {"ctmname", "林大同"}, {"ctmkname", "會員二"}});
        shop.add("ctm", {{"ctmno", "C03"}, {"ctmname", "陳美麗"}, {"ctmkname", "會員"}});
    }
    /// Opens a window by its name and works in it.
    void in(const char *name, const std::function<void(QDialog &)> &work) {
        // The timer fires once desk.open() runs the window's event loop, when the window is the
        // active modal one. The work is copied into the timer's function.
        QTimer::singleShot(0, [work] {
            auto *window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(window);
            work(*window);
            // Ends the event loop inside desk.open(). An ASSERT that fails in the work leaves just
            // the work, so the window is closed even then.
            window->done(0);
        });
        desk.open(name);
    }
    static void press(QDialog &window, const char *button) {
        window.findChild<QToolButton *>(button)->click();
    }
    // Replaces the whole text of the field, so an empty text clears an earlier choice.
    static void type(QDialog &window, const char *field, const char *text) {
        window.findChild<QLineEdit *>(field)->setText(text);
    }
    QString printed() {
        // The file is named after the report's title, which is why windows and data made by the
        // tests bear this same title.
        const QString file = shop.folder.filePath("pdf/客戶基本資料列印.pdf");
        const QString text = textOfPdf(file);
        // Without this, a later press that prints nothing would be judged by the older paper.
        QFile::remove(file);
        return text;
    }
};
}

TEST_F(ReportWindowTest, PrintsWhatIsChosen) {
    in("pctm", [&](QDialog &window) {
        press(window, "prtbtn");
        const QString all = printed();
        // Nothing was typed, yet the head is expected to name the range found, C01 to C03.
        for (const char *name : {"王小明", "林大同", "陳美麗", "客戶代號 從 C01 至 C03", "總計 3 筆"})
            EXPECT_TRUE(all.contains(name)) << name << all.toStdString();

        type(window, "ctmkname", "會員");
        press(window, "prtbtn");
        EXPECT_FALSE(printed().contains("林大同")) << "a category counts whole";

        // The category is cleared so that the range alone decides. From C03 to C01 holds no
        // customer, which must give a paper with a count of 0.
        type(window, "ctmkname", "");
        type(window, "xbeginno", "C03");
        type(window, "xendno", "C01");
        press(window, "prtbtn");
        EXPECT_TRUE(printed().contains("總計 0 筆")) << "an empty selection is a report too";
    });
}

TEST_F(ReportWindowTest, AListedReportHoldsWhatIsListed) {
    // This window has a list to be loaded before printing. The opening value goes into the field
    // "kind", and the rows are chosen by that field's value.
    addReportWindow(windows, {.name = "chk",
                              .title = "客戶基本資料列印",
                              .fields = {field::text("客戶類別", "kind").width(20)},
                              .layout = {},
                              .columns = {{"客戶名稱", "ctmname", 40}},
                              .list = {{"客戶代號", "ctmno"}, {"客戶名稱", "ctmname", 20}},
                              .rows =
                                  [](const Desk &desk, const Row &chosen) {
                                      return desk.shop.store.read("SELECT * FROM ctm WHERE ctmkname=?",
                                                                  {chosen["kind"]});
                                  },
                              .opened = [](Form &form, const Desk &,
                                           const Values &given) { form.setValue("kind", given.at(0)); }});
    // in() opens a window by name alone, but this one needs a value to open with, so the queueing
    // and the closing are done by hand.
    QTimer::singleShot(0, [&] {
        auto *window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        const auto load = [&] { window->findChild<QPushButton *>("load")->click(); };
        // Nothing is listed yet, so printing must be refused with a message.
        press(*window, "prtbtn");
        EXPECT_EQ(shop.messages.last(), "S明細無資料");
        load();
        // Saves a picture for the eye when the environment names a folder; the checks don't depend
        // on it.
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            window->grab().save(folder + "/listed.png");
        const auto isNextStep = [&] {
            return window->findChild<QPushButton *>("load")->property("kind") == "main";
        };
        EXPECT_FALSE(isNextStep());
        // insert() adds to the 會員二 already in the field, so the choice now matches no customer.
        window->findChild<QLineEdit *>("kind")->insert("誰");
        EXPECT_TRUE(isNextStep()) << "the list is older than the choice";
        // This search finds nothing, and the earlier list must stay: the paper printed next still
        // holds 林大同.
        load();
        EXPECT_EQ(shop.messages.last(), "S查無資料");
        press(*window, "prtbtn");
        const QString paper = printed();
        EXPECT_TRUE(paper.contains("林大同") && !paper.contains("王小明")) << paper.toStdString();
        EXPECT_FALSE(paper.contains("誰")) << "its head tells what was listed";
        window->done(0);
    });
    desk.open("chk", {"會員二"});
}

TEST_F(ReportWindowTest, AStoppedReportPrintsNothing) {
    Rows found{{{"ctmname", "王小明"}}};
    // Stands for a search that the user stops halfway. The rows found are held by reference, so
    // emptying them between the presses changes what the second one returns.
    const auto stopped = [&](const Desk &desk, const Row &, const Going &going) {
        // Emitting the signal does what a click on the cancel button would. The progress dialog
        // must therefore exist before the rows are asked for.
        emit desk.parent->findChild<QProgressDialog *>()->canceled();
        EXPECT_FALSE(going(0.5));
        return orRefuse(found, "S查無資料");
    };
    addReportWindow(windows, {.name = "chk",
                              .title = "客戶基本資料列印",
                              .fields = {},
                              .layout = {},
                              .columns = {{"客戶名稱", "ctmname", 40}},
                              .rows = stopped});
    in("chk", [&](QDialog &window) {
        press(window, "prtbtn");
        // With no rows left orRefuse() would have 查無資料 to tell, but a stopped search can't know
        // that, so the message must not appear.
        found.clear();
        press(window, "prtbtn");
    });
    EXPECT_EQ(printed(), "");
    EXPECT_FALSE(shop.messages.asked.contains("S查無資料")) << "half of the rows may be none";
}

TEST_F(ReportWindowTest, AMisspeltColumnThrows) {
    // The row has "name" while the column asks for "nmae". This must end in an exception and not
    // in an empty column.
    EXPECT_THROW(
        makeReport(shop, {.layout = {}, .columns = {{"名稱", "nmae", 40}}, .rows = {{{"name", "a"}}}}),
        std::logic_error);
}

TEST_F(ReportWindowTest, CostsArePrintedOnlyForThoseWhoMaySeeThem) {
    // Two columns are to disappear, but only "margin" is named in costs; "cost" has to be withheld
    // without being named.
    const ReportData data{.layout = {},
                          .columns = {{"售價", "price", 30}, {"成本", "cost", 30}, {"毛利率", "margin", 30}},
                          .rows = {{{"price", 900}, {"cost", 765}, {"margin", "15%"}}},
                          .title = "客戶基本資料列印",
                          .costs = {"margin"}};
    shop.settings.set(Setting::rights_enabled, true);
    // The first round proves that the secrets do get printed for those who may see them, so their
    // absence in the second round means something.
    for (const bool sees : {true, false}) {
        shop.session.seesCost = sees;
        xReport2(desk, data, ReportOutput::Printer);
        const QString paper = printed();
        EXPECT_TRUE(paper.contains("900"));
        for (const char *secret : {"成本", "765", "15%"}) EXPECT_EQ(paper.contains(secret), sees) << secret;
    }
}

TEST_F(ReportWindowTest, RightsDecideWhichButtonsThereAre) {
    const auto shown = [&](const QString &rights) {
        const ReportPanel panel(desk, "pctm", rights);
        QStringList names;
        // The panel is never shown, so isVisible() would be false for its buttons; isHidden()
        // tells which were hidden on purpose.
        for (const QToolButton *button : panel.findChildren<QToolButton *>())
            if (!button->isHidden()) names << button->objectName();
        return names.join(' ');
    };
    const QString all = "prvbtn trsbtn prtbtn prtsetbtn prgsetbtn exportbtn exitbtn";
    // The session lacks the seventh digit and the window's rights lack the second. With the check
    // off both zeros are ignored; with it on, prtbtn and prgsetbtn go.
    shop.session.rights = "1111110111";
    EXPECT_EQ(shown("1011111111"), all) << "rights aren't checked";
    shop.settings.set(Setting::rights_check, true);
    EXPECT_EQ(shown("1011111111"), "prvbtn trsbtn prtsetbtn exportbtn exitbtn")
        << "who may not adjust, can't do it here";
    shop.session.rights = "1111111111";
    EXPECT_EQ(shown("1111111111"), all);
    shop.settings.set(Setting::rpt_hide_export_button, "!");
    // The last case mixes both means: the two settings hide buttons as well as the zeros do, and
    // prtbtn stays with its second digit set.
    shop.settings.set(Setting::ui_hide_adjust_buttons, true);
    EXPECT_EQ(shown("1100000111"), "prtbtn exitbtn");
}

TEST_F(ReportWindowTest, ExportMakesAScriptFromTheTemplateAndRunsIt) {
    // Answers are used in this order. The first press meets No and must write nothing; the Yes is
    // reached in the second press, which makes the file.
    shop.messages.answers = {Answer::No, Answer::No, Answer::No, Answer::Yes};
    in("pctm", [&](QDialog &window) {
        press(window, "exportbtn");
        EXPECT_EQ(shop.messages.last(), "Y自動產生匯出格式檔:ex_pctm.js");
        EXPECT_FALSE(shop.folder.exists("prg/ex_pctm.js"));
        press(window, "exportbtn");
        EXPECT_EQ(shop.messages.last(), "S自生匯出格式檔:prg\\ex_pctm.* 已完成,修改格式請至調整功能修改");
    });
    const ReportData data{.layout = "rpctm",
                          .rows = {{{"ctmno", "001"}, {"pointqty", Decimal::from(u"12.5")}}},
                          .title = "客戶"};
    const Sheet sheet = runExportScript(desk, shop.folder.filePath("prg/ex_pctm.js"), data).at(0);
    // The title is in the first row and the single data row in the fourth.
    ASSERT_EQ(sheet.rows.size(), 4u);
    EXPECT_EQ(sheet.rows[0][0].value.text(), "客戶");
    // As a number the code 001 would turn into 1, so it must arrive as text, while the quantity
    // beside it stays a number.
    EXPECT_EQ(sheet.rows[3][0].value.kind(), Value::Kind::Text);
    EXPECT_EQ(sheet.rows[3][0].value.text(), "001");
    EXPECT_EQ(sheet.rows[3][1].value.number(), Decimal::from(u"12.5"));
}

TEST_F(ReportWindowTest, ABrokenScriptOrPrinterSaysSo) {
    writeFile(shop.folder.filePath("prg/EX_PCTM.js"), "const a = 1;\nnobody.knows();\n");
    in("pctm", [&](QDialog &window) {
        press(window, "exportbtn");
        EXPECT_TRUE(shop.messages.last().startsWith("W")) << shop.messages.last().toStdString();
        EXPECT_TRUE(shop.messages.last().contains("第 2 行")) << shop.messages.last().toStdString();
        // Changed while the window is open, so the printer's name has to be read at the time of
        // printing.
        shop.devices.reportPrinter.name = "no such printer";
        press(window, "prtbtn");
        EXPECT_TRUE(shop.messages.last().contains("no such printer"));
    });
}

TEST_F(ReportWindowTest, ARawExportKeepsTextsAndSaysWhenNothingOpensIt) {
    shop.settings.setNamed("temppath", "out");
    const QByteArray path = qgetenv("PATH");
    // With no program to be found on the path, nothing can open the sheet, and the message must
    // tell where it lies.
    qputenv("PATH", "/nowhere");
    shop.messages.answers = {Answer::Yes};
    // The telephone number must keep its leading zero, =1+1 must stay a text, and logid must be
    // left out of heads and rows alike.
    const Rows rows{
        {{"tel", "0912345678"}, {"name", "=1+1"}, {"logid", "hash"}, {"sum", Decimal::from(u"2.5")}}};
    xReport2(desk, {.layout = {}, .rows = rows}, ReportOutput::Export, {}, "ex_list");
    // Put back before the ASSERT, which would leave the test on failure and pass the changed path
    // on to later tests.
    qputenv("PATH", path);
    ASSERT_TRUE(shop.messages.last().startsWith("W找不到可開啟試算表的程式"));
    const std::vector<QStringList> expected{{"tel", "name", "sum"}, {"0912345678", "=1+1", "2.5"}};
    // The message holds the file's path after its first line break.
    EXPECT_EQ(readSheet(shop.messages.last().section('\n', 1)), expected);
}

TEST_F(ReportWindowTest, WhoMayNotAdjustMakesNoExportScript) {
    shop.settings.set(Setting::rights_check, true);
    shop.session.rights = "1111110111";
    // The Yes would accept an offer to make the script, so the missing file is due to the rights
    // and not to the answer.
    shop.messages.answers = {Answer::No, Answer::Yes};
    in("pctm", [&](QDialog &window) { press(window, "exportbtn"); });
    EXPECT_FALSE(shop.folder.exists("prg/ex_pctm.js"));
}
