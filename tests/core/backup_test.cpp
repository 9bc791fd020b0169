#include "core/backup.h"
#include "store/presence.h"
#include "support/test_outside.h"
#include "support/test_shop.h"

namespace {
struct BackupTest : testing::Test {
    TestShop shop;
    const QString root = shop.folder.filePath("NV_BACK/DO_DER60");

    BackupTest() {
        for (const char *folder : {"jpg", "rpt", "prg"}) shop.folder.mkpath(folder);
        write("rpt/receipt.json", "{}");
        write("jpg/tea.jpg", "picture");
        shop.settings.save();
        shop.add("goods", {{"goodno", "A01"}});
    }
    void write(const QString &name, const QByteArray &text) { writeFile(shop.folder.filePath(name), text); }
    qint64 goodsIn(int day) {
        Store copy(QString("%1/%2/data/%3").arg(root).arg(day).arg(QFileInfo(shop.store.file()).fileName()));
        return copy.readValue("SELECT count(*) FROM goods").integer();
    }
};
}

TEST_F(BackupTest, ReplacesTheCopyOfTheWeekBefore) {
    shop.messages.answers = {Answer::Yes};
    EXPECT_TRUE(backup7(shop)); // a Monday
    EXPECT_EQ(shop.messages.last(), "S備份完成,請離開系統,重新進入!");
    EXPECT_EQ(goodsIn(1), 1);
    EXPECT_TRUE(QFile::exists(root + "/1/rpt/receipt.json"));
    EXPECT_TRUE(QFile::exists(root + "/1/jpg/tea.jpg"));
    EXPECT_TRUE(QFile::exists(root + "/1/sysinit.ovl"));
    EXPECT_TRUE(QDir(root + "/7").exists());

    QFile::remove(shop.folder.filePath("rpt/receipt.json"));
    QFile::remove(shop.folder.filePath("jpg/tea.jpg"));
    QDir().mkpath(root + "/1/rpt/mine");
    writeFile(root + "/1/sysinit-till2.ovl", "{}");
    shop.add("goods", {{"goodno", "A02"}});
    EXPECT_TRUE(backup7(shop));
    EXPECT_EQ(goodsIn(1), 2);
    EXPECT_FALSE(QFile::exists(root + "/1/rpt/receipt.json"));
    EXPECT_TRUE(QDir(root + "/1/rpt/mine").exists()) << "somebody's own folder";
    EXPECT_TRUE(QFile::exists(root + "/1/jpg/tea.jpg")) << "of a station that has the pictures";
    EXPECT_EQ(QDir(root + "/1").entryList({"sysinit*"}).size(), 3) << "of this till, twice, and of the other";
    EXPECT_EQ(QDir(root).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(), 7);
}

TEST_F(BackupTest, KeepsTheOldCopyWhenTheNewOneFails) {
    shop.messages.answers = {Answer::Yes};
    backup7(shop);
    shop.add("goods", {{"goodno", "A02"}});
    shop.folder.rmdir("prg");
    EXPECT_TRUE(backup7(shop));
    EXPECT_TRUE(shop.messages.last().startsWith("W備份失敗"));
    EXPECT_EQ(goodsIn(1), 1);
    EXPECT_TRUE(QFile::exists(root + "/1/rpt/receipt.json"));
}

TEST_F(BackupTest, BeginsNothingWithoutDriveOrConsent) {
    shop.settings.setNamed("bkdisk", "Q");
    EXPECT_FALSE(backup7(shop));
    EXPECT_EQ(shop.messages.last(), "S 設定備份磁碟不存在,請檢查設定");
    shop.folder.mkpath("Q:");
    shop.settings.setNamed("bkdir", "nightly copies\\");
    shop.messages.answers = {Answer::No, Answer::Yes};
    EXPECT_FALSE(backup7(shop));
    EXPECT_TRUE(QDir(shop.folder.filePath("Q:")).isEmpty());
    EXPECT_TRUE(backup7(shop));
    EXPECT_TRUE(QDir(shop.folder.filePath("Q:/nightly copies/DO_DER60/1/data")).exists());
}

TEST_F(BackupTest, AsksBeforeOthersHaveToWait) {
    Presence other(shop.folder.filePath("data"));
    ASSERT_TRUE(other.enter());
    shop.messages.answers = {Answer::No};
    EXPECT_FALSE(backup7(shop));
    EXPECT_TRUE(shop.messages.last().startsWith("Y其他工作站"));
}

TEST_F(BackupTest, OneStationAtATimeBacksUp) {
    const Turn other(shop.folder.filePath("data"), "backup.lock");
    ASSERT_TRUE(other);
    EXPECT_FALSE(backup7(shop));
    EXPECT_TRUE(shop.messages.last().startsWith("S其他工作站正在備份"));
}

TEST_F(BackupTest, AnEmptyShopReplacesNoFilledCopyUnasked) {
    shop.messages.answers = {Answer::Yes, Answer::No, Answer::Yes};
    backup7(shop);
    shop.store.write([&] { shop.store.execute("DELETE FROM goods"); });
    EXPECT_FALSE(backup7(shop));
    EXPECT_EQ(goodsIn(1), 1);
    EXPECT_TRUE(backup7(shop));
    EXPECT_EQ(goodsIn(1), 0);
}
