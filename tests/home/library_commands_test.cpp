/*
 * Runs library commands as lines of text and compares their answers and effects: files in the
 * shop's folder, bytes sent to a device, mails, and the programs called. Most tests go through run
 * of the fixture, two of them also through dialogs. Some commands keep something for the next one,
 * such as a counter or the fax document, so the order of the lines within a test matters.
 */
#include "base/big5.h"
#include "devices/printers.h"
#include "framework/paper/layout_file.h"
#include "framework/printing/report_printer.h"
#include "home/console.h"
#include "home/library_commands.h"
#include "store/formats/table_file.h"
#include "support/print_queue.h"
#include "support/test_desk.h"
#include "support/test_outside.h"
#include "support/whole_sheet.h"
#include "support/zip_part.h"
#include <QLabel>
#include <QPrinter>
#include <QScopeGuard>
#include <QTableView>

namespace {
struct LibraryCommandsTest : testing::Test, TestDesk {
    // The base TestDesk is built before the members, so desk and shop are ready here.
    LibraryCommands commands{desk};
    const QString table = shop.folder.filePath("old.dbf");

    // No value means that the line is no library command, as with "SELECT 1". A complaint about
    // wrong arguments is an answer too.
    QString run(const QString &line) { return commands.run(line).value_or("none"); }
    // The memo column puts its text into a second file, old.fpt, beside the table.
    void writeTable(const char *name, const char *remark) {
        writeTableFile(table, {schema::C("name", 8), schema::M("remark")},
                       {{{"name", name}, {"remark", remark}}});
    }
};
}

TEST_F(LibraryCommandsTest, TheConsoleListsAndRunsThem) {
    addConsole(windows);
    inDialog([](QWidget &console) {
        const auto shows = [&](const char *text) {
            return std::ranges::any_of(console.findChildren<QLabel *>(),
                                       [&](QLabel *label) { return label->text().contains(text); });
        };
        type(console, "C\r");
        picture(console, "console_help");
        EXPECT_TRUE(shows("genlnk") && shows("sqlrun"));
        type(console, "dec2word 300\r");
        // 300 is 0x012C, written with the low byte first.
        EXPECT_TRUE(shows("2C01"));
        press(console, Qt::Key_Escape);
    });
    desk.open("nvtool");

    // The counters depend on the order: without the 1 a number is only shown, with it the number
    // is used up, so B000001 comes twice before B000002. Words and buffers have the low byte
    // first: 010200FF is 0xFF000201 = 4278190593, and "2C01FF" uses two bytes only. ToMSBLSB has
    // the high byte first: 321 is 0x0141, the length 2.9 is cut to 2 bytes, and without a length
    // just the low byte 41 remains. Eight bytes still fit, nine are too many.
    const std::pair<const char *, const char *> cases[] = {
        {"getbotno2 inpseqno B", "B000001"},
        {"getbotno2 inpseqno B 1", "B000001"},
        {"getbotno2 inpseqno B 1", "B000002"},
        {"getbotno3 outseqno A 1", "A000000001"},
        {"getbotno3 outseqno A", "A000000002"},
        {"ToMSBLSB 65 4", "00000041"},
        {"UnMSBLSB 0141", "321"},
        {"Word2Dec 05", "5"},
        {"num2dword 84", "54000000"},
        {"buf2dword 010200FF", "4278190593"},
        {"buf2word 2C01FF", "300"},
        {"ToMSBLSB 321 2.9", "0141"},
        {"ToMSBLSB 321", "41"},
        {"UnMSBLSB 0100000000000000", "72057594037927936"},
        {"UnMSBLSB 010000000000000000", "數字太大"},
        {"Dec2Word 70000", "須為 0 至 65535 的整數"},
        {"Word2Dec 5x", "每個位元組須為兩位十六進位數"},
        {"SELECT 1", "none"},
        {"set92pzno", "參數不足: set92pzno LAYOUT"},
    };
    for (const auto &[line, answer] : cases) EXPECT_EQ(run(line), answer) << line;
}

