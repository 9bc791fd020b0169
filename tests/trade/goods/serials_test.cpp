#include "support/test_shop.h"
#include "trade/goods/own_barcodes.h"
#include "trade/goods/serials.h"

/// The serial numbers with blanks between them, or the refusal.
static QString outcome(const std::function<QStringList()> &make) try {
    return make().join(u' ');
} catch (const Refusal &refusal) {
    return refusal.text();
}

TEST(Serials, AreCountedFromTheFirst) {
    const struct {
        const char *first;
        SerialCount run;
        const char *made;
    } cases[] = {
        {"AB1234", {3, 3, 0, true}, "AB1234 AB1233 AB1232"},
        {"SN2401-0099-A", {2, 6, 4}, "SN2401-0099-A SN2401-0100-A"},
        {"AB1001", {5, 3, 0, true}, "AB1001 AB1000"},
        {"AB0999999999999999999999", {2, 22}, "AB0999999999999999999999 AB1000000000000000000000"},
        {"AB98", {2, 2}, "AB98 AB99"},
        {"AB98", {3, 2}, "S 流水號超過2碼,序號無法繼續往上遞增"},
        {"AB000001", {100'001, 6}, "S 一次最多產生100,000個序號,請檢查"},
        {"XY12A4", {1, 4}, "S 尾碼4碼不為數字,請檢查"},
        {"A1", {1, 1}, "S 起始序號輸入有誤請檢查"},
        {"AB12", {2, 0}, "S 起始序號輸入有誤請檢查"},
        {"AB12", {2, 2, 3}, "S 起始序號輸入有誤請檢查"},
    };
    for (const auto &c : cases) EXPECT_EQ(outcome([&] { return countSerials(c.first, c.run); }), c.made);
}

TEST(Serials, FillARange) {
    const struct {
        const char *first, *last, *made;
    } cases[] = {
        {"A0099-X", "A0101-X", "A0099-X A0100-X A0101-X"},
        {"AB7", "AB7", "AB7"},
        {"AB7", "AB10", "S 起始序號與終止序號長度不同,請檢查"},
        {"AB15", "AB12", "S 起始序號大於終止序號,請檢查"},
        {"A12", "B12", "S 起始序號輸入有誤,請檢查"},
        {"AA1", "AB1", "S 尾碼2碼不為數字,請檢查"},
        {"A11", "A2X", "S 尾碼2碼不為數字,請檢查"},
        {"A000000000", "A999999999", "S 一次最多產生100,000個序號,請檢查"},
    };
    for (const auto &c : cases) EXPECT_EQ(outcome([&] { return serialsBetween(c.first, c.last); }), c.made);
    EXPECT_EQ(serialsBetween("A1005", "A1095").size(), 91);
}

TEST(Serials, ABatchIsStoredWholeOrNotAtAll) {
    TestShop shop;
    shop.add("pdsn", {{"sno", "OLD"}});
    shop.add("outp", {{"tradeno", "S1"}, {"tradedate", QDate(2026, 1, 5)}});
    const auto store = [&](const char *second) {
        const auto unit = [](const char *serial) {
            return Row{{"sno", serial}, {"goodno", "G"}, {"ctmno", "C"}};
        };
        return outcome([&] {
            storeSerials(shop, bySale, "S1", QDate(2027, 1, 5), {unit("N1"), unit(second)});
            return QStringList();
        });
    };
    EXPECT_EQ(store("OLD"), "S 產品序號OLD已存在,請檢查");
    EXPECT_EQ(store("N1"), "S 產品序號N1已存在,請檢查");
    EXPECT_FALSE(shop.store.find("pdsn", "sno", "N1"));
    EXPECT_EQ(store("N2"), "");
    const Row unit = shop.store.find("pdsn", "sno", "N2");
    EXPECT_EQ(unit["otradeno"].text() + unit["ctmno"].text(), "S1C");
    EXPECT_EQ(unit["outdate"].date(), QDate(2026, 1, 5));
    EXPECT_EQ(unit["wddate"].date(), QDate(2027, 1, 5));
    EXPECT_EQ(unit["datadate"].date(), shop.clock.today());
}

TEST(OwnBarcodes, AreOneSeriesForAllStations) {
    TestShop shop, other(shop.path);
    const struct {
        Store &station;
        const char *typed, *given;
    } steps[] = {
        {shop.store, "", "W請輸入啟始12碼流水號!"},
        {shop.store, "000000000009", "0000000000093"},
        {other.store, "", "0000000000109"},
        {shop.store, "4710000000019", "W請輸入12碼流水號!"},
        {shop.store, "47100000000A", "W請輸入12碼流水號!"},
        {shop.store, "", "0000000000116"},
        {shop.store, "999999999999", "9999999999994"},
        {other.store, "", "W請輸入啟始12碼流水號!"},
    };
    for (const auto &step : steps)
        EXPECT_EQ(outcome([&] { return QStringList{takeOwnBarcode(step.station, step.typed)}; }), step.given);
}
