/*
 * Turns the pages of the goods catalogue, three categories to a page, and checks their order, the
 * messages at both ends and what stays chosen there.
 */
#include "framework/widgets/tile.h"
#include "pos/catalogue.h"
#include "support/test_shop.h"

TEST(CatalogueTest, PagesHoldThreeCategoriesInTheirOrder) {
    TestShop shop;
    CataloguePages pages(shop);
    const auto turn = [&](CataloguePages::Turn where) {
        // Drops the letter in front of the message and the blank after it. The codes of the page
        // follow, so one string shows both.
        QString shown = pages.turn(where).mid(1).trimmed();
        for (const Row &category : pages.page()) shown += category["thno"].text();
        return shown;
    };
    using enum CataloguePages::Turn;
    EXPECT_EQ(turn(First) + turn(Last), "") << "an empty catalogue";
    // Twice the same index, and indexes of different widths.
    for (const auto &[code, index] : {std::pair{"G", "9"}, {"B", "1"}, {"A", "1"}, {"D", "3"}, {"C", "10"}})
        shop.add("posgset", {{"thno", code}, {"tindex", index}});
    // The index is compared as text, so 10 comes before 3 and C before D. A and B share an index
    // and go by their code.
    EXPECT_EQ(turn(First), "ABC");
    EXPECT_EQ(turn(Previous), "已為最前頁ABC");
    EXPECT_EQ(turn(Next), "DG");
    EXPECT_EQ(turn(Next), "已為最後一頁DG");
    EXPECT_EQ(turn(Previous), "ABC");
    for (const char *code : {"X", "Y"}) shop.add("posgset", {{"thno", code}, {"tindex", code}});
    EXPECT_EQ(turn(Last), "Y") << "added meanwhile";
    EXPECT_EQ(turn(Previous), "DGX");
}

TEST(CatalogueTest, ChineseCodesTurnInTheOrderOfTheirLists) {
    TestShop shop;
    CataloguePages pages(shop);
    for (const char *code : {"人", "大", "山", "中", "仁", "乳", "飲"}) shop.add("posgset", {{"thno", code}});
    QString firsts;
    for (const auto turn : {CataloguePages::First, CataloguePages::Next, CataloguePages::Next}) {
        pages.turn(turn);
        firsts += pages.page().front()["thno"].text();
    }
    // The pages follow the order of Big5. By Unicode they would begin with 中, 仁 and 飲.
    EXPECT_EQ(firsts, "人中飲");
}

TEST(CatalogueTest, TurningBeyondTheLastPageKeepsTheChosenCategory) {
    TestShop shop;
    for (const char *code : {"A", "B"}) shop.add("posgset", {{"thno", code}, {"goodno1", code}});
    CataloguePanel panel(shop, 18, true);
    // Chooses B, the second category. A failed turn that rebuilt the panel would go back to A and
    // show its goods.
    panel.findChild<Key *>("M2")->click();
    panel.turn(CataloguePages::Next);
    EXPECT_EQ(static_cast<Tile *>(panel.findChild<Key *>("Thobj1"))->code(), "B");
    EXPECT_EQ(shop.messages.last(), "S 已為最後一頁");
}
