#include "devices/second_screen.h"
#include "store/formats/table_file.h"
#include "support/test_shop.h"

namespace {
struct SecondScreenTest : testing::Test {
    TestShop shop;
    Sale sale{shop.store.blank("outp"), shop.store.blank("opitem"), {}};

    SecondScreenTest() {
        shop.settings.set(Setting::scr2_enabled, true);
        shop.settings.set(Setting::scr2_in_use, '0');
    }
    void sell(const char *name, Decimal quantity, Decimal price) {
        LineGoods goods;
        goods.name = name;
        SaleLine line = sale.newLine("G1", goods);
        line.setQuantity(quantity);
        line.setPrice(price);
        line.set("rem", "少冰");
        sale.append(line);
    }
    /// What the other program reads.
    Row head() { return TableFile(shop.folder.filePath("Scr2_data.DBF")).read().at(0); }
    std::string lines() {
        QStringList texts;
        for (const Row &row : TableFile(shop.folder.filePath("Scr2_datai.DBF")).read())
            texts << row["goodname2"].text() + 'x' + row["tradeqty"].text() +
                         (row["delmark"].on() ? "-" : "");
        return texts.join(u' ').toStdString();
    }
};
}

TEST_F(SecondScreenTest, otherProgramReadsTheSale) {
    SecondScreen screen(shop);
    EXPECT_EQ(head()["autoexit"].integer(), -1);
    sell("紅茶", 2, 30);
    sell("綠茶", 1, 25);
    sell("奶茶", 1, 45);
    screen.show(sale, {0, SaleNews::Line}, {130, 13, 7, 150});
    EXPECT_EQ(head()["scr_line1"].text(), "紅茶");
    EXPECT_EQ(head()["scr_line2"].text(), "2 X 30=60");
    EXPECT_EQ(head()["tamount"].number(), 150);
    EXPECT_EQ(head()["scr_line3"].text(), "服務費 13");

    sale.remove(1);
    screen.show(sale, {1, SaleNews::LineAndRemark}, {105, 0, 0, 105});
    EXPECT_EQ(lines(), "紅茶少冰x2 綠茶x1- 奶茶少冰x1");
    EXPECT_EQ(head()["scr_line1"].text(), "奶茶  少冰");
    EXPECT_EQ(head()["scr_line3"].text(), "");
    screen.paid(105, 200);
    EXPECT_EQ(head()["retcash"].number(), 95);
    EXPECT_EQ(head()["itemcount"].integer(), 3);

    screen.clear();
    EXPECT_EQ(lines(), "");
    EXPECT_EQ(head()["tamount"].number(), 0);
}

TEST_F(SecondScreenTest, filesThatCannotBeWrittenDoNotStopTheSale) {
    SecondScreen screen(shop);
    QFile::remove(shop.folder.filePath("Scr2_data.DBF"));
    QDir().mkpath(shop.folder.filePath("Scr2_data.DBF"));
    sell("紅茶", 2, 30);
    EXPECT_NO_THROW(screen.show(sale, {}, {}));
}
