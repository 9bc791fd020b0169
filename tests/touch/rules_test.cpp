/*
 * Checks the rules behind the touch screens directly: when a promotion runs and what it offers,
 * how options are priced and stored, and how texts and stays are worked out. The tests are mostly
 * tables of inputs with the expected result, so a new rule usually means a new row. Where a rule
 * needs goods, settings or a clock, the test builds its own Restaurant, so nothing carries over
 * between tests. Rules on weekdays count on that restaurant's clock standing on a Monday.
 */
#include "base/big5.h"
#include "touch/choices.h"
#include "touch/compact_order.h"
#include "touch/looks.h"
#include "touch/promotions.h"
#include "touch/seating.h"
#include "touch/test_restaurant.h"
#include "touch/tile_sale.h"
#include "trade/stored_sale/held.h"

TEST(Promotions, runWithinTheirDatesAndHours) {
    // The first date is a QDate and the last a plain text, so both forms must be read.
    const Row row{{"begdate", QDate(2026, 3, 1)},
                  {"enddate", "20260316"},
                  {"beghour", 9},
                  {"begmin", 30},
                  {"endhour", 18},
                  {"endmin", 0}};
    // Both ends count, and the last minute counts whole: 18:00:59 still runs, 18:01 does not. The
    // hours bind on the days in between too, which is why 9:29 on the 9th is outside.
    const struct {
        QDate day;
        QTime time;
        bool runs;
    } cases[]{{{2026, 3, 1}, {9, 30}, true},   {{2026, 3, 16}, {18, 0, 59}, true},
              {{2026, 3, 16}, {18, 1}, false}, {{2026, 3, 9}, {9, 29}, false},
              {{2026, 3, 17}, {12, 0}, false}, {{2026, 2, 28}, {12, 0}, false}};
    for (const auto &each : cases) EXPECT_EQ(isRunning(row, each.day, each.time), each.runs) << &each - cases;
}

TEST(Promotions, followTheirDays) {
    // With no day marked the promotion holds, even on a holiday. Day 1 is the Monday of the clock;
    // 8 makes it rest on a holiday and wins over 1 and 9, while 9 alone holds on holidays. Day 10
    // turns a day that would rest into one on which the goods are not sold, but changes nothing
    // when day 1 already holds.
    const struct {
        std::vector<int> days;
        bool holiday;
        Today today;
    } cases[]{{{}, true, Today::Holds},      {{1}, false, Today::Holds},   {{2}, false, Today::Rests},
              {{1, 8}, true, Today::Rests},  {{8}, false, Today::Rests},   {{9}, true, Today::Holds},
              {{9}, false, Today::Rests},    {{8, 9}, true, Today::Rests}, {{10}, false, Today::NotSold},
              {{1, 10}, false, Today::Holds}};
    Restaurant r;
    for (const auto &each : cases) {
        Row row = r.store.blank("promotion1");
        for (const int day : each.days) row.set("day" + std::to_string(day), 1);
        EXPECT_EQ(dayRule(row, r.clock.today(), {true, true, true}, [&] { return each.holiday; }), each.today)
            << &each - cases;
    }
}

TEST(Promotions, offerAddOnsForEachFullThreshold) {
    // Three bought allow two add-ons. Eight hold two full threes, so 2 x 2 = 4, and the two left
    // over count for nothing.
    const Row row{{"tradeqty", 3}, {"tradeqty2", 2}, {"promprice", 0}, {"promdis", 0}};
    EXPECT_FALSE(addOnFor(row, 2));
    EXPECT_EQ(addOnFor(row, 3)->most, 2);
    EXPECT_EQ(addOnFor(row, 8)->most, 4);
}

