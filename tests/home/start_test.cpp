/*
 * Calls startShop on shops in different conditions and checks whether it lets the program go on
 * and what it says. The answers are queued in the shop's messages before the call, and a window
 * that the start brings up is handled through inDialog. Where the test is not about missing
 * settings, createFirstAccount prepares them first.
 */
#include "core/accounts.h"
#include "home/maintenance_window.h"
#include "home/start.h"
#include "support/test_desk.h"
#include <QLineEdit>
#include <QPushButton>

TEST(StartTest, TellsWhichPasswordsAreLostWithTheKeyFile) {
    TestDesk test;
    TestShop &shop = test.shop;
    shop.settings.set(Setting::sms_password, "secret");
    createFirstAccount(shop.settings, "boss", "secret");
    EXPECT_TRUE(startShop(test.desk));
    EXPECT_TRUE(shop.messages.asked.isEmpty());

    ASSERT_TRUE(QFile::remove(shop.folder.filePath("sysinit.key")));
    // Reads the settings again from the folder, now without the key file. The start still
    // succeeds, but names the password that can no longer be read.
    shop.settings = Settings(shop.folder.path());
    EXPECT_TRUE(startShop(test.desk));
    EXPECT_TRUE(shop.messages.last().contains("sms_password")) << shop.messages.last().toStdString();
}

TEST(StartTest, ANewVersionUpgradesTheDataButTakesNoCommandsFromWhoeverSitsThere) {
    TestDesk test;
    TestShop &shop = test.shop;
    addMaintenanceWindow(test.windows);
    shop.presence.enter();
    shop.add("goods", {{"goodno", "A01"}});
    createFirstAccount(shop.settings, "boss", "secret");
    shop.settings.set(Setting::sys_version_reindex, '0');
    shop.settings.setNamed("oldverno", "older");
    shop.messages.answers = {Answer::Yes};
    inDialog([](QWidget &window) {
        auto *command = window.findChild<QLineEdit *>("Getkey1");
        command->selectAll();
        QTest::keyClicks(command, "@DELETE FROM goods");
        EXPECT_EQ(command->text(), "BAK\\");
        EXPECT_FALSE(window.findChild<QPushButton *>("samples"));
        window.findChild<QPushButton *>("Scmdbtn3")->click();
    });
    EXPECT_TRUE(startShop(test.desk));
    // This message is followed by others, so it is looked for among everything asked instead of as
    // the last one.
    EXPECT_TRUE(shop.messages.asked.contains("S資料結構更新完成"));
    EXPECT_TRUE(shop.messages.last().startsWith("S版本已更新為"));
    EXPECT_TRUE(shop.store.find("goods", "goodno", "A01"));
}

TEST(StartTest, SaysNothingOfACallerBoxThatNobodyHasAskedYet) {
    TestDesk test;
    test.shop.settings.set(Setting::cid_enabled, true);
    createFirstAccount(test.shop.settings, "boss", "secret");
    EXPECT_TRUE(startShop(test.desk));
    EXPECT_EQ(test.shop.messages.asked, QStringList());
}

TEST(StartTest, AsksBeforeAShopWithSalesStartsWithoutItsSettings) {
    TestDesk test;
    TestShop &shop = test.shop;
    // An account alone does not make the shop one with sales; the row in outp below does, and then
    // No stops the start.
    shop.add("usermark", {{"logno", "amy"}});
    EXPECT_TRUE(startShop(test.desk)) << "a new one has none";
    shop.add("outp", {{"tradeno", "1"}});
    shop.messages.answers = {Answer::No};
    EXPECT_FALSE(startShop(test.desk));
    EXPECT_TRUE(shop.messages.last().startsWith("N店裡已有銷貨資料,但找不到參數設定檔"));
}
