/*
 * Tests the way from a text file to stored records. readImportFile splits the bytes into FileLines
 * according to the format that RecordImport gives for its fields, and take() receives them one by
 * one. The import helper does this inside a single store write and returns the text of an
 * ImportError, so a refused file must leave nothing behind. Other tests convert single cells with
 * FileLine::value, or stop the reader halfway.
 */
#include "base/big5.h"
#include "store/formats/record_import.h"
#include "support/test_outside.h"
#include "support/test_shop.h"

namespace {
struct ImportFileTest : testing::Test {
    TestShop shop;

    QString fileOf(const QByteArray &bytes) { return writeFile(shop.path + "/In.txt", bytes); }
    /// What was refused; empty when all was stored.
    QString import(const QByteArray &bytes, const std::vector<std::string> &fields,
                   FileFormat::Kind kind = FileFormat::Csv, bool replace = true) {
        // With replace, a record already on file takes the values of the line; without it, the
        // record stays as it was.
        RecordImport goods(shop.store, "goods", fields, replace);
        try {
            shop.store.write([&] {
                readImportFile(fileOf(bytes), goods.format(kind),
                               [&](const FileLine &line) { goods.take(line); });
            });
        } catch (const ImportError &error) {
            return error.text();
        }
        return {};
    }
    Row goods(const char *code) { return shop.store.find("goods", "goodno", code); }
};
}

TEST_F(ImportFileTest, FixedColumnsCountBig5BytesInEitherEncoding) {
    // Columns are measured in Big5 bytes whatever the encoding of the file. 許功蓋 has 6 bytes in
    // Big5 but 9 in UTF-8, so counting the bytes of a UTF-8 file would shift all later cells. In
    // Big5 the second byte of each of these characters is also the backslash. The empty line and
    // the 0x1A at the end must not become records.
    const QString line =
        big5::padded(u"許功蓋", 20) + "公斤" + "       1234.50" + "20260316" + "   1\r\n\r\n\x1A";
    for (const QByteArray &bytes : {big5::encode(line), line.toUtf8(), "\xEF\xBB\xBF" + line.toUtf8()}) {
        ASSERT_EQ(import(bytes, {"goodno", "unit", "listprice", "datadate", "pairdis"}, FileFormat::Fixed),
                  "");
        const Row stored = goods("許功蓋");
        ASSERT_TRUE(stored);
        EXPECT_EQ(stored["unit"].text(), "公斤");
        EXPECT_EQ(stored["listprice"].text(), "1234.5");
        EXPECT_EQ(stored["datadate"].date(), QDate(2026, 3, 16));
        EXPECT_EQ(stored["pairdis"].integer(), 1);
        // Removed so that the next encoding has to store the record itself instead of finding it
        // there.
        shop.store.write([&] { shop.store.remove("goods", stored); });
    }
}

TEST_F(ImportFileTest, ReplacesOrKeepsWhatIsThere) {
    shop.add("goods", {{"goodno", "A"}, {"unit", "個"}, {"listprice", 5}, {"quantity", 7}});
    // The fourth line has only separators and makes no record, which is why the count at the end
    // is 2. B comes twice: without replace its first line stays, with replace its last one wins.
    const QByteArray file = "代號,單位,售價\nA,,\"1,200\"\nB,一二三,1\n,,\nB,盒,2\n";
    EXPECT_EQ(import(file, {"goodno", "unit", "listprice"}, FileFormat::Csv, false), "");
    EXPECT_EQ(goods("A")["unit"].text(), "個");
    EXPECT_EQ(goods("B")["unit"].text(), "一二") << "the first line counts, cut to the field";
    EXPECT_EQ(import(file, {"goodno", "unit", "listprice"}), "");
    // When replacing, an empty cell clears the field too. The quantity is not among the imported
    // fields and keeps its 7.
    EXPECT_EQ(goods("A")["unit"].text(), "");
    EXPECT_EQ(goods("A")["listprice"].text(), "1200");
    EXPECT_EQ(goods("A")["quantity"].text(), "7");
    EXPECT_EQ(goods("B")["unit"].text(), "盒");
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM goods").integer(), 2);
}

TEST_F(ImportFileTest, ReadsDatesOfBothCalendars) {
    // Years of the calendar of Taiwan count from 1911, so 115 is 115 + 1911 = 2026.
    const schema::Field date = schema::D("day");
    for (const char *cell :
         {"2026-03-06", "2026/3/6 10:30", "20260306", "115.03.06", "1150306", "115年3月6日"})
        EXPECT_EQ((FileLine{1, {cell}}.value(0, date).date()), QDate(2026, 3, 6)) << cell;
    for (const char *cell : {"", "  /  /  ", "00000000", "1900-01-01 00:00:00", "1899/12/30"})
        EXPECT_TRUE((FileLine{1, {cell}}.value(0, date).isBlank()));
    // Refused instead of guessed: 30 February does not exist, 01/02/03 leaves open which part is
    // the year, and 46382 is a bare number.
    for (const char *cell : {"2026/2/30", "03/06/2026", "01/02/03", "46382"})
        EXPECT_THROW((FileLine{1, {cell}}.value(0, date)), ImportError) << cell;
}