TEST(Promotions, aPairingsDiscountIsHeldInItsPartnersTaxClass) {
    const std::pair<ButtonSet, std::function<void(Host &)>> buttons[]{
        {ButtonSet::Full, [](Host &host) { sellTile(host, TileClass::Coloured, "COFFEE"); }},
        {ButtonSet::Compact, [](Host &host) {
             orderMenuItem(host, {"M2", 2, "咖啡"});
         }}};
    for (const auto &[set, touch] : buttons) {
        Restaurant r(set);
        r.choose("price_tile_combo_promo price_touch_pairing_promo einv_enabled pos_discount_goods=D");
        r.store.write([&] { r.store.execute("UPDATE goods SET notaxmk=1 WHERE goodno='CAKE'"); });
        TestHost host(r);
        host.beginSale(SaleRules::from(r.settings));
        host.sale.set("sendtype", "內用");
        touch(host);
        const QString name = host.sale.line(2).name();
        // The sale goes through storage and back, so the total, tax class and name must come from
        // what was stored with the line.
        recallSale(r.shop, host.sale, holdSale(r.shop, host.sale));
        EXPECT_EQ(host.sale.total(), 110);
        EXPECT_EQ(host.sale.line(2).taxClass(host.sale.rules()), taxClass::exempt);
        EXPECT_EQ(host.sale.line(2).name(), name);

        // Without discount goods the whole second touch is undone, not just its discount, so the
        // total stays 110.
        r.settings.set(S::pos_discount_goods, "");
        touch(host);
        EXPECT_EQ(r.told(), "W折扣的貨品代號未設定，請確認!");
        EXPECT_EQ(host.sale.total(), 110);
    }
}

TEST(Options, areCountedAndPricedByTheirOwnGroup) {
    // A second size replaces the first, and touching the same one again clears it. Names come out
    // in the order of the groups, not of the touches. In the last case the price is 60 plus the 50
    // set for the third group as a whole; the 7 shown at its item is not added.
    const struct {
        Choices::Form form;
        std::vector<std::pair<int, int>> touches; ///< group and item
        const char *chosen;
        const char *told = "";
    } cases[]{
        {Choices::Size, {{0, 0}, {0, 1}}, "大杯 65"},
        {Choices::Size, {{0, 1}, {0, 1}}, " 0"},
        {Choices::Flavour, {{1, 0}, {0, 0}, {0, 2}}, "去冰,布丁(+10) 10"},
        {Choices::Flavour, {{1, 0}, {1, 1}, {1, 2}, {1, 0}}, "椰果(+5) 5", "S 最多只能選2項"},
        {Choices::SetItem, {{0, 1}, {1, 1}}, "牛肉麵(+60),鳳梨酥(+60) 120"},
        {Choices::SetItem, {{0, 1}, {2, 0}, {2, 1}}, "牛肉麵(+60),甲(+7),乙 110"},
    };
    // The apostrophe in the group's key would break a query that pasted the key into its text.
    Restaurant r;
    r.add({"tsmmgp;tsmno|kpkno|gpkno|line_no|gtstno;M1|2|5|3|O'K", "tststg;gtstno|taddpri;O'K|50",
           "tststgi;gtstno|pkno|line_no|pkgoodname|addprice;O'K|1|1|甲|7;O'K|2|2|乙"});
    // The same lists must come from the local tables first and from the server afterwards; the
    // move cannot come earlier, as it empties the local ones.
    for (const bool onServer : {false, true}) {
        if (onServer) r.moveToServer();
        TestHost host(r);
        for (const auto &each : cases) {
            const MenuGoods goods =
                each.form == Choices::SetItem ? MenuGoods{"M1", 2, 5} : MenuGoods{"M1", 1, 1};
            OptionList list(host, goods, each.form, each.form == Choices::Flavour);
            QString told;
            // The refusal is caught for each touch, so later ones still happen: after the third
            // flavour is refused, the fourth touch takes the first one off and leaves 椰果.
            for (const auto &[group, item] : each.touches) try {
                    list.toggle(list.groups().at(group), list.groups().at(group).items.at(item));
                } catch (const Refusal &refusal) {
                    told = refusal.text();
                }
            EXPECT_EQ(QString(list.chosen().names + ' ' + list.chosen().price.text()), each.chosen);
            EXPECT_EQ(told, each.told);
        }
    }
}

