/*
 * Builds small reports in memory, lays them out page by page and checks the text pieces, the paper
 * and the files made from them. Most tests take a layout from list() or from JSON, add rows, call
 * finish() so that all pages exist, and then read the pieces of a page, counted from 1. The
 * conversion tests write into a TestFolder and read the result back with outside programs or
 * helpers. They also look at what is left in the folder, because a stopped or failed conversion
 * may leave neither a target nor a partial file.
 */
#include "framework/paper/report_convert.h"
#include "support/output_of.h"
#include "support/test_outside.h"
#include "support/test_shop.h"
#include "support/whole_sheet.h"
#include "support/zip_part.h"
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {
// The first half of the rows, rounded down, is of one kind and the rest of the other, so a report
// grouped by kind gets two groups. The running number has four digits, A0001 onwards, which lets a
// test recognise a row by the start of its text.
Rows goods(int count) {
    Rows rows;
    for (int i = 0; i < count; ++i)
        rows.push_back({{"kind", i < count / 2 ? "糕餅" : "茶葉"},
                        {"goodno", QString("A%1").arg(i + 1, 4, 10, QChar(u'0'))},
                        {"goodna", "日式高山茶"},
                        {"amount", Decimal::from(u"1234.56")}});
    return rows;
}

// One group on kind and a summed amount with two decimals, so each report made from it has group
// headings, subtotals and a grand total.
ReportLayout list() {
    return ReportLayout::list(
        {{"代號", "goodno", 30},
         {"名稱", "goodna", 60},
         {.caption = "金額", .field = "amount", .width = 40, .sum = true, .decimals = "2"}},
        {{"類別", "kind", 20}});
}

// Gives the texts in the order of the page's pieces. The page must have been made already, by
// makePage() or finish().
QStringList textsOf(const Report &report, int page) {
    QStringList found;
    for (const auto &piece : report.pieces(page)) found << piece.text;
    return found;
}

}

TEST(Report, AddsUpGroupsAndWholeExactly) {
    // 100 rows make two groups of 50: 50 times 1234.56 is 61,728.00, and both groups together are
    // 123,456.00. The last page holds the second subtotal as well as the total, so both can be
    // looked for there.
    Report report(list(), goods(100), {{"title", "日報"}});
    report.finish();
    const QStringList last = textsOf(report, report.pages());
    EXPECT_TRUE(last.contains("小計 50 筆"));
    EXPECT_TRUE(last.contains("61,728.00"));
    EXPECT_TRUE(last.contains("總計 100 筆"));
    EXPECT_TRUE(last.contains("123,456.00"));
    EXPECT_TRUE(last.contains(QString("第 %1 頁，共 %1 頁").arg(report.pages())));
}

TEST(Report, PrintsTheTwoNumbersOfARemark) {
    // The field is split at the #: "1.5#12cm" gives 1.5 and 12, and the unit is dropped. With no
    // #, as in "7", the whole counts as the second number and the first is 0. The |1 asks for one
    // decimal, hence 12.0 and 7.0.
    const auto layout = ReportLayout::read(
        R"({"detail": {"height": 5, "items": [{"text": "{getremb.rem}x{getremn.rem|1}", "width": 50}]}})");
    Report report(layout, {{{"rem", "1.5#12cm"}}, {{"rem", "7"}}});
    report.finish();
    EXPECT_EQ(textsOf(report, 1), QStringList({"1.5x12.0", "0x7.0"}));
}

TEST(Report, AnItemMayDependOnAField) {
    // The condition finds the field drawer although it is spelt Drawer, and an empty value counts
    // as no. Row A therefore prints the second item and row B the first.
    const auto layout = ReportLayout::read(R"({"detail": {"height": 5, "items": [
        {"text": "{rem} counts", "width": 8, "height": 5, "wrap": true, "where": "Drawer"},
        {"text": "{rem}", "width": 8, "height": 5, "where": "!Drawer"}]}})");
    Report report(layout, {{{"rem", "A"}, {"drawer", ""}}, {{"rem", "B"}, {"drawer", "1"}}});
    report.finish();
    EXPECT_EQ(textsOf(report, 1), QStringList({"A", "B counts"}));
    const auto pieces = report.pieces(1);
    // In row A the wrapping text is hidden. Were it still measured, it could break within its
    // width of 8 and push row B down by more than the plain height of 5.
    EXPECT_EQ(pieces[1].place.top() - pieces[0].place.top(), 5) << "what isn't printed needs no room";
}

