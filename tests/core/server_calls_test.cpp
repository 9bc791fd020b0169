#include "core/server_calls.h"
#include "support/test_shop.h"

namespace {
struct ServerCallsTest : testing::Test {
    TestShop shop;
    TestServer &office = shop.devices.headOffice;

    ServerCallsTest() {
        office.execute("CREATE TABLE st_goods (goodno text, size integer, goodname text, price numeric)");
        // The key of the first row carries trailing blanks and its price is NULL. The look-ups
        // below must still find it under A1 and read the price as zero.
        office.execute("INSERT INTO st_goods VALUES ('A1  ', 1, '紅茶', NULL), ('A1', 2, '大紅茶', 35.5)");
        shop.devices.server = office.connect({});
    }
};
}

TEST_F(ServerCallsTest, LooksUpByItsKeys) {
    EXPECT_EQ(getsqlname(shop, "st_goods", "goodname", {{"goodno", "A1"}}).text(), "紅茶");
    EXPECT_EQ(getsqlname(shop, "st_goods", "price", {{"goodno", "A1"}, {"size", 2}}).text(), "35.5");
    EXPECT_EQ(getsqlname(shop, "st_goods", "price", {{"goodno", "A1"}, {"size", 1}}).number(), Decimal());
    // The quotes belong to the value looked for; if they ended the string in the statement, the
    // condition would hold for every row and a name would come back.
    EXPECT_TRUE(getsqlname(shop, "st_goods", "goodname", {{"goodno", "' OR ''='"}}).isBlank());
    EXPECT_THROW(getsqlname(shop, "st_goods; DROP", "goodname", {{"goodno", "A1"}}), DeviceError);
    EXPECT_TRUE(shop.messages.asked.isEmpty());
}

TEST_F(ServerCallsTest, ALookUpTriesAgainUntilItsLimitOrTab) {
    office.down = true;
    shop.settings.set(Setting::sql_lookup_tries, 3);
    // A look-up that never got through returns one blank, not an empty text.
    EXPECT_EQ(getsqlname(shop, "st_goods", "goodname", {{"goodno", "A1"}}).text(), " ");
    // The same text is shown three times, so the number after # doesn't count the tries.
    EXPECT_EQ(shop.messages.asked, QStringList(3, "C遠端存取中.........#3"));

    office.down = false;
    shop.messages.asked.clear();
    shop.settings.set(Setting::sql_lookup_tries, 0);
    // With a limit of 0 no count ends the tries; the Tab key does, here after the fifth, although
    // the server is up again.
    shop.devices.tabAfter = 5;
    getsqlname(shop, "st_goods", "goodname", {{"goodno", "A1"}}, "price");
    EXPECT_EQ(shop.messages.asked, QStringList(5, "C遠端存取中.........#1"));
}

TEST_F(ServerCallsTest, TransactionsAreTriedTwentyTimes) {
    EXPECT_TRUE(sqlsettrans(shop, office, true) && sqlsetcomi(shop, office));
    EXPECT_TRUE(shop.messages.asked.isEmpty());
    office.refuses = "BEGIN";
    // Reset because the successful transaction above was counted too; the 20 below are then the
    // refused BEGINs alone.
    office.statements = 0;
    EXPECT_FALSE(sqlsettrans(shop, office, true));
    EXPECT_EQ(office.statements, 20);
    EXPECT_EQ(shop.messages.asked.first(), "C通道品質不良,請檢查通道<trans error>.....#    2");
    EXPECT_EQ(shop.messages.last(), "W通道連結不成功(Set Trans. Error),請重存");
}

TEST_F(ServerCallsTest, ListsEachServerOnce) {
    qputenv("COMPUTERNAME", "TILL1");
    shop.devices.browseServers = [](const QString &driver) {
        return driver == "SQL Server" ? "SERVER:Server={till1, HQ\\A,};UID:Login={x}"
                                      : "SERVER:Server={(LOCAL)}";
    };
    // (LOCAL) stands for this computer, so it becomes TILL1 and falls together with till1, which
    // is put in capitals. The empty entry after the last comma is dropped, and the list is sorted.
    EXPECT_EQ(GetSQLServersList(shop), QStringList({"HQ\\A", "TILL1"}));
    qunsetenv("COMPUTERNAME");
}

TEST_F(ServerCallsTest, AConnectionOfItsOwnSignsOnAsWhoIsSignedInOrIsQuietlyMissing) {
    shop.session.user = "amy";
    shop.devices.openServer = [&](const ServerLogin &login) {
        EXPECT_EQ(login.user + '/' + login.password + '@' + login.host + '/' + login.database,
                  "amy/pw@hq/db");
        return office.connect(login);
    };
    EXPECT_TRUE(getcnt(shop, "hq", "db", "pw"));
    office.down = true;
    EXPECT_FALSE(getcnt(shop, "hq", "db", "pw"));
    // Nothing was shown, neither for the connection that opened nor for the failed one; the caller
    // has to look at the result.
    EXPECT_TRUE(shop.messages.asked.isEmpty());
}
