/*
 * Tests dbf tables and their fpt memo files. TableFile checks the structure when it is constructed
 * and returns the records with read(); writeTableFile creates a table, refillTableFile exchanges
 * the records of an existing one, and appendByName stores a table's records in the fields of the
 * same name. Damage is made by changing bytes in copies or in tables just written. A table that
 * cannot be read whole throws TableFileError, while lesser faults are told to a callback and
 * reading goes on.
 */
#include "store/formats/append.h"
#include "store/formats/table_file.h"
#include "support/source_file.h"
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
/// Tables written by another program.
QString sample(const char *name) { return sourceFile("tests/store/formats/files/") + name; }

struct TableFileTest : testing::Test {
    QTemporaryDir folder;
    QString path(const char *name) const { return folder.filePath(name); }

    /// A damaged copy: the byte at `at` changed, or cut there when `byte` is -1.
    QString damaged(qint64 at, int byte) {
        // QFile::copy does not overwrite, so without this a second call in the same test would
        // damage the copy that is already damaged.
        QFile::remove(path("bad.dbf"));
        QFile::copy(sample("old.dbf"), path("bad.dbf"));
        QFile::copy(sample("old.fpt"), path("bad.fpt"));
        QFile file(path("bad.dbf"));
        EXPECT_TRUE(file.open(QIODevice::ReadWrite));
        if (byte < 0)
            file.resize(at);
        else
            file.seek(at), file.putChar(char(byte));
        // The file closes when the function returns, which writes out the changed byte before the
        // caller opens the path.
        return path("bad.dbf");
    }

    // Other exceptions pass through and fail the test. The "no error" at the end contains none of
    // the expected texts, so a missing refusal fails too.
    QString errorOf(const std::function<void()> &action) {
        try {
            action();
        } catch (const TableFileError &error) {
            return QString::fromUtf8(error.what());
        }
        return "no error";
    }
};
}

TEST_F(TableFileTest, ReadsTablesOfOtherPrograms) {
    const Rows rows = TableFile(sample("old.dbf")).read();
    ASSERT_EQ(rows.size(), 2u) << "without the deleted record";
    EXPECT_EQ(rows[0]["goodno"].text(), "A01");
    EXPECT_EQ(rows[0]["goodname"].text(), "鳳梨酥禮盒");
    EXPECT_EQ(rows[0]["listprice"].number().text(), "1234.5");
    EXPECT_EQ(rows[0]["pairdis"].integer(), -7);
    EXPECT_EQ(rows[0]["datadate"].date(), QDate(2026, 2, 28));
    EXPECT_EQ(rows[0]["rem"].text(), "第一行\r\n第二行 功蓋許 " + QString(60, u'茶'));
    EXPECT_FALSE(rows[0].has("photo"));
    for (int i = 1; i < rows[1].size(); ++i) EXPECT_TRUE(rows[1].at(i).isBlank()) << rows[1].name(i);

    const Rows older = TableFile(sample("older.dbf")).read();
    ASSERT_EQ(older.size(), 1u);
    EXPECT_EQ(older[0]["sno"].text(), "一二三");
    EXPECT_EQ(older[0]["qty"].number().text(), "-3.25");
    EXPECT_EQ(older[0]["rem"].text(), "備註");
}

TEST_F(TableFileTest, RefusesWhatItCannotReadWhole) {
    EXPECT_TRUE(errorOf([&] { TableFile(path("none.dbf")); }).contains("無法開啟"));
    EXPECT_TRUE(errorOf([&] { TableFile(damaged(20, -1)); }).contains("不是資料表"));
    // The 3 records include the deleted one that read() leaves out.
    EXPECT_TRUE(errorOf([&] { TableFile(damaged(700, -1)); }).contains("應有 3 筆，只有 1 筆"));
    // The header and each field description take 32 bytes, and byte 16 of a description is the
    // field's length. This changes the length of the first field, the next line that of the
    // fourth.
    EXPECT_TRUE(errorOf([&] { TableFile(damaged(32 + 16, 200)); }).contains("欄位定義損壞"));
    EXPECT_TRUE(errorOf([&] { TableFile(damaged(4 * 32 + 16, 1)); }).contains("欄位定義損壞"))
        << "a short integer";
    const QString alone = damaged(0, 0x30);
    // A missing memo file must be noticed when the table is opened, not only when a memo is read.
    QFile::remove(path("bad.fpt"));
    EXPECT_TRUE(errorOf([&] { TableFile{alone}; }).contains("備註檔"));
}

