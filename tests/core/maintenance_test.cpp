#include "base/secret.h"
#include "core/maintenance.h"
#include "store/table_file.h"
#include "support/test_shop.h"

namespace {
struct MaintenanceTest : testing::Test {
    TestShop shop;
    QString old = shop.folder.filePath("old"); ///< data folder of an older program

    MaintenanceTest() {
        EXPECT_TRUE(shop.presence.enter());
        shop.add("goods", {{"goodno", "A01"}, {"goodname", "鳳梨酥"}, {"listprice", Decimal::from(u"35.5")}});
        shop.add("goods", {{"goodno", "A02"}, {"goodname", "茶"}});
        QDir().mkpath(old);
    }
    int goods() { return int(shop.store.readValue("SELECT count(*) FROM goods").integer()); }
    void write(const char *name, const char *table, const Rows &rows) {
        writeTableFile(old + '/' + name, schema::table(table)->fields, rows);
    }
    void upgrade(const QString &source) {
        maintenance::upgrade(shop, source, [] {});
    }
    std::string refusalOf(const QString &source) {
        try {
            upgrade(source);
        } catch (const std::exception &error) {
            return error.what();
        }
        return "no error";
    }
};
}

TEST_F(MaintenanceTest, AnUpgradeCarriesAllRowsIntoTheNewStructure) {
    shop.store.write([&] { // as an older version made it
        shop.store.execute("ALTER TABLE goods ADD COLUMN colour TEXT NOT NULL DEFAULT 'red'");
        shop.store.execute("ALTER TABLE goods DROP COLUMN promdis");
        shop.store.execute("DELETE FROM goods WHERE goodno='A02'");
    });
    shop.add("stock", {{"stno", "W1"}});
    int tables = 0;
    maintenance::upgrade(shop, "bak\\", [] {}, {.advance = [&](int done, int) { tables = done; }});
    EXPECT_EQ(tables, 37);
    const Row row = shop.store.find("goods", "goodno", "A01");
    EXPECT_EQ(row["listprice"].number().text(), "35.5");
    EXPECT_TRUE(row.has("promdis"));
    EXPECT_FALSE(row.has("colour"));
    EXPECT_TRUE(shop.store.find("stock", "stno", "W1"));
}

TEST_F(MaintenanceTest, EveryUpgradeLeavesTwoCopiesOfTheData) {
    upgrade("NEW");
    EXPECT_EQ(goods(), 0);
    for (const char *folder : {"bak", "bak/20260316_100000"}) {
        Store copy(shop.folder.filePath(folder) + "/zaradido.db");
        EXPECT_EQ(copy.read("SELECT * FROM goods").size(), 2u) << folder;
    }
    upgrade(shop.folder.filePath("bak/20260316_100000"));
    EXPECT_EQ(goods(), 2) << "the way back";
}

TEST_F(MaintenanceTest, TakesOverTheTableFilesOfAnOlderProgram) {
    write("GOODS.DBF", "goods", {Row{{"goodno", "B01"}, {"goodname", "珍珠奶茶"}, {"listprice", 60}}});
    write("usermark.dbf", "usermark", {Row{{"logno", "S01"}, {"logid", "Abc123"}}});
    write("OUTP.DBF", "outp",
          {Row{{"tradeno", "S00002"}, {"rem", "first"}}, Row{{"tradeno", "S00001"}},
           Row{{"tradeno", "S00002"}}});
    EXPECT_NE(refusalOf(old).find("OUTP 第 3 筆: 編號重複 (S00002)"), std::string::npos);
    EXPECT_EQ(goods(), 2) << "a failed upgrade changes nothing";

    EXPECT_EQ(maintenance::removeDuplicateSales(old), 1);
    upgrade(old);
    EXPECT_EQ(shop.store.find("goods", "goodno", "B01")["goodname"].text(), "珍珠奶茶");
    EXPECT_EQ(goods(), 1);
    const Rows sales = shop.store.read("SELECT * FROM outp ORDER BY id");
    ASSERT_EQ(sales.size(), 2u);
    EXPECT_EQ(sales[0]["tradeno"].text(), "S00001");
    EXPECT_EQ(sales[1]["rem"].text(), "first");
    const QString password = shop.store.find("usermark", "logno", "S01")["logid"].text();
    EXPECT_TRUE(secret::passwordMatches("Abc123", password));
}

TEST_F(MaintenanceTest, ANewShopTakesOverTheTableFilesBesideItsData) {
    const QString file = shop.folder.filePath("data/STOCK.DBF");
    writeTableFile(file, schema::table("stock")->fields, {Row{{"stno", "W1"}}});
    upgrade("BAK\\");
    EXPECT_EQ(goods(), 2) << "this one has data already";
    upgrade("NEW");
    shop.add("usermark", {{"logno", "boss"}});
    upgrade("BAK\\");
    EXPECT_TRUE(shop.store.find("stock", "stno", "W1"));
}

TEST_F(MaintenanceTest, RefusesBeforeItTouchesAnything) {
    EXPECT_NE(refusalOf(old).find("沒有資料表"), std::string::npos);
    Presence other(shop.folder.filePath("data"));
    ASSERT_TRUE(other.enter());
    EXPECT_THROW(upgrade("BAK\\"), maintenance::InUse);
    EXPECT_THROW(maintenance::run(shop, "ZAP"), maintenance::InUse);
    EXPECT_EQ(goods(), 2);
    EXPECT_FALSE(QDir(shop.folder.filePath("bak")).exists());
}

TEST_F(MaintenanceTest, ARunMayEmptyTablesOrChangeOne) {
    maintenance::run(shop, "#goods@DELETE FROM goods"); // tables are named in upper case
    maintenance::run(shop, "zap");
    EXPECT_EQ(goods(), 2);
    maintenance::run(shop, "#GOODS@UPDATE goods SET listprice = listprice + 1 WHERE goodno = 'A01'");
    EXPECT_EQ(shop.store.find("goods", "goodno", "A01")["listprice"].number().text(), "36.5");
    maintenance::run(shop, "ZAP");
    EXPECT_EQ(goods(), 0);
}
