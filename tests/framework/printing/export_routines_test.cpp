/*
 * Runs export scripts against five sample rows and checks the sheets, files, dialogs and messages
 * that come of them. The fixture fills the data and the settings, run() stores a script in the
 * shop's folder and executes it, and the books it returns are flattened by linesOf() or written
 * out and read back. Scripts that print or convert put their file into the folder "out", where
 * written() finds it. Answers to dialogs have to be prepared before run(), because the script
 * waits inside it until the dialog closes.
 */
#include "core/outside_program.h"
#include "devices/printers.h"
#include "framework/paper/report_convert.h"
#include "framework/printing/export_routines.h"
#include "framework/printing/report_export.h"
#include "framework/scripts/script.h"
#include "support/test_desk.h"
#include "support/test_outside.h"
#include "support/whole_sheet.h"
#include "support/zip_part.h"
#include <QDialog>
#include <QLineEdit>
#include <QPrinter>

namespace {
struct ExportRoutinesTest : testing::Test, TestDesk {
    ReportData data{.layout = "sold", .columns = {{"名稱", "name", 60}}, .title = "sold"};

    ExportRoutinesTest() {
        shop.settings.setNamed("temppath", "out");
        shop.settings.setNamed("title", "好鄰居");
        shop.settings.set(Setting::date_format, '2');
        const auto add = [&](const char *kind, const char *code, const char *name, const char *amount) {
            data.rows.push_back({{"kind", kind},
                                 {"code", code},
                                 {"name", name},
                                 {"amount", Decimal::from(QString(amount))},
                                 {"day", QDate(2026, 3, 1)}});
        };
        // Some names are awkward on purpose of the checks below: one looks like a formula, and one
        // like the #…# marks with which scripts describe cells. Both must arrive as plain text.
        // The amount 1.005 has a third decimal, so the sums have to be rounded.
        add("A", "01", "Room #5", "0.1");
        add("A", "01", "=1+1", "0.2");
        add("A", "02", "#11,11,$9#", "1.005");
        add("B", "02", "tea", "7");
        add("B", "02", "cake", "8");
    }
    // Overwrites the same script file at each call, so one test can run several scripts in turn.
    // Changes that a test makes to data beforehand are seen by the script. There is one sheet for
    // each listing, and none when the script only prints or reports a mistake.
    std::vector<Sheet> run(const QByteArray &script) {
        writeFile(shop.folder.filePath("prg/ex_sold.js"), script);
        return runExportScript(desk, shop.folder.filePath("prg/ex_sold.js"), data);
    }
    /// "S amount" is a summed column of that field.
    static QByteArray columns(const QByteArrayList &list) {
        // For {"S amount"} this gives nfieldn = 1; and cFldtype1 =
        // 'S,2,0012,22,10,00,amount,amount';. The letter is the first character, the field starts
        // at the third, and it serves as both of the last two parts.
        QByteArray script = "nfieldn = " + QByteArray::number(list.size()) + ";\n";
        for (int i = 0; i < list.size(); ++i)
            script += QString("cFldtype%1 = '%2,2,0012,22,10,00,%3,%3';\n")
                          .arg(i + 1)
                          .arg(list[i].left(1), list[i].mid(2))
                          .toUtf8();
        return script;
    }
    // Joins cells with | and ends each row with a line break. By default it leaves out the three
    // heading rows; the sheet must have at least as many rows as are skipped, since subspan() may
    // not go past the end.
    static QString linesOf(const Sheet &sheet, size_t from = 3) {
        QString lines;
        for (const auto &row : std::span(sheet.rows).subspan(from)) {
            QStringList texts;
            for (const SheetCell &cell : row) texts << cell.value.text();
            lines += texts.join(u'|') + '\n';
        }
        return lines;
    }
    // Takes the first file in "out", so a test has to remove one result before it makes the next.
    // When there is none, the path is that of the folder itself, which is why absence is checked
    // with isFile().
    QString written() {
        return shop.folder.filePath("out/" +
                                    QDir(shop.folder.filePath("out")).entryList(QDir::Files).value(0));
    }
};
}