TEST_F(TableFileTest, RecordsBeyondTheCountAreToldUnlessTheyLieBehindTheEndMark) {
    for (const bool ended : {false, true}) {
        writeTableFile(path("few.dbf"), {schema::C("stno", 4)}, Rows(3, Row{{"stno", "W1"}}));
        QFile file(path("few.dbf"));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite | QIODevice::Unbuffered));
        // Finds the start of the third record: the blank before W1 is its deletion mark. Byte 4 of
        // the header is the lowest byte of the record count, which goes from 3 to 2. Writing 0x1A
        // over the blank turns it into the end mark, so the record behind it is ignored in
        // silence. With the blank kept, the record is counted and told once.
        const qint64 third = file.readAll().lastIndexOf(" W1");
        ASSERT_TRUE(file.seek(4) && file.putChar(2) && file.seek(third) && file.putChar(ended ? 0x1A : ' '));
        int told = 0;
        EXPECT_EQ(TableFile(file.fileName(), [&](const Blemish &) { ++told; }).livingCount(), ended ? 2 : 3);
        EXPECT_EQ(told, ended ? 0 : 1);
    }
}

TEST_F(TableFileTest, ARecordOfZerosIsToldOnce) {
    using schema::N;
    writeTableFile(path("zeros.dbf"), {N("cost", 8, 0), N("price", 8, 0)}, {Row{{"cost", 1}, {"price", 2}}});
    QFile file(path("zeros.dbf"));
    // A record is 17 bytes long, 1 for the deletion mark and 8 for each field. With the end mark
    // after it, it starts 18 bytes before the end of the file.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(file.size() - 18));
    file.write(QByteArray(17, '\0'));
    file.close();
    int told = 0;
    const Rows rows = TableFile(file.fileName(), [&](const Blemish &) { ++told; }).read();
    EXPECT_EQ(rows.at(0)["price"].number(), 0);
    // Both fields are zeros, yet the callback is called for the record and not for each field.
    EXPECT_EQ(told, 1);
}

TEST_F(TableFileTest, WritesWhatItReads) {
    TableFile old(sample("old.dbf"));
    const Rows rows = old.read();
    // The fields come from the old table, so the new one has the same names, types and widths and
    // the values can be compared by position.
    writeTableFile(path("new.dbf"), old.fields(), rows);
    const Rows again = TableFile(path("new.dbf")).read();
    ASSERT_EQ(again.size(), rows.size());
    for (size_t i = 0; i < rows.size(); ++i)
        for (int at = 0; at < rows[i].size(); ++at)
            EXPECT_EQ(again[i].at(at), rows[i].at(at)) << rows[i].name(at);
}

