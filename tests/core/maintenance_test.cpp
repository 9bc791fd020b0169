#include "base/secret.h"
#include "core/maintenance.h"
#include "store/formats/table_file.h"
#include "support/test_shop.h"
#include <filesystem>

namespace {
struct MaintenanceTest : testing::Test {
    TestShop shop;
    QString old = shop.folder.filePath("old"); ///< a data folder of .DBF files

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
    shop.store.write([&] { // as an older version made it, and another program added to it
        shop.store.execute("ALTER TABLE goods ADD COLUMN colour TEXT NOT NULL DEFAULT 'red'");
        shop.store.execute("ALTER TABLE goods ADD COLUMN [order] INTEGER");
        shop.store.execute("UPDATE goods SET colour='blue', [order]=5");
        shop.store.execute("ALTER TABLE goods DROP COLUMN promdis");
        shop.store.execute("DELETE FROM goods WHERE goodno='A02'");
    });
    shop.add("stock", {{"stno", "W1"}});
    upgrade("bak\\");
    const Row row = shop.store.find("goods", "goodno", "A01");
    EXPECT_EQ(row["listprice"].number().text(), "35.5");
    EXPECT_TRUE(row.has("promdis"));
    EXPECT_FALSE(row.has("colour"));
    EXPECT_EQ(shop.store.readValue("SELECT colour || [order] FROM goods").text(), "blue5");
    EXPECT_TRUE(shop.store.find("stock", "stno", "W1"));
}

TEST_F(MaintenanceTest, EveryUpgradeLeavesTwoCopiesOfTheData) {
    upgrade("NEW");
    EXPECT_EQ(goods(), 0);
    for (const char *folder : {"bak", "bak/20260316_100000"}) {
        Store copy(shop.folder.filePath(folder) + "/zaradido.db");
        EXPECT_EQ(copy.read("SELECT * FROM goods").size(), 2u) << folder;
    }
    upgrade("BAK\\20260316_100000");
    EXPECT_EQ(goods(), 2) << "the way back";
}

TEST_F(MaintenanceTest, TakesOverTheTableFilesOfAnOlderProgram) {
    write("GOODS.DBF", "goods", {Row{{"goodno", "B01"}, {"goodname", "珍珠奶茶"}, {"listprice", 60}}});
    write("usermark.dbf", "usermark", {Row{{"logno", "S01"}, {"logid", "Abc123"}}});
    write("OUTP.DBF", "outp",
          {Row{{"tradeno", "S00002"}, {"rem", "first"}}, Row{{"tradeno", "S00001"}},
           Row{{"tradeno", "S00002"}}});
    write("../GEAN13.DBF", "gean13", {Row{{"eanno", "200000000041"}}});
    write("../STOCK.DBF", "stock", {Row{{"stno", "stray"}}});
    EXPECT_EQ(maintenance::removeDuplicateSales(old), 1);
    upgrade(old);
    EXPECT_TRUE(shop.store.find("gean13", "eanno", "200000000041"));
    EXPECT_FALSE(shop.store.find("stock", "stno", "stray"));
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
    EXPECT_FALSE(maintenance::run(shop, "ZAP", {.agrees = [](const auto &) { return false; }}));
    EXPECT_EQ(goods(), 2);
    EXPECT_TRUE(maintenance::run(shop, "ZAP"));
    EXPECT_EQ(goods(), 0);
    EXPECT_EQ(Store(shop.folder.filePath("bak/zaradido.db")).read("SELECT * FROM goods").size(), 2u);
}

TEST_F(MaintenanceTest, TakesWhatIsReadableAndListsEveryRepair) {
    using namespace schema;
    const auto patch = [&](const char *name, const QByteArray &from, const QByteArray &to) {
        QFile file(old + '/' + name);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        const qsizetype at = file.readAll().lastIndexOf(from);
        ASSERT_TRUE(at >= 0 && file.seek(at)) << from.data();
        file.write(to);
    };
    const auto sale = [](const char *number, qint64 total, const char *memo) {
        return Row{
            {"tradeno", number}, {"tradedate", QDate(2025, 2, 10)}, {"tamount", total}, {"kindrem", memo}};
    };
    writeTableFile(old + "/outp.dbf", {C("tradeno", 10), D("tradedate"), N("tamount", 13, 0), M("kindrem")},
                   {sale("S1", 111, "first"), sale("S1", 5, ""), sale("S3", 333, ""), sale("S4", 444, ""),
                    sale("S5", 5555555555555, ""), sale("S6", 666, QByteArray(200, 'x'))});
    patch("outp.dbf", "333", QByteArray("33\0", 3));
    patch("outp.dbf", "444", "***");
    patch("outp.dbf", "20250210", "20250230");
    QFile::resize(old + "/outp.fpt", QFileInfo(old + "/outp.fpt").size() - 128);
    QFile::rename(old + "/outp.fpt", old + "/OUTP.FPT");
    const Row line{{"tradeno", "S1"}, {"pkno", 1}};
    write("OPITEM.DBF", "opitem", {line, line});
    writeTableFile(old + "/STOCK.DBF", {C("stno", 20)},
                   {Row{{"stno", "WAREHOUSE ONE"}}, Row{{"stno", "W2"}}});
    QFile::resize(old + "/STOCK.DBF", QFileInfo(old + "/STOCK.DBF").size() - 5);
    writeTableFile(old + "/CTM.DBF", {C("ctmno", 10), M("rem")}, {Row{{"ctmno", "C1"}, {"rem", "lost"}}});
    QFile::remove(old + "/CTM.FPT");
    QFile(old + "/GOODS.DBF").open(QIODevice::WriteOnly);

    const auto repairs = maintenance::upgrade(shop, old, [] {});
    ASSERT_TRUE(repairs);
    QStringList places;
    for (const Blemish &each : repairs->list)
        places << QString("%1 %2 %3").arg(each.table).arg(each.record).arg(each.field).trimmed();
    places.sort();
    EXPECT_EQ(places.join(", "),
              "CTM 0, GOODS 0, OPITEM 2, OUTP 2, OUTP 3 tamount, OUTP 4 tamount, OUTP 5 tamount, "
              "OUTP 6 kindrem, OUTP 6 tradedate, STOCK 0, STOCK 1 stno");
    const auto column = [&](const char *sql) {
        QStringList texts;
        for (const Row &row : shop.store.read(sql)) texts << row.at(0).text();
        return texts.join(' ');
    };
    EXPECT_EQ(column("SELECT tamount FROM outp ORDER BY id"), "111 33 0 0 666");
    EXPECT_EQ(column("SELECT kindrem FROM outp WHERE kindrem <> ''"), "first");
    EXPECT_EQ(column("SELECT tradeno FROM opitem"), "S1");
    EXPECT_EQ(column("SELECT ctmno FROM ctm"), "C1");
    QFile list(repairs->file);
    ASSERT_TRUE(list.open(QIODevice::ReadOnly));
    EXPECT_TRUE(
        QString(list.readAll()).contains("OUTP 第 5 筆 欄位 tamount: 內容「5555555555555」超過欄位寬度"));
}

TEST_F(MaintenanceTest, ATakeoverThatIsDeclinedOrStoppedLeavesNoTrace) {
    write("STOCK.DBF", "stock", Rows(2000, Row{{"stno", "W1"}}));
    shop.folder.mkpath("bak/20260101_090000.part"); // of a copy that was killed
    maintenance::Comparison shown;
    const auto decline = [&](const maintenance::Comparison &comparison) { return shown = comparison, false; };
    EXPECT_FALSE(maintenance::upgrade(shop, old, [] {}, {.agrees = decline}));
    for (const auto &[name, now, coming] : shown.tables) {
        EXPECT_EQ(now, name == QString("goods") ? 2 : 0) << name;
        EXPECT_EQ(coming, name == QString("stock") ? std::optional<qint64>(2000) : std::nullopt) << name;
    }
    EXPECT_FALSE(shown.tables.empty());

    double reached = 0;
    EXPECT_FALSE(maintenance::upgrade(shop, old, [] {},
                                      {.going = [&](double done) { return (reached = done) < 0.5; }}));
    EXPECT_EQ(reached, 0.5) << "within one table";
    EXPECT_EQ(goods(), 2);
    EXPECT_EQ(QDir(shop.folder.filePath("bak")).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList());
}

TEST_F(MaintenanceTest, TellsThatTheSampleIsLoadedWhenItsSettingsCantBeSaved) {
    shop.settings.save();
    const auto load = [&] {
        QFile::remove(shop.folder.filePath("sysinit.ovl"));
        shop.folder.mkpath("sysinit.ovl/taken"); // nothing can take the place of a folder
    };
    try {
        maintenance::upgrade(shop, "SMP\\", load);
        FAIL() << "the settings were saved";
    } catch (const Refusal &refusal) {
        EXPECT_TRUE(refusal.text().startsWith("W範例資料已載入")) << refusal.what();
    }
    EXPECT_EQ(goods(), 0);
    EXPECT_TRUE(QFile::exists(shop.folder.filePath("bak/20260316_100000/sysinit.ovl")));
}

TEST_F(MaintenanceTest, TheSafetyCopiesShowTheirProgressAndCanBeStopped) {
    shop.store.write([&] {
        for (int i = 0; i < 10000; ++i) shop.store.insert("stock", {{"stno", QString::number(i)}});
    });
    for (const char *copy : {"(1)", "(2)"}) {
        QString status;
        const maintenance::Steps stop{
            .say = [&](const QString &said) { status = said; },
            .going = [&](double done) { return !status.contains(copy) || done == 0; }};
        EXPECT_FALSE(maintenance::upgrade(
            shop, "NEW", [] {}, stop))
            << copy;
        EXPECT_EQ(goods(), 2);
        EXPECT_TRUE(QDir(shop.folder.filePath("bak")).isEmpty()) << copy;
    }
}

TEST_F(MaintenanceTest, ChecksTheRoomBeforeItCopies) {
    write("STOCK.DBF", "stock", {});
    QFile huge(shop.folder.filePath("data/archive.zip")); // all holes: it takes no room itself
    const auto room = std::filesystem::space(old.toStdString()).available;
    ASSERT_TRUE(huge.open(QIODevice::WriteOnly) && huge.resize(qint64(room)));
    EXPECT_NE(refusalOf(old).find("磁碟空間不足"), std::string::npos);
    EXPECT_FALSE(shop.folder.exists("bak"));
}