TEST_F(ExportRoutinesTest, ListsGroupsUnderTheirOwnKeys) {
    const Sheet sheet = run(columns({"C kind", "C code", "X name", "S amount"}) + R"(
        nmidcol = 2; cfunction = '銷貨'; nheadline = 1; cHead1 = '!三月'; ncontentline = 1; nlinetype = 0;
        cSubmark = '2'; cSubtotprg = cEndprg = '*'; xReport(3, 'sold', 1);)")
                            .at(0);
    // A key is printed only where it changes, so the second row starts with two empty cells. A new
    // kind brings its code along: B shows 02 again although the row before had it too. The first
    // subtotal is 0.1 + 0.2 + 1.005 = 1.305, shown as 1.31, and the total is 16.305, shown as
    // 16.31.
    EXPECT_EQ(linesOf(sheet, 0), "|好鄰居\n列印日期:2026/03/16/頁次:1\n|銷貨\n三月\nkind|code|name|amount\n"
                                 "A|01|Room #5|0.1\n||=1+1|0.2\n|02|#11,11,$9#|1.005\n|小計:共   3 筆||1.31\n"
                                 "B|02|tea|7\n||cake|8\n|小計:共   2 筆||15\n總計:共   5 筆|||16.31| \n");
    // The X column is kept in the sheet with its texts but is squeezed to a width of 0.01.
    EXPECT_EQ(sheet.widths, (std::vector<double>{12, 12, 0.01, 12}));
    EXPECT_TRUE(sheet.rows[3][0].look.wrapped);
    // Rows 0 to 4 are headings, row 5 is the first of the data and row 12 the total. In the total
    // row only the last summed cell closes the frame on the right.
    EXPECT_EQ(sheet.rows[5][0].look, (CellLook{.font = "新細明體", .size = 10, .bold = true}));
    EXPECT_EQ(sheet.rows[12][1].look.edges, CellLook::Top | CellLook::Bottom);
    EXPECT_EQ(sheet.rows[12][3].look.edges, CellLook::Top | CellLook::Bottom | CellLook::Right);

    const QString file = shop.folder.filePath("a.xlsx");
    writeSheet(file, sheet);
    EXPECT_EQ(readSheet(file).at(5), (QStringList{"A", "01", "Room #5", "0.1"}));
    // The name =1+1 would be computed by a spreadsheet program if it were stored as a formula
    // element.
    EXPECT_FALSE(partOf(file, "xl/worksheets/sheet1.xml").contains("<f>"));
    EXPECT_TRUE(partOf(file, "xl/styles.xml").contains("<top style=\"medium\">"));
}

TEST_F(ExportRoutinesTest, HooksSteerOneListing) {
    // The column twice is no field but a function of the script, called with the row. The hook
    // more rewrites the finished cell marks of each row, and cEndstatus ends the listing before
    // the row cake. The second eprint() sets nothing, and the third sets its hooks afresh.
    const auto books = run(columns({"C kind", "S twice"}) + R"(
        function twice(row) { return row.amount * 2; }
        function more() { csavedata = csavedata.replace('#22,10,twice', '#22,10,@#' + ncounter + '#'); }
        cSubmark = '1'; cSubtotprg = '*'; cPlistprg = 'more'; cEndstatus = row => row.name == 'cake';
        cEndprg = () => listdata(3, '#11,11,@' + afcol[2] + atotsum[2] + '#11,11,!2026/03/02##11,11,@no#', 1);
        eprint();
        eprint();
        cSubmark = '1'; cSubtotprg = '*'; cListprg = () => { cexitmark = '1'; };
        eprint();)");
    ASSERT_EQ(books.size(), 3u);
    // Doubled, group A is 0.2 + 0.4 + 2.01 = 2.61. Group B has only tea with 14, which makes
    // 16.61, and the closing hook puts the column letter B before it.
    EXPECT_EQ(linesOf(books[0]),
              "A|#1#\n|#2#\n|#3#\n小計:共   3 筆|2.61\nB|#4#\n小計:共   1 筆|14\nB16.61|2026-03-02\n");
    // The first listing used up its hooks and marks: here there are no subtotals, and cake is
    // back. In the third, cexitmark stops after one row, which still gets its subtotal.
    EXPECT_EQ(linesOf(books[1]), "A|0.2\nA|0.4\nA|2.01\nB|14\nB|16\n");
    EXPECT_EQ(linesOf(books[2]), "A|0.2\n小計:共   1 筆|0.2\n");
}

TEST_F(ExportRoutinesTest, CountsWholeAndTellsMistakes) {
    // 12345 copies of the row with amount 7 add up to 86415. The count fills more than the four
    // places that smaller ones are padded to and must not be cut.
    data.rows = Rows(12345, data.rows[3]);
    const Sheet sheet = run(columns({"S amount"}) + "cEndprg = '*'; eprint();").at(0);
    // Three heading rows and 12345 data rows come first, so index 12348 is the total.
    EXPECT_EQ(linesOf(sheet, 12348), "86415|總計:共12345 筆| \n");

    // A column description with too few parts gives a message and no sheet, while the faults below
    // end the script with a ScriptError.
    EXPECT_TRUE(run("nfieldn = 1; cFldtype1 = 'C,0,name'; eprint();").empty());
    EXPECT_EQ(shop.messages.last(), "D欄位設定格式錯誤!C,0,name");
    EXPECT_THROW(run(columns({"C amount*2"}) + "eprint();"), ScriptError);
    for (const QByteArray hook : {"nobody.knows()", "throw 'no'", "exceloff()", "nfieldn = 0; excelon()"})
        EXPECT_THROW(run(columns({"C name"}) + "cListprg = () => { " + hook + " }; eprint();"), ScriptError)
            << hook.data();
    EXPECT_THROW(run("xReport(2, '../sysinit');"), ScriptError);
}