TEST(Report, EveryRowStandsOnOnePageAndNoHeadingOrTotalStandsAlone) {
    // Fifty lengths in a row move the page break through the places where a heading, a row, a
    // subtotal or the total could fall at the foot of a page.
    for (int count = 60; count < 110; ++count) {
        Report report(list(), goods(count));
        report.finish();
        int rows = 0;
        for (int page = 1; page <= report.pages(); ++page) {
            const auto pieces = report.pieces(page);
            // A total may stand on a page only after at least one row has been printed on that
            // same page, so the count is taken anew as each page begins.
            const int rowsBefore = rows;
            for (size_t i = 0; i < pieces.size(); ++i) {
                // Only the goodno pieces begin with A0, one for each row, as the counts stay below
                // 1000. The sum at the end shows that no row is lost or printed twice.
                rows += pieces[i].text.startsWith("A0");
                const bool total = pieces[i].text.startsWith("小計") || pieces[i].text.startsWith("總計");
                EXPECT_TRUE(!total || rows > rowsBefore) << count << " rows";
                EXPECT_LE(pieces[i].place.bottom(), report.paper().height());
                const bool heading = pieces[i].text.startsWith("類別：");
                EXPECT_TRUE(!heading || pieces[i + 1].text.startsWith("A0")) << count << " rows";
            }
        }
        EXPECT_EQ(rows, count);
    }
}

TEST(Report, FirstPageIsReadyBeforeTheLastAndWorkCanBeStopped) {
    Report report(list(), goods(5000));
    ASSERT_TRUE(report.makePage());
    EXPECT_EQ(report.pages(), 1);
    EXPECT_TRUE(textsOf(report, 1).contains("A0001"));
    // The callback gets the share that is done, and its false stops the work halfway. The pages
    // made so far are kept in the report, and the next finish() goes on to the last row.
    EXPECT_FALSE(report.finish([](double done) { return done < 0.5; }));
    EXPECT_FALSE(report.finished());
    EXPECT_TRUE(report.finish());
    EXPECT_TRUE(textsOf(report, report.pages()).contains("A5000"));
}

TEST(Report, LongTextsGrowTheirRowAndNumbersKeepTheirDigits) {
    // A paper height of 0 lets the paper grow with its contents, so its height tells how many
    // lines the name took. The amount gets a width of only 4, far too little for 123,456,789, and
    // must still be printed with every digit.
    const auto layout =
        ReportLayout::read(R"({"paper": {"width": 57, "height": 0}, "detail": {"height": 5, "items": [
        {"text": "{name}", "width": 20, "height": 5, "wrap": true},
        {"text": "{amount|0}", "x": 20, "width": 4, "height": 5}]}})");
    TestFolder folder;
    const auto paper = [&](const QString &name) {
        Report report(layout, {{{"name", name}, {"amount", 123456789}}, {{"name", "茶"}, {"amount", 1}}});
        const QString file = folder.filePath("a.pdf");
        writePdf(report, file);
        // Wrapping and pdftotext put line breaks and blanks into the text, so all white space is
        // removed before comparing. The number is then cut out as well, since it may have landed
        // between two lines of the name.
        const QString text = QString(outputOf("pdftotext", {file, "-"})).remove(QRegularExpression("\\s"));
        EXPECT_TRUE(text.contains("123,456,789"));
        EXPECT_TRUE(QString(text).remove("123,456,789").contains(QString(name).remove(' ')))
            << text.toStdString();
        return report.paper().height();
    };
    // Zero to three narrow letters shift the blank step by step across the place where the line
    // breaks. No character next to the blank may get lost there.
    for (int room = 0; room < 4; ++room)
        paper("茶茶茶茶茶" + QString(room, u'i') + " 少冰"); // a blank at the break
    EXPECT_GT(paper("阿里山咖啡掛耳包，低溫烘焙，十入，附贈品提袋"), paper("咖啡") + 8);
}

