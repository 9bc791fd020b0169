/*
 * Tests reading .xls and .xlsx sheets into rows of text, and writing .xlsx. The input comes from
 * writeSheet, from libxlsxwriter, from stored samples, or from samples whose bytes are changed and
 * passed through read(). Cells come out as plain text: numbers without exponents, dates as
 * year-month-day. A formula cell without a reliable result is marked as a fault of its row, while
 * a file that is damaged or claims too many cells must throw.
 */
#include "base/text_error.h"
#include "support/source_file.h"
#include "support/test_outside.h"
#include "support/whole_sheet.h"
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <xlsxwriter.h>

namespace {
QByteArray sample(const QString &name) { return contentOf(sourceFile("tests/store/formats/files/" + name)); }

struct SheetFile : testing::Test {
    QTemporaryDir folder;
    std::vector<QStringList> read(const QByteArray &content) {
        return readSheet(writeFile(folder.filePath("in"), content));
    }
};
}

TEST_F(SheetFile, KeepsCodesNumbersAndText) {
    const QString file = folder.filePath("a.xlsx");
    // The empty row and the empty cell before the 3 must keep their places, or later cells would
    // move to other rows and columns.
    writeSheet(
        file, {.name = "商品", .rows = {{{"0012"}, {"鳳梨酥"}, {Decimal::from(u"35.1"), 2}}, {}, {{}, {3}}}});
    EXPECT_EQ(readSheet(file), (std::vector<QStringList>{{"0012", "鳳梨酥", "35.1"}, {}, {"", "3"}}));
}

