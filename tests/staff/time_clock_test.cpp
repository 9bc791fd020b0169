/*
 * Drives the punch window through its dialogs: three people clock in by code alone, one clocks out
 * with code and password, and the attendance list and its printout then show the hours. The
 * session of the register must be the same afterwards.
 */
#include "core/accounts.h"
#include "support/report_desk.h"
#include "support/test_sales.h"

TEST(TimeClock, AsksAsTheSettingsSayAndLeavesTheRegisterAlone) {
    ReportDesk till;
    TestShop &shop = till.shop;
    for (const char *code : {"1", "10", "2"})
        shop.add("usermark", {{"logno", code}, {"logid", storedPassword("x")}});
    shop.add("sales", {{"salesno", "10"}, {"salesname", "林小美"}});
    shop.session = {.user = "2", .userName = {}, .shift = "早班", .deniedFunctions = {}};
    till.in("punch", {}, [&](QWidget &clock) {
        const auto punch = [&](const char *key, const QString &typed) {
            inDialog([&](QWidget &check) { type(check, typed); });
            click(clock, key);
        };
        shop.settings.set(Setting::staff_verify_password, '0');
        for (const char *code : {"1\r", "2\r", "10\r"}) punch("clockIn", code);
        EXPECT_TRUE(holds(shop.messages.last(), {"林小美 您好\n\n上班登入OK!", "10:00"}));
        shop.settings.set(Setting::staff_verify_password, '1');
        shop.clock.time = shop.clock.time.addSecs(3 * 3600);
        // The first carriage return ends the code, the second the password that the setting now
        // asks for.
        punch("clockOut", "1\rx\r");
        EXPECT_EQ(told(clock.findChild<RowList *>()->rows(), {"salesno"}), "2, 10");
    });
    EXPECT_EQ(shop.session.user + shop.session.shift, "2早班");

    // From 10:00 to 13:00 makes 3 hours for 1, while 10 has not clocked out and counts 0. The
    // filter 1 finds 10 as well, but not 2.
    EXPECT_EQ(told(till.listed("chkpunch", {{"lcsalesno", "1"}}), {"salesno", "mhour"}), "1 3, 10 0");
    EXPECT_TRUE(till.listed("chkpunch", {{"lcsalesno", "3"}}).empty());
    EXPECT_EQ(shop.messages.last(), "S查無資料");
    till.in("chkpunch", {}, [](QWidget &window) { click(window, "prtbtn"); });
    EXPECT_TRUE(holds(till.takePapers(), {"10 林小美 10:00", "總計 3 筆 3 0.0"}));
}