TEST(Report, SaysWhereALayoutIsWrong) {
    // In turn: a missing colon, which must be reported with its line, an unknown key, a text where
    // a number belongs, and an unknown word for the alignment. The message has to quote the line
    // or the word that is wrong.
    const struct {
        const char *json, *told;
    } cases[] = {
        {"{\n\"size\": 10,\n\"font\" \"x\"}", "第 3 行"},
        {R"({"detail": {"height": 5, "items": [{"text": "a"}, {"hight": 3}]}})", "hight"},
        {R"({"detail": {"height": "5"}})", "height"},
        {R"({"detail": {"height": 5, "items": [{"align": "rigth"}]}})", "rigth"},
    };
    for (const auto &[json, told] : cases) {
        try {
            ReportLayout::read(json);
            ADD_FAILURE() << json;
        } catch (const LayoutError &error) {
            EXPECT_TRUE(error.text().contains(told)) << error.what();
        }
    }
}

TEST(Report, PdfTextCanBeCopied) {
    TestFolder folder;
    // Each of the four characters of the title has a look-alike among Unicode's Kangxi radicals. A
    // PDF that maps its glyphs back to those looks right on paper, but its copied text would not
    // match here.
    Report report(list(), goods(60), {{"title", "日行高金"}});
    const QString file = folder.filePath("a.pdf");
    ASSERT_TRUE(writePdf(report, file, {2, 2}));
    const QString text = textOfPdf(file);
    EXPECT_TRUE(text.contains("日行高金")) << text.toStdString();
    EXPECT_TRUE(text.contains("A0060"));
    EXPECT_TRUE(text.contains("日式高山茶"));
    EXPECT_FALSE(text.contains("A0001")) << "only the second page was asked for";
}

TEST(Report, CodesReadBackFromThePrintersDots) {
    const auto layout = ReportLayout::read(R"({"paper": {"width": 57, "height": 0, "margins": [3, 3, 3, 5]},
        "detail": {"height": 60, "items": [
        {"text": "{bar}", "code": "code39", "width": 51, "height": 8},
        {"text": "{ean}", "code": "auto", "y": 14, "width": 51, "height": 8},
        {"text": "{ean8}", "code": "auto", "y": 23, "width": 51, "height": 6},
        {"text": "{qr}", "code": "qr", "version": 6, "big5": true, "y": 30, "width": 23, "height": 23}]}})");
    // EAN readers refuse a wrong check digit, so both numbers must have a right one. For 96385074
    // that is 3 × (9+3+5+7) + 6+8+0 = 86, and the last digit, 4, fills it up to 90.
    Report report(layout, {{{"bar", "11304AB123456781234"},
                            {"ean", "4710088410009"},
                            {"ean8", "96385074"},
                            {"qr", "**:鳳梨酥:2:35"}}});
    report.finish();
    TestFolder folder;
    const QString file = folder.filePath("a.png");
    report.image(1, 203).save(file);
    const QByteArray read = outputOf("zbarimg", {"-q", "--raw", "-Sean8.enable", file});
    EXPECT_TRUE(read.contains("11304AB123456781234"));
    EXPECT_TRUE(read.contains("4710088410009"));
    // The eight digits have to be a whole line of their own, whether first or later. Found inside
    // a longer code they would prove nothing.
    EXPECT_TRUE(read.contains("\n96385074\n") || read.startsWith("96385074\n")) << read.toStdString();
    // All kinds of code are switched off before QR is switched on, in that order, so the bar codes
    // above can't answer first. The binary setting keeps zbarimg from converting the Big5 bytes,
    // which are compared as they are.
    EXPECT_TRUE(
        outputOf("zbarimg", {"-q", "--raw", "--oneshot", "-Sdisable", "-Sqr.enable", "-Sbinary", file})
            .contains("**:\xBB\xF1\xB1\xF9\xB6\x70:2:35"));
}