TEST_F(LibraryCommandsTest, WritesSingleRowsOfTheCustomerDisplay) {
    run("sendlike hello 歡迎光臨本店歡迎光臨本店 2 4");
    run("sendlike \" hello\" unseen 1 4");
    // The last two arguments are the row and the index in sent. A row has 20 bytes: of the twelve
    // characters, two bytes each in Big5, ten remain. Row 2 starts at 0x14 = 20 and row 1 at 0,
    // where "hello" is filled up with 15 blanks. The length 8 is given since the text contains a
    // zero byte.
    EXPECT_EQ(shop.devices.sent[4], "\x1BH\x14" + big5::encode(u"歡迎光臨本店歡迎光臨") +
                                        QByteArray("\x1BH\0hello", 8) + QByteArray(15, ' '));
}

TEST_F(LibraryCommandsTest, MailsFilesOfTheShopsFolder) {
    for (const char *name : {"smtphost", "smtpacc", "smtppwd"}) shop.settings.setNamed(name, "x");
    writeTable("a", "b");
    // Quotes keep a subject with a blank together, a semicolon separates the files, and their
    // names count from the shop's folder.
    EXPECT_EQ(run("SendMailByGmail a@b.tw c@d.tw \"舊 資料\" hello old.dbf;old.fpt"), "完成");
    EXPECT_EQ(run("SendMailByGmail a@b.tw c@d.tw subject hello none.dbf"), "傳送失敗");
    // A missing file stops the whole mail, so only the first command has sent one.
    ASSERT_EQ(shop.devices.mails.size(), 1u);
    EXPECT_EQ(shop.devices.mails[0].subject, "舊 資料");
    EXPECT_EQ(shop.devices.mails[0].attachments.value(0), table);
}

TEST_F(LibraryCommandsTest, ARepairNeverDeletesItsOwnFile) {
    writeTable("a", "b");
    // Only the first byte of the table is spoilt.
    const QByteArray sound = contentOf(table), broken = '\0' + sound.mid(1);
    writeFile(table, broken);
    EXPECT_EQ(run("FixTable old.dbf 1"), "1");
    EXPECT_EQ(contentOf(table), sound);
    // The repair above has kept the broken original as old.FIX. Repairing that file, or another
    // whose copy would get the same name, must be refused, or the original would be lost; the last
    // check finds it unchanged.
    EXPECT_EQ(run("FixTable old.FIX 1"), "-2");
    EXPECT_EQ(run("FixTable old.dbx 1 1"), "-2");
    EXPECT_TRUE(shop.messages.last().contains("表格開啟確誤"));
    EXPECT_EQ(contentOf(shop.folder.filePath("old.FIX")), broken);
}

TEST_F(LibraryCommandsTest, ConvertsATableWholeOrNotAtAll) {
    writeTable("A發票", "銷貨");
    const QByteArray before = contentOf(table);
    run("setdb_code old.dbf gb");
    // These are the simplified characters 发票, so the conversion exchanges characters as well as
    // their coding. "A" and four bytes leave the field of 8 filled up with blanks.
    EXPECT_TRUE(contentOf(table).contains("A\xB7\xA2\xC6\xB1 "));
    EXPECT_TRUE(contentOf(shop.folder.filePath("old.fpt")).contains("\xCF\xFA\xBB\xF5"));
    run("setdb_code old.dbf BIG");
    EXPECT_EQ(contentOf(table), before);
    EXPECT_EQ(TableFile(table).read().at(0)["remark"].text(), "銷貨");

    // GB2 keeps the traditional characters: 發 is B0 6C here. Replacing it by another pair of bytes
    // leaves the lengths in the file as they are.
    run("setdb_code old.dbf GB2");
    const QByteArray lacking = contentOf(table).replace("A\xB0\x6C", "A\x86\xB4"); // 喆, which Big5 lacks
    // Fails if the bytes to replace weren't found, as the rest would then prove nothing.
    ASSERT_NE(lacking, contentOf(table));
    writeFile(table, lacking);
    EXPECT_THROW(run("setdb_code old.dbf BIG"), TableFileError);
    // A character that can't be converted must leave the file as it was, not half written.
    EXPECT_EQ(contentOf(table), lacking);
    EXPECT_THROW(run("setdb_code data/zaradido.db GB"), TableFileError);
}

