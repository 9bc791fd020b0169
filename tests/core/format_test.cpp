#include "core/format.h"
#include "core/settings.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
struct FormatTest : testing::Test {
    QTemporaryDir folder;
    Settings settings{folder.path()};
    const QDate day{2025, 12, 3};

    std::optional<QDate> typed(const char *text) { return dateFrom(settings, QString(text)); }
};
}

TEST_F(FormatTest, DatesInTheFourForms) {
    const struct {
        char form;
        const char *text, *month;
        std::vector<const char *> typed;
    } cases[] = {
        {'0',
         "114.12.03",
         "114.12",
         {"114.12.3", "114/12/3", "1141203", "01141203", "20251203", " 114-12-03 "}},
        {'1', "12/03/2025", "12/2025", {"12/3/25", "12032025", "12.3.2025"}},
        {'2', "2025/12/03", "2025/12", {"25-12-3", "20251203", "251203"}},
        {'3', "03/12/2025", "12/2025", {"3/12/25", "03122025"}},
    };
    for (const auto &c : cases) {
        settings.set(Setting::date_format, c.form);
        EXPECT_EQ(dateText(settings, day), c.text);
        EXPECT_EQ(monthText(settings, day), c.month);
        EXPECT_EQ(typed(c.text), day);
        for (const char *text : c.typed) EXPECT_EQ(typed(text), day) << c.form << " " << text;
        for (const char *text : {"114.2.30", "12", "abc", "1.2", "1.2.3.4", "99999999999999"})
            EXPECT_FALSE(typed(text)) << c.form << " " << text;
        EXPECT_EQ(typed("  "), QDate());
        for (const QDate old : {QDate(1912, 1, 1), QDate(1911, 12, 31), QDate(1906, 1, 31)})
            EXPECT_EQ(dateFrom(settings, dateText(settings, old)), old) << "it must not block its record";
    }
}

TEST_F(FormatTest, AmountsInWords) {
    const std::pair<const char *, const char *> cases[] = {
        {"1500", "壹仟伍佰圓整"},     {"1005", "壹仟伍圓整"},         {"10000", "壹萬圓整"},
        {"12", "壹拾貳圓整"},         {"25000000", "貳仟伍佰萬圓整"}, {"0", "圓整"},
        {"1500.5", "壹仟伍佰壹圓整"}, {"-300", "＜負＞參佰圓整"},     {"100000020", "壹億貳拾圓整"},
    };
    for (const auto &[amount, words] : cases)
        EXPECT_EQ(capprice(Decimal::from(QString(amount))), words) << amount;
}