TEST(Report, EveryFormatHoldsTheRowsAndNoHalfFileStays) {
    TestFolder folder;
    const Row values{{"title", "日報 <A&B>"}};
    Report report(list(), goods(60), values);
    // Converts page 2 alone and returns the file as text. The endings are in capitals, as the
    // names report.XLSX and report.RPD below show, and matter where file names are case-sensitive.
    const auto written = [&](ReportFormat format) {
        const QString name = folder.filePath("report." + endingOf(format));
        EXPECT_TRUE(convertReport(report, format, name, {2, 2}));
        return QString::fromUtf8(contentOf(name));
    };
    for (const ReportFormat format : {ReportFormat::Text, ReportFormat::Html, ReportFormat::Document}) {
        const QString content = written(format);
        EXPECT_TRUE(content.contains("A0060"));
        EXPECT_FALSE(content.contains("A0001"));
        EXPECT_TRUE(content.contains("1,234.56"));
    }
    EXPECT_TRUE(written(ReportFormat::Html).contains("日報 &lt;A&amp;B&gt;"));

    written(ReportFormat::Spreadsheet);
    const auto sheet = readSheet(folder.filePath("report.XLSX"));
    // The sheet holds the bare number 1234.56 and not the text with a thousands separator that the
    // other formats show.
    EXPECT_TRUE(std::ranges::count(sheet, QStringList{"A0060", "日式高山茶", "1234.56"}));

    written(ReportFormat::Saved);
    // A saved report keeps all pages although the range was {2, 2}: page 1 is compared too.
    const auto again = openSavedReport(folder.filePath("report.RPD"));
    again->finish();
    for (int page = 1; page <= report.pages(); ++page)
        EXPECT_EQ(textsOf(*again, page), textsOf(report, page));

    const QString stopped = folder.filePath("stopped.HTML");
    EXPECT_FALSE(convertReport(report, ReportFormat::Html, stopped, {}, [](double) { return false; }));
    // The folder "none" doesn't exist, so the target can't be opened. That is an error and throws,
    // whereas a stop by the callback only returns false.
    EXPECT_THROW(convertReport(report, ReportFormat::Html, folder.filePath("none/a.HTML")),
                 std::runtime_error);
    EXPECT_TRUE(QDir(folder.path()).entryList({"stopped*", "*.part"}, QDir::Files).isEmpty());
}

TEST(Report, LayoutsOfTheProgramAreSound) {
    const QDir folder(":/rpt");
    const QStringList names = folder.entryList({"*.json"});
    // Without this an empty or missing resource folder would let the loop pass without reading one
    // layout.
    EXPECT_FALSE(names.isEmpty());
    for (const QString &name : names) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_NO_THROW(ReportLayout::read(file.readAll())) << name.toStdString();
    }
}

TEST(ReportConversion, AFullDiskIsNeverASuccess) {
    Rows rows;
    // The scattered numbers compress poorly, so the zipped formats too must outgrow the limit set
    // below.
    for (int i = 0; i < 3000; ++i) rows.push_back({{"code", QString::number(i * 7919)}});
    Report report(ReportLayout::list({{"號碼", "code", 40}}), rows, Row{{"title", "清單"}});
    report.finish();
    const TestFolder folder;
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Writing past the limit raises SIGXFSZ, which would end the test program. Once it is ignored,
    // the write fails with an error instead, much as on a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit drops to 4096 bytes. The hard limit stays, or an ordinary user couldn't
    // raise the soft one again afterwards.
    const rlimit full{4 * 1024, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    QStringList believed;
    // Runs over the numeric values of the enum, so Saved has to stay its last value for each
    // format to be tried.
    for (int format = 0; format <= int(ReportFormat::Saved); ++format) {
        const QString ending = endingOf(ReportFormat(format));
        try {
            convertReport(report, ReportFormat(format), folder.filePath("list." + ending));
            believed << ending;
        } catch (const std::runtime_error &) {
        }
    }
    // The limit holds for the whole process and is lifted before anything is checked, so that
    // later output isn't cut short.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(believed, QStringList());
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList()) << "no half file stays";
}

TEST(ReportConversion, EveryFormatCanBeStoppedWhileALongReportIsWritten) {
    Report report(list(), goods(6000));
    const TestFolder folder;
    for (int format = 0; format <= int(ReportFormat::Saved); ++format) {
        const QString ending = endingOf(ReportFormat(format));
        if (ReportFormat(format) == ReportFormat::Pictures) continue; // those that are whole stay
        // The first half of the progress goes to making the pages. Stopping just after 0.5
        // therefore hits the writing itself, when a partial file may exist.
        EXPECT_FALSE(convertReport(report, ReportFormat(format), folder.filePath("list." + ending), {},
                                   [](double part) { return part <= 0.5; })) // the pages are made first
            << ending.toStdString();
    }
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList());
}