TEST_F(SheetFile, HoldsAllRecordsOrIsntThere) {
    const QString file = folder.filePath("a.xlsx");
    const Row record{{"goodno", "0012"}, {"price", Decimal::from(u"35.1")}, {"quantity", 7}};
    // One row of names and three records make the 4 rows counted below. The record has a third
    // field without a name above it, which is written too.
    Sheet sheet{.rows = {{{"goodno"}, {"price"}}}, .records = Rows(3, record)};
    // A progress callback that returns false stops the writing, and the unfinished file must not
    // stay behind.
    EXPECT_FALSE(writeSheet(file, sheet, [](double) { return false; }));
    EXPECT_FALSE(QFile::exists(file));
    EXPECT_TRUE(writeSheet(file, sheet));
    EXPECT_EQ(readSheet(file).size(), 4u);
    EXPECT_EQ(readSheet(file).back(), (QStringList{"0012", "35.1", "7"}));

    QFile::remove(file);
    sheet.records.resize(1 << 20, record); // one more than fits below the names
    EXPECT_THROW(writeSheet(file, sheet), TextError);
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(SheetFile, ReadsDatesOfSpreadsheetPrograms) {
    const QByteArray file = folder.filePath("a.xlsx").toUtf8();
    lxw_workbook *book = workbook_new(file);
    lxw_worksheet *first = workbook_add_worksheet(book, "商品"),
                  *second = workbook_add_worksheet(book, "其他");
    lxw_datetime date{2026, 3, 16, 10, 30, 0};
    int row = 0;
    // 46097 is the serial number of 2026-03-16, so only the cell format tells a date from a
    // number. The first two formats are dates. The others are not, although [Red], the quoted
    // "days" and the exponent contain letters that also occur in date formats. The time 10:30 is
    // dropped.
    for (const char *format :
         {"yyyy/mm/dd", "[$-404]e.mm.dd", "#,##0.00_);[Red](#,##0.00)", "0\"days\"", "General", "0.00e+00"}) {
        lxw_format *style = workbook_add_format(book);
        format_set_num_format(style, format);
        if (row < 2)
            worksheet_write_datetime(first, row++, 0, &date, style);
        else
            worksheet_write_number(first, row++, 0, 46097, style);
    }
    // Only the first sheet is read, so this text must not appear in the result.
    worksheet_write_string(second, 0, 0, "other", nullptr);
    workbook_close(book);
    EXPECT_EQ(readSheet(file),
              (std::vector<QStringList>{
                  {"2026-03-16"}, {"2026-03-16"}, {"46097"}, {"46097"}, {"46097"}, {"46097"}}));
}

TEST_F(SheetFile, ReadsWhatASpreadsheetProgramSaved) {
    // Both formats must give the same text. The small 0.00005 and the long 4710000000019 are
    // values that a usual conversion of floating point numbers might write with an exponent.
    const std::vector<QStringList> typed{{"0012", "鳳梨酥", "35", "2026-12-26", "0.00005", "4710000000019"},
                                         {},
                                         {"7", "許功蓋", "1234.5", "2026-03-16"}};
    for (const QString name : {"saved.xlsx", "saved.xls"})
        EXPECT_EQ(readSheet(sourceFile("tests/store/formats/files/" + name)), typed) << name.toStdString();
}

TEST_F(SheetFile, AFormulaGivesItsResult) {
    for (const QString name : {"formulas.xls", "formulas_long.xls"}) { // a short file is laid out differently
        const auto rows = readSheet(sourceFile("tests/store/formats/files/" + name));
        EXPECT_EQ(rows.at(0), (QStringList{"1", "3.5", "0", "0", "#N/A", "0"})) << name.toStdString();
        EXPECT_EQ(rows.back().value(1), name == "formulas.xls" ? "3.5" : "105");
    }
    // Calc saved no results for its two text formulas. Other programs put them into a record of their own.
    QByteArray xls = sample("formulas.xls");
    // The replacement is exactly as long as the 36 bytes it removes, so everything behind it keeps
    // its position in the file.
    xls.replace(xls.indexOf(QByteArray::fromHex("06002000 00000300")), 36,
                QByteArray::fromHex("06001400 00000300 0f00 000000000000ffff 000000000000"
                                    "07020800 0200 01 36833100 00"));
    EXPECT_EQ(read(xls).at(0).value(3), "茶1");
}

/// Scripts save formulas without their results, and Calc may save 0 in place of a text.
TEST_F(SheetFile, ACellWithoutAValueToRelyOnIsMarked) {
    const std::pair<const char *, std::vector<int>> files[] = {
        {"scripted.xls", {1, 2, 3}}, {"scripted.xlsx", {1, 2, 3}}, {"formulas.xls", {2, 3, 4, 5}}};
    for (const auto &[name, marked] : files) {
        std::vector<int> columns;
        // Returning false ends the reading after the first row, so only its faults are collected,
        // with columns counted from 0. In formulas.xls the marked columns 2 to 5 are those that
        // read 0, 0, #N/A and 0 in the test above.
        readSheet(sourceFile(QString("tests/store/formats/files/") + name), [&](const SheetRow &row, double) {
            for (const auto &[column, fault] : row.faults) columns.push_back(column);
            return false;
        });
        EXPECT_EQ(columns, marked) << name;
    }
}

TEST_F(SheetFile, ASmallFileStaysSmallInMemory) {
    const QByteArray file = folder.filePath("a.xlsx").toUtf8();
    lxw_workbook *book = workbook_new(file);
    lxw_worksheet *sheet = workbook_add_worksheet(book, nullptr);
    lxw_format *date = workbook_add_format(book);
    format_set_num_format(date, "yyyy/mm/dd");
    // Too large for a date, so the value comes out as a number despite its format.
    worksheet_write_number(sheet, 0, 0, 1e20, date);
    worksheet_write_blank(sheet, 0, 200, date);
    // This is the last of the 16384 columns. Neither this text nor the blank cell with a format
    // may widen the row, which comes back with a single cell.
    worksheet_write_string(sheet, 0, 16383, "far", nullptr);
    workbook_close(book);
    EXPECT_EQ(readSheet(file), (std::vector<QStringList>{{"100000000000000000000"}}));
    EXPECT_THROW(readSheet(sourceFile("tests/store/formats/files/huge.xls")), std::runtime_error);
}

TEST_F(SheetFile, ASheetThatClaimsAllCellsIsRefusedHoweverItSaysSo) {
    // The sample itself is readable, as a test above shows, so the refusal here comes from the
    // changed size alone.
    QByteArray xls = sample("saved.xls");
    // The record of the sheet's size: 65,535 rows, 256 columns, and a spare word that is usually 0.
    xls.replace(xls.indexOf(QByteArray::fromHex("00020e00")) + 4, 14,
                QByteArray::fromHex("00000000 ffff0000 0000 0001 0100"));
    EXPECT_THROW(read(xls), std::runtime_error);
}

TEST_F(SheetFile, RefusesWhatIsNone) {
    // These begin like a zip archive and an OLE compound file, the containers of .xlsx and .xls.
    // The right first bytes must not be enough.
    EXPECT_THROW(read("PK\x03\x04 nothing"), std::runtime_error);
    EXPECT_THROW(read("\xD0\xCF\x11\xE0 nothing"), std::runtime_error);
    EXPECT_THROW(readSheet(folder.filePath("missing.xlsx")), std::runtime_error);
}
