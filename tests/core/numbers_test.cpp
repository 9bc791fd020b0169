/*
 * Draws document numbers from a shop's counters and checks how each series starts, climbs, fills
 * up and survives failure. A table of cases peeks at a number and then takes it, each time in a
 * fresh shop. A second test throws inside a write and expects the number to be free again. The
 * last one lets several stations draw from one database at once and then counts what was stored.
 */
#include "core/numbers.h"
#include "support/station.h"
#include "support/test_shop.h"

namespace {
struct Case {
    const char *mode, *prefix;
    Row counter;         ///< what stands in the counter tables
    const char *highest; ///< the highest stored sale
    const char *number;  ///< expected
};
}

TEST(NumbersTest, ContinueTheirSeries) {
    // The next number follows the higher of the counter and the stored sale: A00041 against A00050
    // gives A00051, while APPLE7 doesn't fit the series and is passed over. Letters extend a
    // used-up range, so A99999 leads to AA0000. In mode 2 the date is part of the number:
    // 0114122201 holds year 114 (2025 less 1911), month 12, day 22 and 01, and a counter left at
    // day 21 doesn't carry over.
    const Case cases[] = {
        {"0", "A", {}, "", "A00001"},
        {"0", "A", {{"outseqno", "Z00041"}}, "", "A00042"},
        {"0", "A", {{"outseqno", "A00041"}}, "A00050", "A00051"},
        {"0", "A", {{"outseqno", "A00041"}}, "APPLE7", "A00042"},
        {"0", "A", {{"outseqno", "A99999"}}, "", "AA0000"},
        {"0", "A", {{"outseqno", "A00001"}}, "A99999", "AA0000"},
        {"0", "A", {{"outseqno", "AA0009"}}, "AA00AZ", "AA00B0"},
        {"0", "", {}, "", "000001"}, // a blank at the start would get lost
        {"1", "A", {}, "", ""},
        {"2", "A", {}, "", "0114122201"},
        {"2", "A", {{"seqno", "0114122209"}}, "", "0114122210"},
        {"2", "A", {{"seqno", "0114122199"}}, "0114122199", "0114122201"},
        {"2", "A", {{"seqno", "0114122299"}}, "", "01141222A0"},
        {"2", "A", {{"seqno", "01141222ZZ"}}, "", "full"},
        {"3", "P", {}, "", "P14120001"},
        {"3", " ", {}, "", "014120001"},
        {"3", "P", {{"seqno", "14120041"}}, "P14120077", "P14120078"},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(std::string(c.mode) + " " + c.number);
        TestShop shop;
        shop.settings.set(Setting::date_format, '0');
        shop.settings.set(Setting::num_sales_mode, c.mode);
        shop.settings.set(Setting::num_sales_prefix, c.prefix);
        // The column decides the table, and the names cross over: outseqno is a column of table
        // seqno, and seqno is a column of table oseqno.
        if (c.counter) shop.add(c.counter.has("outseqno") ? "seqno" : "oseqno", c.counter);
        if (*c.highest) shop.add("outp", {{"tradeno", c.highest}});
        const auto draw = [&](auto function) {
            try {
                return function(shop.store, shop.settings, Document::Sale, QDate(2025, 12, 22)).toStdString();
            } catch (const SeriesFull &) {
                return std::string("full");
            }
        };
        EXPECT_EQ(draw(peekNumber), c.number);
        EXPECT_EQ(draw(takeNumber), c.number) << "a peek takes nothing";
        const std::string number = c.number;
        if (number != "full" && number != "") {
            // Compared as text: a later number must also sort later, as AA0000 does after A99999,
            // because a letter sorts behind the digits.
            EXPECT_GT(draw(takeNumber), number);
        }
    }
}

TEST(NumbersTest, AreGivenBackWithAFailedSave) {
    TestShop shop;
    shop.settings.set(Setting::num_pur_prefix, "P");
    const auto take = [&] {
        return takeNumber(shop.store, shop.settings, Document::Purchase, shop.clock.today());
    };
    // The number is taken inside the write and leaves it as the text of the exception. The
    // rollback has to undo the counter too, or the next take would give P00002.
    EXPECT_THROW(shop.store.write([&] { throw std::runtime_error(take().toStdString()); }),
                 std::runtime_error);
    EXPECT_EQ(take(), "P00001");
}

TEST(NumbersTest, AreNeverGivenTwice) {
    constexpr int stations = 4, sales = 15;
    // One test body plays both parts: where isThis() holds, it draws and stores sales and returns
    // before the checks meant for the starting side.
    if (Station::isThis()) {
        Store store(Station::folder() + "/shop.db");
        for (int i = 0; i < sales; ++i) {
            getusesno(store);
            const QString number = getbotno(store, Document::Sale, "A", Draw::Take);
            store.write([&] {
                store.insert("outp", Row{{"tradeno", number}});
            }); // refuses a number used before
        }
        return;
    }
    QTemporaryDir folder;
    {
        // All stations are created before the first is asked how it ended, so that their draws can
        // overlap.
        std::vector<std::unique_ptr<Station>> all;
        for (int i = 0; i < stations; ++i) all.push_back(std::make_unique<Station>(folder.path()));
        for (auto &station : all) EXPECT_TRUE(station->finishedWell());
    }
    Store store(folder.filePath("shop.db"));
    // 4 stations with 15 sales each make 60, so A00060 as the highest shows that no number was
    // skipped.
    EXPECT_EQ(store.readValue("SELECT max(tradeno) FROM outp").text(), "A00060");
    // This call draws once more itself, hence 60 + 1.
    EXPECT_EQ(getusesno(store), stations * sales + 1);
}