TEST_F(ExportRoutinesTest, AChartJoinsTheWorkbook) {
    // The slice leaves three rows, so with its caption in the first row the chart's data stand in
    // rows 2 to 4.
    const Sheet sheet = run(columns({"C day"}) +
                            "eprint(); Gengraph(rows.slice(2), 1, '=名稱', 'name', 'amount', '', '圖', 3);")
                            .at(0);
    const QString file = shop.folder.filePath("a.xlsx");
    writeSheet(file, sheet);
    EXPECT_EQ(readSheet(file).at(3), QStringList("2026-03-01"));
    const QByteArray chart = partOf(file, "xl/charts/chart1.xml");
    for (const char *part :
         {"<c:lineChart>", "'圖'!$A$2:$A$4", "'圖'!$B$2:$B$4", "<c:v>1</c:v>", "<c:v>8</c:v>"})
        EXPECT_TRUE(chart.contains(part)) << part << chart.data();
    // A part that the workbook lacks reads as empty, so there is exactly one chart.
    EXPECT_EQ(partOf(file, "xl/charts/chart2.xml"), "");

    // Nothing is listed here: the sheet comes from the array that the script ends with. Two fields
    // give two series, and the code 02 turns into the number 2.
    const Sheet table = run("Gengraph(rows.slice(3), 2, '名稱', 'name', 'amount,code', 'x', 'chart', 4);"
                            "chart.map(record => [record.kind, record.olegraph]);")
                            .at(0);
    EXPECT_EQ(linesOf(table, 0), "4| \t名稱\r\ntea\t7\t2\r\ncake\t8\t2\r\n\n");
}

TEST_F(ExportRoutinesTest, PrintsThePagesThatAreAskedFor) {
    shop.devices.openPrinter = openPrinter;
    // A printer name that begins with "file:" sends the job as a PDF into that folder.
    shop.devices.reportPrinter.name = "file:" + shop.folder.filePath("out");
    shop.settings.set(Setting::prt_ask_page_range, true);
    data.rows = Rows(200, data.rows[3]);
    inDialog([](QWidget &dialog) {
        picture(dialog, "getpageno");
        EXPECT_GT(dialog.findChild<QLineEdit *>("lnendpageno")->text().toInt(), 3);
        // The pages are entered the wrong way round, 3 to 2. They are swapped with a message, and
        // the PDF gets exactly the two pages 2 and 3.
        dialog.findChild<QLineEdit *>("lnbegpageno")->setText("3");
        dialog.findChild<QLineEdit *>("lnendpageno")->setText("2");
        press(dialog, Qt::Key_Return);
        press(dialog, Qt::Key_Return);
    });
    EXPECT_TRUE(run("xReport(1, 'sold');").empty());
    EXPECT_EQ(shop.messages.asked, QStringList("S頁數起迄輸入錯誤,電腦自動調整為從    2 至     3"));
    EXPECT_EQ(runProgram("qpdf", {"--show-npages", written()}), "2\n");
}

TEST_F(ExportRoutinesTest, AsksForThePrinterAsTheSettingSays) {
    for (const auto &[byList, window] : {std::pair(false, "printset"), {true, "printers"}}) {
        shop.settings.set(Setting::prt_select_by_list, byList);
        // Stays empty when no dialog appears, so a window that fails to open is noticed too.
        QString shown;
        inDialog([&](QWidget &dialog) {
            shown = dialog.objectName();
            press(dialog, Qt::Key_Escape);
        });
        run("getPrn();");
        EXPECT_EQ(shown, window);
    }
}

