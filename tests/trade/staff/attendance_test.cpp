#include "support/test_sales.h"
#include "trade/staff/attendance.h"

namespace {
struct Step {
    int day; ///< of March
    const char *time;
    Punch punch;
    const char *refusal, *atWork; ///< who is told to be at work afterwards
};

void amyPunches(TestShop &shop, const std::vector<Step> &steps) {
    for (const auto &step : steps) {
        shop.clock.time = QDateTime(QDate(2026, 3, step.day), QTime::fromString(step.time, "HH:mm"));
        EXPECT_EQ(refusalOf([&] { punch(shop, step.punch, "amy", shop.clock.time); }), step.refusal)
            << step.time;
        EXPECT_EQ(told(atWork(shop), {"worktype", "mtime"}), step.atWork) << step.time;
    }
}
}

TEST(Attendance, ANightWithOvertimeThatLastsIntoTheNextShift) {
    TestShop shop;
    using enum Punch;
    amyPunches(shop, {{1, "21:00", Out, "S 尚未上班", ""},
                      {1, "21:00", OvertimeEnd, "S 尚未上班", ""},
                      {1, "22:00", In, "", "上班 22:00"},
                      {1, "22:01", In, "S 目前已上班", "上班 22:00"},
                      {1, "22:02", OvertimeStart, "S 目前未下班", "上班 22:00"},
                      {1, "22:03", OvertimeEnd, "S 未開始加班", "上班 22:00"},
                      {2, "06:59", Out, "", ""},
                      {2, "07:00", OvertimeStart, "", "加班 07:00"},
                      {2, "07:01", OvertimeStart, "S 目前加班中", "加班 07:00"},
                      {2, "07:40", In, "", "加班 07:00, 上班 07:40"},
                      {2, "07:45", OvertimeEnd, "", "上班 07:40"},
                      {4, "07:00", Out, "S 尚未上班", ""}});
    EXPECT_EQ(told(shop.store.readOne("SELECT * FROM tsclasslog"),
                   {"mltime", "datadate2", "mhour", "ovmltime", "ovmhour"}),
              "06:59 2026-03-02 8 07:45 0.8");
}

TEST(Attendance, AShopThatIsOpenPastMidnightStillKnowsWhoIsAtWork) {
    TestShop shop;
    for (const Setting on : {Setting::shift_overnight_enabled, Setting::shift_overnight})
        shop.settings.set(on, true);
    shop.settings.set(Setting::shift_overnight_rule, '1');
    shop.settings.set(Setting::shift_overnight_time, "04:00");
    using enum Punch;
    amyPunches(shop, {{1, "20:05", In, "", "上班 20:05"},
                      {2, "00:30", In, "S 目前已上班", "上班 20:05"},
                      {2, "03:10", Out, "", ""},
                      {2, "20:00", In, "", "上班 20:00"},
                      {2, "23:50", Out, "", ""},
                      {3, "00:10", OvertimeStart, "", "加班 00:10"},
                      {3, "02:10", OvertimeEnd, "", ""}});
    EXPECT_EQ(told(shop.store.read("SELECT * FROM tsclasslog"), {"datadate", "mhour", "ovmhour"}),
              "2026-03-01 7 0, 2026-03-02 3 2");

    // It closes before noon, and she forgot to clock out.
    shop.settings.set(Setting::shift_overnight_time, "12:00");
    amyPunches(shop, {{5, "10:30", In, "", "上班 10:30"},
                      {6, "10:00", OvertimeStart, "S 目前未下班", ""},
                      {6, "10:30", In, "", "上班 10:30"},
                      {6, "11:00", Out, "", ""}});

    // From ten in the evening on it is the next day.
    shop.settings.set(Setting::shift_overnight_rule, '0');
    shop.settings.set(Setting::shift_overnight_time, "22:00");
    amyPunches(shop, {{8, "21:50", In, "", "上班 21:50"},
                      {9, "00:30", In, "S 目前已上班", "上班 21:50"},
                      {9, "06:00", Out, "", ""},
                      {9, "22:30", In, "", "上班 22:30"},
                      {10, "22:30", In, "", "上班 22:30"},
                      {11, "06:00", Out, "", ""},
                      {11, "14:00", In, "", "上班 14:00"},
                      {11, "22:10", In, "S 目前已上班", "上班 14:00"},
                      {15, "22:03", In, "", "上班 22:03"},
                      {16, "21:55", In, "", "上班 21:55"},
                      {17, "06:05", Out, "", ""}});
}

TEST(Attendance, AClockSetBackTakesNoHoursAway) {
    TestShop shop;
    const QDate day(2026, 3, 5);
    punch(shop, Punch::In, "amy", QDateTime(day, QTime(8, 0)));
    punch(shop, Punch::Out, "amy", QDateTime(day, QTime(6, 30)));
    EXPECT_EQ(shop.store.readOne("SELECT * FROM tsclasslog")["mhour"].number(), 0);
}