TEST_F(LibraryCommandsTest, ConvertsDeletedRecordsToo) {
    writeTable("A發票", "銷貨");
    QByteArray bytes = contentOf(table);
    // Bytes 8 and 9 of a DBF header hold its length, low byte first: 0x61 0x01 would be 97 + 256 =
    // 353. The first record starts there with its deletion mark, where '*' means deleted. quint8
    // keeps bytes above 127 from turning negative.
    bytes[quint8(bytes[8]) + 256 * quint8(bytes[9])] = '*';
    writeFile(table, bytes);
    run("setdb_code old.dbf GB");
    EXPECT_TRUE(contentOf(table).contains("A\xB7\xA2\xC6\xB1 "));
}

TEST_F(LibraryCommandsTest, SendsAFaxWithoutAShell) {
    TestPrograms programs;
    // This faxstat succeeds only if its second argument is office, so MSFaxon fails without a
    // server name.
    programs.add("faxstat", "test $2 = office");
    programs.add("sendfax", "echo 'request id is 42 (group id 42)'");
    writeFile(shop.folder.filePath("a b.pdf"), "%PDF");
    const std::pair<const char *, const char *> steps[] = {{"MSFaxon", "-1"},
                                                           {"MSFaxon office", "1"},
                                                           {"MSFaxSetdoc", "-2"},
                                                           {"MSFaxsend Amy 0212", "-3"},
                                                           {"MSFaxSetdoc \"a b.pdf\"", "2"},
                                                           {"MSFaxsend Amy", "-3"},
                                                           {"MSFaxsend Amy 1;reboot", "-3"}};
    // Only the code in front is compared, as more text may follow it.
    for (const auto &[line, code] : steps) EXPECT_EQ(run(line).section(u' ', 0, 0), code) << line;
    EXPECT_EQ(shop.messages.asked, (QStringList{"W未設定傳真文件檔!", "W未設定傳真號碼!"}));
    // The name and number are joined by "@", so one within the name becomes a blank. "$(id)" must
    // reach sendfax as plain text, which shows that no shell reads it. The 42 is taken from the
    // output of sendfax.
    EXPECT_EQ(run("MSFaxsend $(id)@9 02-1234 Shop"), "3 njobno 42");
    EXPECT_EQ(programs.calls().last(),
              "sendfax|-n|-h|office|-f|Shop|-d|$(id) 9@02-1234|" + shop.folder.filePath("a b.pdf"));
    // After switching off, a call with name and number is refused again.
    run("MSFaxoff");
    EXPECT_TRUE(run("MSFaxsend Amy 0212").startsWith("-3"));
}

TEST_F(LibraryCommandsTest, GivesALayoutThePrintersPaper) {
    shop.devices.openPrinter = [](const QString &, const QString &) {
        auto printer = std::make_unique<QPrinter>();
        printer->setPageSize(QPageSize(QPageSize::B5));
        return printer;
    };
    // With 0 the layout keeps its A4 paper; with 1 it takes the printer's B5, 176 x 250 mm.
    shop.settings.set(Setting::prt_copy_paper_to_report, '0');
    run("set92pzno rppdsn");
    EXPECT_EQ(layoutNamed(shop, "rppdsn").paper, QSizeF(210, 297));
    shop.settings.set(Setting::prt_copy_paper_to_report, '1');
    run("set92pzno rppdsn");
    EXPECT_EQ(layoutNamed(shop, "rppdsn").paper, QSizeF(176, 250));
    EXPECT_EQ(layoutNamed(shop, "rppdsn").detail.height, 138);
    run("set92pzno rpinpfmt2");
    // A landscape layout takes the new size with its sides exchanged.
    EXPECT_EQ(layoutNamed(shop, "rpinpfmt2").paper, QSizeF(250, 176)) << "it keeps lying";
}

