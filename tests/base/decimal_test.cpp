#include "base/decimal.h"
#include <gtest/gtest.h>

TEST(Decimal, ParsesWhatPeopleTypeAndNothingElse) {
    const struct {
        const char *typed, *value;
    } cases[] = {{"1,234.50", "1234.5"},
                 {" -3 ", "-3"},
                 {".5", "0.5"},
                 {"0.123455", "0.12346"},
                 {"0.1234549", "0.12345"},
                 {"", "-"},
                 {"-", "-"},
                 {"1.2.3", "-"},
                 {"12a", "-"},
                 {"99999999999999999999", "-"},
                 {"92233720368547.99999", "-"},
                 {"+7", "7"}};
    for (const auto &c : cases) {
        const auto number = Decimal::parse(QString(c.typed));
        EXPECT_EQ(number ? number->text() : "-", c.value) << c.typed;
    }
}

TEST(Decimal, RoundsOnceHalvesAwayFromZero) {
    EXPECT_EQ(Decimal::from(u"1.005").text(2), "1.01");
    EXPECT_EQ(Decimal::from(u"-1.005").text(2), "-1.01");
    EXPECT_EQ((Decimal::from(u"3.5") * Decimal::from(u"0.33333")).text(), "1.16666");
    EXPECT_EQ(Decimal::ratio(1000, 5, 105).text(0), "48");
    EXPECT_EQ((Decimal(7) / Decimal(0)).text(), "0");
    EXPECT_EQ((Decimal(90000000) * Decimal(100000)).text(), "9000000000000") << "needs 128 bits on the way";
}

TEST(Decimal, GroupsThousands) {
    EXPECT_EQ(Decimal::from(u"-1234567.5").grouped(2), "-1,234,567.50");
    EXPECT_EQ(Decimal(-123).grouped(0), "-123");
    EXPECT_EQ(Decimal(1000).grouped(0), "1,000");
}
