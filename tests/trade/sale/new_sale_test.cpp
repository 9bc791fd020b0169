/*
 * Checks the date that a sale counts for when a shop works past midnight, and that a new sale
 * begins cleanly after a paid one. The first test asks businessDay with one cut-off after another;
 * the second sells and pays through TestCashier, calls startSale on the same Sale and lets
 * saleRefusal judge the result.
 */
#include "support/test_cashier.h"
#include "trade/sale/new_sale.h"

TEST(BusinessDay, MidnightCutOff) {
    // Rule "1" counts times up to the cut-off to the day before, rule "0" times from the cut-off
    // on to the day after. Cut-offs that aren't written as a valid HH:mm, such as "6:00" or
    // "25:00", move nothing.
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
        // The half minute shows that whole minutes are compared: 06:00:30 still falls under a
        // cut-off of 06:00.
        const QDateTime now(day, QTime::fromString(c.time, "HH:mm").addSecs(30));
        EXPECT_EQ(day.daysTo(businessDay(shop.settings, now)), c.days) << c.time << " cut-off " << c.cutOff;
    }
    shop.settings.set(Setting::shift_overnight, false);
    EXPECT_EQ(businessDay(shop.settings, QDateTime(day, QTime(23, 59))), day);
}

TEST(NewSale, BeginsWhateverTheLastOneLeft) {
    TestShop shop;
    TestCashier::stockUp(shop);
    shop.settings.set(Setting::einv_enabled, true);
    TestCashier cashier(shop);
    Sale &sale = cashier.sale;
    EXPECT_EQ(sale["tradeno"].text(), "A00001");
    EXPECT_EQ(sale["useno"].text(), "1");
    EXPECT_EQ(sale["chkcode"].text().size(), 4);
    cashier.scan("G1");
    cashier.pay();

    // The last number of the series is gone: the next sale begins all the same and is refused in time.
    shop.store.write([&] { shop.store.execute("UPDATE seqno SET outseqno='AZZZZZ'"); });
    startSale(shop, sale);
    EXPECT_EQ(sale.lineCount(), 0);
    // Money from the last payment must not count for the next customer.
    EXPECT_EQ(sale.tendered(), Decimal());
    // useno goes on counting even though the series of sale numbers is used up.
    EXPECT_EQ(sale["useno"].text(), "2");
    cashier.scan("G1");
    EXPECT_EQ(saleRefusal(shop, sale, false), "S單號已用完，請變更單號的設定");
}