TEST(Options, keysSurviveBeingStored) {
    Choices items(Choices::SetItem);
    // The key holds a comma itself, so a stored text has to be read by its widths and not split at
    // commas.
    const QString key = items.keyOf({{"gtstno", "附,餐"}, {"pkno", 12}});
    items.tick(key, 3);
    EXPECT_EQ(items.stored(), ",附,餐                       12    3");
    EXPECT_EQ(Choices(Choices::SetItem, items.stored()).quantity(key), 3);

    // A code must match whole: A1 is not found in A10. The last entry is found although it lacks
    // its padding.
    const Choices tastes(Choices::Taste, ",A10       ,B2");
    EXPECT_TRUE(tastes.has(tastes.keyOf({{"tasteno", "B2"}})));
    EXPECT_FALSE(tastes.has(tastes.keyOf({{"tasteno", "A1"}})));
}

TEST(Looks, aFontTextGivesNameAndSize) {
    // A part counts only when a comma closes it. "Kai,12" therefore gives the name but keeps the
    // size 9, and "Kai" alone gives neither.
    for (const auto &[stored, shown] :
         {std::pair("Kai,12,B", "Kai 12"), {"Kai,12", "Kai 9"}, {"Kai", "Hei 9"}, {",14,", "Hei 14"}}) {
        const Tile::Style look = lookOf({.font = "Hei,9,"}, {}, {.font = stored});
        EXPECT_EQ(QString("%1 %2").arg(look.font).arg(look.points), shown);
    }
    EXPECT_EQ(lookOf({}, Qt::red, {.ground = 0}).ground, QColor(Qt::red));
    // The number holds red in its lowest byte: 245 x 65536 + 225 x 256 + 184 = 16114104. A ground
    // of 0 leaves the tile's own colour.
    EXPECT_EQ(lookOf({}, Qt::red, {.ground = 16114104}).ground, QColor(184, 225, 245));
}

TEST(PoleLayouts, fillTheirRows) {
    // Wide characters take two columns. At width 20 the name is cut to three characters: 6 + 14 =
    // 20. The wider rows have 30, so four characters need 22 blanks, or 52 where the name has two
    // rows to itself.
    const auto blanks = [](int count) { return QString(count, u' '); };
    const auto wide = [](const QString &text) { return displayText::wide(text); };
    const QString detail = wide("X    2      360"), sum = "小計：" + wide(blanks(8) + "1234");
    const std::pair<PoleLayout, QString> cases[]{
        {{.rows = '0', .width = 20}, "珍珠奶X    2     360小計:" + blanks(11) + "1234"},
        {{.rows = '1'}, "珍珠奶茶" + blanks(22) + detail + sum},
        {PoleLayout::usual(false), "PRICE:" + blanks(11) + "360TOTAL:" + blanks(10) + "1234"},
        {PoleLayout::usual(true), "珍珠奶茶" + detail + blanks(22) + sum},
        {{.rows = '2'}, "珍珠奶茶" + blanks(52) + detail + sum},
        {{.rows = '1', .width = 20, .letters = true}, "PRICE:" + blanks(11) + "360TOTAL:1234"},
    };
    for (const auto &[layout, text] : cases)
        EXPECT_EQ(big5::decode(poleBytes(layout, {}, {"珍珠奶茶", 2, 180, 360}, 1234)),
                  QString('\x0C' + text));
}

TEST(Seating, countsTheStayAcrossMidnight) {
    // Shares are cut after four places, not rounded: 49 / 60 gives 0.8166. They may pass 1. From
    // 23:50 to 0:10 is 20 minutes, but a start one minute ahead of the clock counts as 0 and not
    // as nearly a day.
    const struct {
        const char *seated;
        QTime now;
        const char *share;
    } cases[]{{"10:00", {10, 49}, "0.8166"},
              {"10:00", {11, 30}, "1.5"},
              {"23:50", {0, 10}, "0.3333"},
              {"10:01", {10, 0}, "0"},
              {"", {10, 0}, "0"}};
    for (const auto &each : cases)
        EXPECT_EQ(usedShare({.area = "A", .seatedAt = each.seated, .minutes = 60}, each.now).text(),
                  each.share);
}