TEST_F(TableFileTest, RefillsATableThatAnotherProgramReads) {
    // PkNo is declared in mixed case but filled and read as pkno, so the case of a name must not
    // matter.
    const std::vector<schema::Field> fields{schema::C("goodname2", 100), schema::N("tradeqty", 13, 3),
                                            schema::I("PkNo")};
    const auto line = [](const char *name, int number) {
        return Row{{"goodname2", name}, {"tradeqty", Decimal(2)}, {"pkno", number}};
    };
    writeTableFile(path("lines.dbf"), fields, {line("茶", 1)});
    // Opened before the refills. If one of them put a new file in the old one's place, this handle
    // would still show the size of the old file.
    QFile reader(path("lines.dbf"));
    ASSERT_TRUE(reader.open(QIODevice::ReadOnly | QIODevice::Unbuffered));
    refillTableFile(path("lines.dbf"), {line("茶", 1), line("咖啡", 2), line("牛奶", 3)});
    EXPECT_EQ(TableFile(path("lines.dbf")).read().size(), 3u);
    // Fewer records than before, so the file has to shrink as well.
    refillTableFile(path("lines.dbf"), {line("果汁", 4)});
    const Rows rows = TableFile(path("lines.dbf")).read();
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_EQ(rows[0]["goodname2"].text(), "果汁");
    EXPECT_EQ(rows[0]["pkno"].integer(), 4);
    EXPECT_EQ(reader.size(), QFileInfo(path("lines.dbf")).size())
        << "the same file, for those who have it open";
}

TEST_F(TableFileTest, AppendsByName) {
    Store store(path("shop.db"));
    // The field types follow the values of the first row alone: text becomes a field of 12
    // characters, everything else a number of 8 digits. Further rows therefore have to fit the
    // first.
    const auto append = [&](const Rows &rows) {
        std::vector<schema::Field> fields;
        for (int i = 0; i < rows[0].size(); ++i) {
            const char *name = rows[0].name(i).c_str();
            fields.push_back(rows[0].at(i).kind() == Value::Kind::Text ? schema::C(name, 12)
                                                                       : schema::N(name, 8, 0));
        }
        writeTableFile(path("goods.dbf"), fields, rows);
        TableFile file(path("goods.dbf"));
        qint64 count = 0;
        store.write([&] { count = appendByName(file, store, "goods"); });
        return count;
    };
    TableFile old(sample("old.dbf"));
    store.write([&] { EXPECT_EQ(appendByName(old, store, "goods"), 2); });
    EXPECT_EQ(store.find("goods", "goodno", "A01")["listprice"].number().text(), "1234.5");

    // Values are converted to the type of the field in the store: the number 4710 becomes a code,
    // and the texts become a price and a date.
    EXPECT_EQ(
        append({Row{
            {"goodno", Decimal(4710)}, {"listprice", "1,250.5"}, {"datadate", "20260131"}, {"size9", "x"}}}),
        1);
    const Row row = store.find("goods", "goodno", "4710");
    EXPECT_EQ(row["listprice"].number().text(), "1250.5");
    EXPECT_EQ(row["datadate"].date(), QDate(2026, 1, 31));
    // 1900-01-01 counts as no date and is stored blank.
    append({Row{{"goodno", "4711"}, {"datadate", "19000101"}}});
    EXPECT_TRUE(store.find("goods", "goodno", "4711")["datadate"].isBlank());

    // The first record is good and the second is not. Both are appended in one write, so the
    // failure must take B01 back as well.
    const Row good{{"goodno", "B01"}, {"listprice", "10"}};
    EXPECT_EQ(errorOf([&] {
                  append({good, Row{{"goodno", "B02"}, {"listprice", "十元"}}});
              }),
              "goods.dbf 第 2 筆 欄位 listprice: 內容「十元」不是數字");
    EXPECT_TRUE(errorOf([&] { append({Row{{"goodno", "B03"}, {"stopmark", 12}}}); }).contains("stopmark"));
    EXPECT_FALSE(store.find("goods", "goodno", "B01")) << "a failed append leaves nothing";
}

TEST(TableFile, ReadsANumberThatIsWrittenWithAnExponent) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("a.dbf"));
    // 999999 fills the field completely and is easy to find in the file. The 1.5E+7 written over
    // it also has six characters, so no other byte moves, though its value of 15000000 has more
    // digits than the field is wide.
    writeTableFile(file.fileName(), {schema::N("amount", 6, 0)}, {{{"amount", 999999}}});
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(file.readAll().indexOf("999999")));
    file.write("1.5E+7");
    file.close();
    EXPECT_EQ(TableFile(file.fileName()).read().at(0)["amount"].text(), "15000000");
}
