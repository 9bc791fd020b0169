/*
 * Runs small postcode tables through conversion and import, checks the address tree that results,
 * then edits that tree. `load` writes `source`, converts it into `converted` and imports that into
 * the `addr` table; `tree` reads the table back as text, one line per row in id order. The tests
 * also call the two steps singly, on files that `load` has left in the shop's folder.
 */
#include "store/formats/table_file.h"
#include "support/test_shop.h"
#include "trade/customers/addresses.h"

namespace {
using schema::C;

struct AddressesTest : testing::Test {
    TestShop shop;
    const QString source = shop.folder.filePath("rall1.dbf"), converted = shop.folder.filePath("oaddr.dbf");
    std::vector<schema::Field> fields{C("zip3a", 3), C("zipcode", 6), C("city", 10),
                                      C("area", 20), C("road", 30),   C("scoop", 40)};

    static Row range(const char *code, const char *city, const char *area, const char *road,
                     const char *scoop = "") {
        return {{"zip3a", QString(code).left(3)},
                {"zipcode", code},
                {"city", city},
                {"area", area},
                {"road", road},
                {"scoop", scoop}};
    }
    void load(const Rows &ranges) {
        writeTableFile(source, fields, ranges);
        convertPostCodes(source, converted, {});
        importAddresses(shop.store, converted, {});
    }
    QStringList tree() {
        QStringList lines;
        for (const Row &row : shop.store.read("SELECT * FROM addr ORDER BY id")) {
            QStringList cells;
            for (const char *field : {"serno", "fatherno", "name", "areano", "type", "scoop"})
                cells << row[field].text();
            lines << cells.join(u'|');
        }
        return lines;
    }
};
}

TEST_F(AddressesTest, ThePostOfficesTableBecomesATree) {
    // This row is missing from the expected tree: an import replaces the table's contents instead
    // of adding to them.
    shop.add("addr", {{"serno", "999999"}});
    load({range("817001", "南海諸島", "東沙群島", "東沙", "　　"),
          range("202001", "基隆市", "中正區", "中正路", "單　 1號至　 9號"),
          range("100006", "臺北市", "中正區", "一二三四五六七八九十一二三四路", "全"),
          range("200003", "基隆市", "仁愛區", "愛一路"),
          range("202002", "基隆市", "中正區", "中正路", "雙")});
    // Serials start with 1 for a city, 2 for a district and 3 for a road, and `fatherno` points to
    // the level above. 中正區 appears twice because it lies in two cities, 中正路 because its rows
    // differ in code and scoop. 基隆市 gets 202 from its first row, though 200003 is lower.
    EXPECT_EQ(tree(), QStringList({
                          "100001||臺北市|100|0|",
                          "100002||基隆市|202|0|",
                          "100003||南海諸島|817|0|",
                          "200001|100003|東沙群島|817|0|",
                          "200002|100002|中正區|202|0|",
                          "200003|100002|仁愛區|200|0|",
                          "200004|100001|中正區|100|0|",
                          "300001|200001|東沙|817001|1|",
                          "300002|200002|中正路|202001|1|單 1號至 9號",
                          "300003|200004|一二三四五六七八九十一二三四路|100006|1|全",
                          "300004|200003|愛一路|200003|1|",
                          "300005|200002|中正路|202002|1|雙",
                      }));
}

TEST_F(AddressesTest, ARefusedOrStoppedRunChangesNothing) {
    // Equal rows aren't merged: 600 roads, one city and one district make the 602 records counted
    // below.
    load(Rows(600, range("100006", "臺北市", "中正區", "重慶南路")));
    const QStringList before = tree();
    const auto convert = [&] { convertPostCodes(source, converted, {}); };
    const QString wrongKind = "W所選擇的匯入檔格式不正確，請確認", empty = "W所選擇的匯入檔沒有資料，請確認";

    EXPECT_EQ(
        refusalOf([&] { importAddresses(shop.store, converted, [](double part) { return part < .9; }); }),
        "S已停止,資料未變動");
    EXPECT_EQ(refusalOf([&] { importAddresses(shop.store, source, {}); }), wrongKind);
    writeTableFile(source, fields, {});
    EXPECT_EQ(refusalOf(convert), empty);
    fields[1] = schema::N("zipcode", 6, 0);
    writeTableFile(source, fields, {range("100006", "臺北市", "中正區", "重慶南路")});
    EXPECT_EQ(refusalOf(convert), wrongKind);
    // Both refused conversions aimed at `converted`, so the 602 records show that they left the
    // earlier result alone.
    const TableFile good(converted);
    EXPECT_EQ(good.recordCount(), 602);
    writeTableFile(source, good.fields(), {});
    EXPECT_EQ(refusalOf([&] { importAddresses(shop.store, source, {}); }), empty);
    EXPECT_EQ(tree(), before);
}

TEST_F(AddressesTest, NewRowsGetNumbersThatNoOtherLevelHas) {
    load({range("100006", "臺北市", "中正區", "一路"), range("200003", "基隆市", "仁愛區", "二路")});
    const auto row = [](const char *serial, const char *name) -> Row {
        return {{"serno", serial}, {"name", name}, {"areano", "1"}, {"scoop", ""}};
    };
    // Serial 300002 belongs to district 200001, so saving it under 200002 renames it but doesn't
    // move it. 300001 isn't in the list and stays all the same.
    saveAddresses(shop.store, "200002", {row("", "三路"), row("300002", "改名"), row("", "四路")});
    saveAddresses(shop.store, "", {row("", "新縣")});
    saveAddresses(shop.store, "100003", {row("", "新鄉")});
    EXPECT_EQ(tree().mid(5),
              QStringList({"300002|200001|改名|1|1|", "300003|200002|三路|1|1|", "300004|200002|四路|1|1|",
                           "100003||新縣|1|0|", "200003|100003|新鄉|1||"}));

    // After 199999 the next city would get 200000, which is in the range of the districts. The
    // save is refused, and the rename in the same list is undone with it.
    shop.add("addr", {{"serno", "199999"}});
    const QStringList before = tree();
    EXPECT_THROW(saveAddresses(shop.store, "", {row("100001", "改名"), row("", "太多")}), Refusal);
    EXPECT_EQ(tree(), before);
}
