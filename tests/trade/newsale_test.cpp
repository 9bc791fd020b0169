#include "support/testshop.h"
#include "trade/newsale.h"

TEST(BusinessDay, MidnightCutOff) {
    const struct {
        const char *time, *rule, *cutOff;
        int days;
    } cases[] = {
        {"00:00", "1", "06:00", -1}, {"06:00", "1", "06:00", -1}, {"06:01", "1", "06:00", 0},
        {"21:59", "0", "22:00", 0},  {"22:00", "0", "22:00", 1},  {"23:59", "0", "22:00", 1},
        {"05:00", "1", "6:00", 0},   {"23:00", "0", "00000", 0},  {"05:00", "1", "25:00", 0},
    };
    TestShop shop;
    shop.settings.set(Setting::shift_overnight_enabled, true);
    shop.settings.set(Setting::shift_overnight, true);
    const QDate day(2026, 3, 1);
    for (const auto &c : cases) {
        shop.settings.set(Setting::shift_overnight_rule, c.rule);
        shop.settings.set(Setting::shift_overnight_time, c.cutOff);
        const QDateTime now(day, QTime::fromString(c.time, "HH:mm").addSecs(30));
        EXPECT_EQ(day.daysTo(businessDay(shop.settings, now)), c.days) << c.time << " cut-off " << c.cutOff;
    }
    shop.settings.set(Setting::shift_overnight, false);
    EXPECT_EQ(businessDay(shop.settings, QDateTime(day, QTime(23, 59))), day);
}