TEST_F(ExportRoutinesTest, WritesTextAndLockedPdfUnderItsOwnNames) {
    run("rows = rows.slice(4); xReport(3, 'sold', 0);");
    EXPECT_EQ(shop.messages.last(), "S檔案名稱:" + written() + "  轉檔完成");
    EXPECT_TRUE(contentOf(written()).contains("cake") && !contentOf(written()).contains("tea"));
    QFile::remove(written());

    // The real qpdf is looked up before a substitute with its name is added. The substitute
    // records each call and hands it on to the real one; found later, it might only call itself.
    const QString qpdf = QStandardPaths::findExecutable("qpdf");
    TestPrograms programs;
    programs.add("qpdf", "exec " + qpdf + " \"$@\"");
    // The password begins with two dashes and must not be taken for an option.
    run("bz_rpt2pdf('BZ', 'sold', 'data/zaradido.db', '--sesame', '');");
    EXPECT_THROW(runProgram("pdftotext", {written(), "-"}), DeviceError);
    EXPECT_TRUE(runProgram("pdftotext", {"-upw", "--sesame", written(), "-"}).contains("cake"));
    ASSERT_EQ(programs.calls().size(), 1);
    // Other processes can read a command line, so the password may not be among the arguments.
    EXPECT_FALSE(programs.calls()[0].contains("sesame"));

    // Neither false nor a blank is a user password. The PDF then opens without one, even if an
    // owner password is given.
    for (const char *passwords : {"false, false", "' ', 'owner'"}) {
        QFile::remove(written());
        run(QString("bz_rpt2pdf('', 'sold', '', %1);").arg(passwords).toUtf8().constData());
        EXPECT_TRUE(runProgram("pdftotext", {written(), "-"}).contains("cake")) << passwords;
    }

    QFile::remove(written());
    programs.add("qpdf", "exit 2");
    EXPECT_THROW(run("bz_rpt2pdf('', 'sold', '', 'a');"), ScriptError);
    EXPECT_FALSE(QFileInfo(written()).isFile()) << "no open copy stays";
}

TEST_F(ExportRoutinesTest, TheUserNamesAndLocksAPdfWhereTheScriptLetsThem) {
    const auto saveAs = [&](const QString &typed) {
        inDialog([=](QWidget &settings) {
            picture(settings, "pdfset");
            // The file dialog opens while the settings dialog is still waiting, so its answer is
            // prepared in here, before the keys are typed that lead to it.
            inDialog([=](QWidget &dialog) {
                auto *name = dialog.findChild<QLineEdit *>("fileNameEdit");
                EXPECT_EQ(name->text(), "三月.pdf");
                name->setText(typed);
                typed.isEmpty() ? static_cast<QDialog &>(dialog).reject()
                                : static_cast<QDialog &>(dialog).accept();
            });
            type(settings, "sesame\r\r");
        });
        run("bz_rpt2pdf('', 'sold', 'data/三月.pdf', '', '', '', 'always', 'always', 'no', 'yes');");
    };
    const QString file = shop.folder.filePath("mine.PDF");
    // The name gets the ending .PDF although none was typed.
    saveAs("mine");
    EXPECT_THROW(runProgram("pdftotext", {file, "-"}), DeviceError);
    EXPECT_TRUE(runProgram("pdftotext", {"-upw", "sesame", file, "-"}).contains("cake"));
    EXPECT_TRUE(shop.messages.asked.isEmpty());

    writeFile(file, "old");
    shop.messages.answers = {Answer::No};
    // The three tries end differently: the existing file is not to be replaced, an empty name
    // cancels, and the data folder is refused. None of them may change the old file or leave one
    // behind in "out".
    for (const char *typed : {"mine", "", "data/mine"}) saveAs(typed);
    EXPECT_EQ(contentOf(file), "old");
    EXPECT_FALSE(QFile::exists(shop.folder.filePath("data/mine.PDF")));
    EXPECT_FALSE(QFileInfo(written()).isFile());
}

TEST_F(ExportRoutinesTest, ADocumentOpensAsXml) {
    // The names give the order of the fields, and each row lists its values in that order. The
    // first letter tells the type, T for text and N for number, and is not shown.
    const QByteArray xml = R"(<?xml version="1.0"?><report version="1">
        <layout>{"columns": [{"caption": "名稱", "field": "name"}]}</layout>
        <names><item>name</item></names>
        <rows><item><item>T茶 &amp; 糖</item></item> <item><item>N1.5</item></item></rows></report>)";
    const QString file = shop.folder.filePath("a.XML");
    writeFile(file, xml);
    const auto report = openSavedReport(file);
    report->finish();
    QStringList texts;
    for (const Report::Piece &piece : report->pieces(1)) texts << piece.text;
    EXPECT_TRUE(texts.contains("茶 & 糖") && texts.contains("1.5"));
    // Cutting 20 bytes breaks off within the closing tags. The rows are all there, yet the damaged
    // document must be refused.
    writeFile(file, xml.chopped(20));
    EXPECT_THROW(openSavedReport(file), std::runtime_error);
}