TEST(ReportConversion, ASavedReportHoldsOnlyWhatItShows) {
    Report report(ReportLayout::list({{"名稱", "name", 40}}), {{{"name", "Wang"}, {"idno", "A123456789"}}},
                  Row{{"title", "List"}, {"born", "1990-01-02"}});
    const TestFolder folder;
    QFile file(folder.filePath("list.RPD"));
    ASSERT_TRUE(convertReport(report, ReportFormat::Saved, file.fileName()) && file.open(QFile::ReadOnly));
    const QByteArray content = file.readAll();
    // Texts are saved with the letter T before them, so the title List is found as TList. The idno
    // and born values are printed nowhere and must not travel along in the file.
    for (const char *shown : {"Wang", "TList"}) EXPECT_TRUE(content.contains(shown)) << shown;
    for (const char *hidden : {"A123456789", "1990"}) EXPECT_FALSE(content.contains(hidden)) << hidden;
}

TEST(ReportConversion, APdfGetsItsNameWhenItIsWhole) {
    Report report(list(), goods(120));
    const TestFolder folder;
    const QString file = folder.filePath("list.pdf");
    // The callback stops the work as soon as the target exists, so a true result shows that the
    // name was absent at each progress call and came only at the end.
    EXPECT_TRUE(writePdf(report, file, {}, [&](double) { return !QFile::exists(file); }));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{"list.pdf"});
}

TEST(ReportConversion, ASheetHoldsEachNewHeaderTheLastFooterAndRealNumbers) {
    const auto layout = ReportLayout::read(R"({"paper": {"width": 100, "height": 70},
        "pageHeader": {"height": 14, "items": [
            {"text": "明細 第 {page} 頁", "width": 60, "height": 6},
            {"text": "機號 {till}", "y": 7, "width": 60, "height": 6}]},
        "groups": [{"by": "till", "newPage": true}],
        "detail": {"height": 6, "items": [
            {"text": "{name}", "width": 40, "height": 6},
            {"text": "{quantity}", "x": 40, "width": 20, "height": 6, "align": "right"}]},
        "pageFooter": {"height": 8, "items": [{"text": "總計 {total|0}", "width": 40, "height": 6}]}})");
    Rows rows;
    // Eight rows of till 01 need two pages, and the ninth starts page 3 because its till is new.
    for (int i = 0; i < 9; ++i)
        rows.push_back({{"till", i < 8 ? "01" : "02"}, {"name", "茶"}, {"quantity", Decimal::from(u"7.5")}});
    Report report(layout, rows, Row{{"total", 900}});
    const TestFolder folder;
    const QString file = folder.filePath("日報表.XLSX");
    ASSERT_TRUE(convertReport(report, ReportFormat::Spreadsheet, file));
    ASSERT_EQ(report.pages(), 3);
    QStringList first;
    for (const QStringList &row : readSheet(file)) first << row.value(0);
    // The heading of page 2 differs from that of page 1 only in its page number and is left out,
    // while page 3 names another till and is kept. The footer appears once, at the end. An empty
    // row would show as a double blank in the joined text.
    EXPECT_EQ(first.join(' '),
              "明細 第 1 頁 機號 01 茶 茶 茶 茶 茶 茶 茶 茶 明細 第 3 頁 機號 02 茶 總計 900");
    EXPECT_TRUE(partOf(file, "xl/worksheets/sheet1.xml").contains("<v>7.5</v>"))
        << "a text can't be added up";
}

TEST(ReportConversion, PagesThatAReportLacksReplaceNoFile) {
    Report report(list(), goods(120));
    const TestFolder folder;
    const QString file = folder.filePath("日報表.PDF");
    ASSERT_TRUE(convertReport(report, ReportFormat::Pdf, file));
    const QByteArray good = contentOf(file);
    // The first range lies behind the last page and the second runs backwards. Both must fail
    // before the good file is touched.
    for (const PageRange range : {PageRange{11, 20}, PageRange{2, 1}})
        EXPECT_THROW(convertReport(report, ReportFormat::Pdf, file, range), std::runtime_error);
    EXPECT_EQ(contentOf(file), good);
    int missed = 0;
    // With a counter in the range, pages that don't exist are counted there and the call succeeds,
    // still without writing a file.
    EXPECT_TRUE(writePdf(report, file, {11, 20, &missed})) << "one of a batch is passed over";
    EXPECT_EQ(missed, 1);
    EXPECT_EQ(contentOf(file), good);
}
