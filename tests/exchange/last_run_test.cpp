#include "exchange/exchange.h"
#include "exchange/last_run.h"

TEST(LastRunTest, TheNextPeriodLeavesNoGap) {
    const struct {
        int ranOn; ///< all days count from today
        Days moved;
        int next, nextToSend;
    } cases[] = {{-1, {today.addDays(-1), today.addDays(-1)}, -8, -1},
                 {-3, {{}, {}}, -10, -3},
                 {0, {today, today}, -7, 0},
                 {0, {today.addDays(-9), today.addDays(-1)}, 0, 0}, // no run up to the present
                 {300, {today, today.addDays(300)}, -7, 0}};        // by a wrong clock
    for (const auto &[ranOn, moved, next, nextToSend] : cases)
        for (const int daysAgain : {7, 0}) {
            TestShop shop, till(shop.path);
            const LastRun run("downsys", dataKind(kinds::Sales), daysAgain);
            EXPECT_EQ(run.firstOfNext(till), today);
            till.clock.time = till.clock.time.addDays(ranOn);
            run.note(till, moved);
            EXPECT_EQ(run.firstOfNext(shop), today.addDays(daysAgain > 0 ? next : nextToSend)) << ranOn;
        }
}

TEST(LastRunTest, DaysThatTheUserLeftOutStayProposed) {
    TestShop shop;
    const LastRun run("downsys", dataKind(kinds::Sales), 1);
    run.note(shop, {today, today});
    shop.clock.time = shop.clock.time.addDays(5);
    run.note(shop, {today.addDays(5), today.addDays(5)});
    EXPECT_EQ(run.firstOfNext(shop), today.addDays(-1));
}
