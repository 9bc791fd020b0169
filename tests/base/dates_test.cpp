#include "base/dates.h"
#include <gtest/gtest.h>

TEST(Dates, BillingMonth) {
    const struct {
        QDate day;
        int closing;
        bool republic;
        const char *month;
    } cases[] = {
        {{2026, 3, 25}, 25, false, "202603"}, {{2026, 3, 26}, 25, false, "202604"},
        {{2025, 12, 26}, 25, true, "011501"}, {{2025, 12, 31}, 0, true, "011412"},
        {{2024, 2, 29}, 0, false, "202402"},  {{2024, 2, 29}, 31, false, "202402"},
        {{2026, 5, 31}, 30, false, "202606"}, {{2026, 1, 31}, 30, false, "202602"},
        {{2026, 4, 30}, 30, false, "202604"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(billingMonth(c.day, c.closing, c.republic), c.month)
            << c.day.toString().toStdString() << c.closing;
}
