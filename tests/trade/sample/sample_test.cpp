#include "core/identity.h"
#include "support/test_shop.h"
#include "trade/sample/sample.h"

namespace {
bool checkDigitIsRight(const QString &ean) {
    int sum = 0;
    for (qsizetype i = 0; i < ean.size(); ++i) sum += ean[i].digitValue() * (i % 2 ? 3 : 1);
    return ean.size() == 13 && sum % 10 == 0;
}
}

TEST(Sample, GivesAShopInWhichEverythingFits) {
    TestShop shop;
    loadSample(shop);
    Store &store = shop.store;
    const auto known = [&](const QString &code) { return bool(store.find("goods", "goodno", code)); };

    std::set<QString> barcodes;
    for (const Row &goods : store.read("SELECT * FROM goods")) {
        const QString code = goods["goodno"].text(), barcode = goods["gbarcode"].text();
        EXPECT_TRUE(goods["pgoodno"].isBlank() || known(goods["pgoodno"].text())) << code.toStdString();
        if (barcode.isEmpty()) continue;
        EXPECT_TRUE(checkDigitIsRight(barcode)) << barcode.toStdString();
        EXPECT_TRUE(barcodes.insert(barcode).second) << barcode.toStdString();
    }
    for (const Row &page : store.read("SELECT * FROM posgset"))
        for (int i = 1; i <= 24; ++i) {
            const QString code = page["goodno" + std::to_string(i)].text();
            EXPECT_TRUE(code.isEmpty() || known(code)) << code.toStdString();
        }
    const Settings settings(shop.folder.path()); // as the next start reads them
    for (Setting goods : {Setting::pos_discount_goods, Setting::pos_discount_goods_tax_free,
                          Setting::pos_discount_goods_zero_rated, Setting::pos_service_charge_goods,
                          Setting::pos_quick_goods, Setting::pts_discount_goods, Setting::price_second_goods})
        EXPECT_TRUE(known(settings.text(goods))) << Settings::place(goods).name;
    EXPECT_TRUE(store.find("ctm", "ctmno", settings.text(Setting::ctm_walkin_code)));
    EXPECT_TRUE(store.find("stock", "stno", settings.text(Setting::pos_default_store)));
    EXPECT_TRUE(isBusinessNumber(store.readValue("SELECT idno FROM company").text()));

    const Row book = store.find("recpseq", "tradeno", settings.text(Setting::inv_current_roll));
    EXPECT_EQ(book["brecpmoth"].text(), "11503");
    EXPECT_EQ(book["erecpmoth"].text(), "11504");

    // What lies in the shop is what the documents say.
    EXPECT_TRUE(store
                    .read("SELECT goodno, quantity FROM goods WHERE quantity<>0 EXCEPT "
                          "SELECT l.goodno, sum(l.tradeqty) FROM ipitem l JOIN inp h ON h.tradeno=l.tradeno "
                          "JOIN dgoods d ON d.goodno=l.goodno AND d.stno=h.stno AND d.quantity=l.tradeqty "
                          "GROUP BY l.goodno")
                    .empty());
    EXPECT_GT(store.readValue("SELECT count(*) FROM dgoods").integer(), 70);
}

TEST(Sample, DatesCountFromToday) {
    TestShop shop; // 16 March 2026
    loadSample(shop);
    EXPECT_EQ(shop.store.find("ctm", "ctmno", "C0002")["expdate"].date(), QDate(2027, 3, 16));
    for (const schema::Table &table : schema::tables())
        for (const Row &row : shop.store.read(QString("SELECT * FROM %1").arg(table.name)))
            for (int at = 0; at < row.size(); ++at)
                EXPECT_TRUE(row.at(at).kind() != Value::Kind::Date || row.at(at).isBlank() ||
                            row.at(at).date().isValid())
                    << table.name << '.' << row.name(at) << ' ' << row.at(at).text().toStdString();
}

TEST(Sample, IsRefusedByAShopWithGoods) {
    TestShop shop;
    shop.add("goods", {{"goodno", "A001"}});
    EXPECT_THROW(loadSample(shop), Refusal);
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM ctm").integer(), 0);
}

TEST(Sample, ItsSettingsAreStoredAfterItsData) {
    TestShop shop;
    shop.settings.setNamed("title", "本店");
    shop.settings.save();
    shop.store.write([&] {
        fillWithSample(shop);
        EXPECT_EQ(Settings(shop.folder.path()).named("title"), "本店") << "as after a power cut";
    });
    EXPECT_NE(shop.settings.named("title"), "本店");
}