TEST_F(ImportFileTest, NamesWhatIsWrongAndStoresNothing) {
    const QByteArray good = "title\nA,\"two\nlines\",1,,0\n";
    const std::pair<QByteArray, const char *> cases[] = {
        {good + " ,name", "第4行第1欄：代號空白"},
        {good + "123456789012345678901", "第4行第1欄：代號「123456789012345678901」超過20個字元"},
        {good + "B\tC", "第4行第1欄：代號含有控制字元"},
        {good + "B,,12元", "第4行第3欄：「12元」不是數字"},
        {good + "B,,4710000000019", "第4行第3欄：「4710000000019」數字太大"},
        {good + "B,,1,明天", "第4行第4欄：「明天」不是日期"},
        {good + "B,,1,,1.5", "第4行第5欄：「1.5」不是整數"},
        {good + "B,name,1", "第4行第4欄：缺少此欄,每行須有5欄"},
        {good + "B,name,1,,0,800", "第4行第6欄：多出此欄"},
        {good + "4.7101E+12", "第4行第1欄：「4.7101E+12」是被試算表縮短的號碼"},
        {good + "B,\"open\n", "第4行的引號沒有結束"},
        {good + "B,\xA4\n", "第4行有無法辨識的字"},
        {"title\r\n\r\n", "沒有可匯入的資料"},
        {QByteArray("\xFF\xFE"
                    "A\0,\0",
                    6),
         "UTF-8"},
    };
    for (const auto &[file, told] : cases) {
        const QString problem = import(file, {"goodno", "goodname", "listprice", "datadate", "pairdis"});
        EXPECT_TRUE(problem.contains(told)) << told << " / " << problem.toStdString();
        // A is valid and comes before the fault, so finding it would mean that part of a refused
        // file was stored.
        EXPECT_FALSE(goods("A"));
    }
}

TEST_F(ImportFileTest, AColumnWithATitleMayStayUnused) {
    // Four titles stand over three fields, so the fourth column may hold anything. Cells beyond
    // the titles pass when empty, but the 800 in the fifth is refused.
    EXPECT_EQ(import("a,b,c,d\nB,茶,1,note,,\n", {"goodno", "goodname", "listprice"}), "");
    EXPECT_TRUE(import("a,b,c,d\nB,禮盒,1,200,800\n", {"goodno", "goodname", "listprice"}).contains("第5欄"));
    EXPECT_EQ(goods("B")["goodname"].text(), "茶");
}

TEST_F(ImportFileTest, ASavedZeroIsANumberButNoText) {
    // The third member holds faults by column. A 0 with the fault "no result" still serves as a
    // number, but not as a text.
    const FileLine line{1, {"0"}, {{0, "no result"}}};
    EXPECT_EQ(line.value(0, schema::N("price", 8, 2)).number(), 0);
    EXPECT_THROW(line.value(0, schema::C("name", 8)), ImportError);
    const FileLine error{1, {"#N/A"}, {{0, "no value"}}};
    EXPECT_THROW(error.value(0, schema::N("price", 8, 2)), ImportError);
}

TEST_F(ImportFileTest, CodesLoseTheirLeadingBlanksUnlessTheyAreOnFileWithThem) {
    shop.add("goods", {{"goodno", " A"}, {"gbarcode", " 471"}});
    // " A" is on file with its blank, so the line meets that record. " B" is not, and is stored as
    // B.
    EXPECT_EQ(import("-,-\n A, 471\n B,  472\n", {"goodno", "gbarcode"}), "");
    EXPECT_EQ(goods(" A")["gbarcode"].text(), " 471");
    EXPECT_EQ(goods("B")["gbarcode"].text(), "472");
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM goods").integer(), 2);

    RecordImport members(shop.store, "ctm", {"ctmno", "membno", "tel1"}, true);
    shop.store.write([&] { members.take({1, {"C1", " 880", " 27001234"}}); });
    EXPECT_TRUE(shop.store.readOne("SELECT id FROM ctm WHERE membno='880' AND tel1='27001234'"));
}

TEST_F(ImportFileTest, CanBeStopped) {
    int lines = 0;
    const auto count = [&](const FileLine &line) { lines += line.text(1) == "2"; };
    // The callback returns false from half of the file on. The reader may go a little beyond that
    // point, so the test accepts a range of lines.
    EXPECT_FALSE(readImportFile(fileOf(QByteArray("A\t2\n").repeated(5000)), {FileFormat::Tabs}, count,
                                [](double part) { return part < 0.5; }));
    EXPECT_GE(lines, 2500);
    EXPECT_LT(lines, 5000);
}
