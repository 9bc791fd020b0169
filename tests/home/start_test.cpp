#include "core/accounts.h"
#include "home/start.h"
#include "support/test_desk.h"

TEST(StartTest, TellsWhichPasswordsAreLostWithTheKeyFile) {
    TestDesk test;
    TestShop &shop = test.shop;
    shop.settings.set(Setting::sms_password, "secret");
    createFirstAccount(shop.settings, "boss", "secret");
    EXPECT_TRUE(startShop(test.desk));
    EXPECT_TRUE(shop.messages.asked.isEmpty());

    ASSERT_TRUE(QFile::remove(shop.folder.filePath("sysinit.key")));
    shop.settings = Settings(shop.folder.path());
    EXPECT_TRUE(startShop(test.desk));
    EXPECT_TRUE(shop.messages.last().contains("sms_password")) << shop.messages.last().toStdString();
}

TEST(StartTest, SaysNothingOfACallerBoxThatNobodyHasAskedYet) {
    TestDesk test;
    test.shop.settings.set(Setting::cid_enabled, true);
    createFirstAccount(test.shop.settings, "boss", "secret");
    EXPECT_TRUE(startShop(test.desk));
    EXPECT_EQ(test.shop.messages.asked, QStringList());
}