TEST_F(PrintQueue, PageSetupAndLayoutsLearnWhatTheDriverSays) {
    TestDesk at;
    at.shop.devices.openPrinter = openPrinter;
    at.shop.devices.reportPrinter = {.name = "laser", .copies = 3};
    at.shop.settings.set(Setting::prt_copy_paper_to_report, '1');
    // The file names no source and one copy, so "Lower" and 3 can only come from the printer and
    // its settings.
    writeFile(ownLayout(at.shop, "mine"), R"({"paper": {"source": "", "copies": 1}})");
    LibraryCommands{at.desk}.run("set92pzno mine");
    EXPECT_EQ(layoutNamed(at.shop, "mine").tray, "Lower");
    EXPECT_EQ(layoutNamed(at.shop, "mine").copies, 3);

    QStringList rows;
    inDialog([&](QWidget &setup) {
        // The handler for the list is set up before the page setup is accepted, so that it is
        // ready when the list appears.
        inDialog([&](QWidget &list) {
            picture(list, "csresult");
            const QAbstractItemModel &model = *list.findChild<QTableView *>()->model();
            for (int y = 0; y < model.rowCount(); ++y)
                rows << model.index(y, 0).data().toString() + '=' + model.index(y, 1).data().toString();
            press(list, Qt::Key_Return);
        });
        static_cast<QDialog &>(setup).accept();
    });
    setprinter(at.desk);
    for (const char *row :
         {"驅動程式版本(Driver version)=2.7", "預設來源(Default source)=Lower", "媒體(Media type)=Plain",
          "Ditherting type=Ordered", "列印份數(Copies)=3.00", "輸出埠(Output port)=file:///dev/null"})
        EXPECT_TRUE(rows.contains(row)) << row << rows.join('\n').toStdString();
}

TEST_F(LibraryCommandsTest, GridLinesChangeOnlyInAWriteProtectedCopy) {
    TestPrograms programs;
    programs.add("xdg-open");
    shop.settings.setNamed("temppath", "out");
    const QString book = shop.folder.filePath("a.xlsx");
    writeSheet(book, {.rows = {{{"茶"}}}});
    const QByteArray before = contentOf(book);
    const auto opened = [&](const QString &file, const char *grid) {
        run("excelopen \"" + file + "\" " + grid);
        // Field 0 of a recorded call is the program, so this is the file that was really opened.
        return programs.calls().last().section(u'|', 1);
    };
    // A new sheet shows its grid lines, so no copy is needed and the book itself is opened.
    EXPECT_EQ(opened(book, "1"), book) << "it shows them already";
    const QString hidden = opened(book, "2");
    EXPECT_EQ(QFile::permissions(hidden) & QFile::WriteOwner, 0);
    EXPECT_EQ(readSheet(hidden), readSheet(book));
    EXPECT_TRUE(partOf(hidden, "xl/worksheets/sheet1.xml").contains("<sheetView showGridLines=\"0\" "));
    // Showing the lines again in the copy gives the sheet of the original, byte for byte.
    EXPECT_EQ(partOf(opened(hidden, "1"), "xl/worksheets/sheet1.xml"),
              partOf(book, "xl/worksheets/sheet1.xml"));
    EXPECT_EQ(contentOf(book), before);
}

TEST_F(LibraryCommandsTest, MakesADesktopEntry) {
    const QByteArray usual = qgetenv("XDG_CONFIG_HOME");
    // Puts the variable back however the test ends, as later tests in this process would see the
    // changed one.
    const auto restore = qScopeGuard([&] { qputenv("XDG_CONFIG_HOME", usual); });
    qputenv("XDG_CONFIG_HOME", shop.folder.path().toUtf8());
    writeFile(shop.folder.filePath("user-dirs.dirs"),
              "XDG_DESKTOP_DIR=\"" + shop.folder.filePath("desktop").toUtf8() + "\"\n");
    const QString file = run("genlnk 收銀 \"/opt/my $shop/run%f\" /opt/a.png /opt");
    EXPECT_EQ(file, shop.folder.filePath("desktop/收銀.desktop"));
    // In a quoted Exec value "$" needs a backslash, and the backslash is itself doubled in the
    // file. "%" is doubled because "%f" would be replaced by a file name.
    EXPECT_TRUE(contentOf(file).endsWith("Exec=\"/opt/my \\\\$shop/run%%f\"\nIcon=/opt/a.png\nPath=/opt\n"))
        << contentOf(file).data();
    EXPECT_TRUE(QFileInfo(file).isExecutable());
    // A name with a path in it would put the entry outside the desktop folder.
    EXPECT_THROW(run("genlnk ../x /opt/run"), std::runtime_error);
}
