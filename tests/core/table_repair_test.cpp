/*
 * Damages the headers of table and memo files in chosen bytes, runs the repair and reads the
 * result back. The low-level functions answer with a code: 0 if nothing was wrong, a negative one
 * if the file can't be repaired. fixTable() goes further: it counts the errors and tells the user
 * about them.
 */
#include "core/table_repair.h"
#include "store/formats/table_file.h"
#include "support/test_shop.h"

namespace {
struct TableRepairTest : testing::Test {
    TestShop shop;
    QString path = shop.folder.filePath("goods.dbf");

    /// A sound table of that many records, with bytes of its header overwritten.
    void write(int records, int at = 0, const QByteArray &bytes = {}) {
        writeTableFile(path, {schema::C("goodno", 49)}, Rows(records, Row{{"goodno", "A"}}));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.seek(at);
        file.write(bytes);
    }
    qint64 records() { return qint64(TableFile(path).read().size()); }
};
}

TEST_F(TableRepairTest, CountsTheRecordsOfTheFile) {
    // Bytes 4 to 7 hold the number of records, lowest byte first: 0x80 claims 128 where 100 exist.
    write(100, 4, QByteArray("\x80\0\0\0", 4)); // more than there are: the table can't be read
    EXPECT_THROW(records(), TableFileError);
    EXPECT_EQ(ufixdbf(path), 0x30);
    EXPECT_EQ(records(), 100);
    EXPECT_EQ(ufixdbf(path), 0);

    write(70000, 4, QByteArray(4, '\0'));
    EXPECT_EQ(ufixdbf(path), 0x30);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // 70000 is 0x00011170, written from the lowest byte up; a count of more than 65535 needs the
    // third byte.
    EXPECT_EQ(file.read(8).sliced(4), QByteArray("\x70\x11\x01\0", 4));
}

TEST_F(TableRepairTest, LeavesWhatItCannotRepair) {
    EXPECT_EQ(ufixdbf(shop.folder.filePath("none.dbf")), -2);
    write(1, 0, QByteArray(1, '\0'));
    EXPECT_EQ(ufixdbf(path), -12);
    // Each write() makes a new table, so the damages don't add up. A header length of 32 leaves no
    // room for a field, and the record length of 0 further down can't be divided by.
    write(1, 8, QByteArray("\x20\0", 2));
    EXPECT_EQ(ufixdbf(path), -13);
    write(1, 10, QByteArray(2, '\0'));
    EXPECT_EQ(ufixdbf(path), -13);
    // The record length is still 0 from above, yet -11 is expected: the size is checked before it.
    QFile::resize(path, 64);
    EXPECT_EQ(ufixdbf(path), -11);
}

TEST_F(TableRepairTest, CountsTheBlocksOfAMemoFile) {
    // The block size in bytes 6 and 7 is 64. 4160 bytes make 65 blocks exactly, 4100 make 64 and a
    // part, which is rounded up to 65 (0x41). Memo files store these numbers with the highest byte
    // first.
    for (int size : {4160, 4100}) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Truncate));
        file.write(QByteArray(6, '\0') + QByteArray("\0\x40", 2));
        file.resize(size);
        file.close();
        EXPECT_EQ(ufixfpt(path), 0);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_EQ(file.read(8), QByteArray("\0\0\0\x41\0\0\0\x40", 8)) << size;
    }
}

TEST_F(TableRepairTest, TellsTheStepsOfACheck) {
    // Two errors at once: the type in byte 0 is wiped, and byte 4 claims one record instead of
    // three.
    write(3, 0, QByteArray("\0\0\0\0\1", 5));
    EXPECT_EQ(fixTable(shop.messages, path, true, true), 2);
    EXPECT_EQ(shop.messages.last(), "S共修覆    2個錯誤,修覆完成");
    EXPECT_EQ(records(), 3);
    EXPECT_TRUE(QFile::exists(shop.folder.filePath("goods.FIX")));
    EXPECT_EQ(fixTable(shop.messages, path, false, true), 0);
    EXPECT_EQ(shop.messages.last(), "S檢查無誤,或無法修覆");
    // An empty path, with a callback that returns an empty one as well, ends in -1.
    EXPECT_EQ(fixTable(shop.messages, {}, false, true, [] { return QString(); }), -1);
}
