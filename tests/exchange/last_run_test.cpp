#include "exchange/exchange.h"
#include "exchange/last_run.h"

TEST(LastRunTest, TheNextPeriodLeavesNoGapAndAWrongClockLosesNothing) {
    const struct {
        int ranOn; ///< all days count from today
        Days moved;
        int next, nextToSend;
    } cases[] = {{-1, {today.addDays(-1), today.addDays(-1)}, -2, 0},
                 {-3, {{}, {}}, -4, -2},
                 {0, {today, today}, -1, 0},
                 {0, {today.addDays(-9), today.addDays(-1)}, 0, 0}, // no run up to the present
                 {300, {today, today.addDays(300)}, -7, -7}};
    for (const auto &[ranOn, moved, next, nextToSend] : cases)
        for (const bool sendsOnce : {false, true}) {
            TestShop shop, till(shop.path);
            const LastRun run("downsys", dataKind(kinds::Sales), sendsOnce);
            EXPECT_EQ(run.firstOfNext(till), today);
            till.clock.time = till.clock.time.addDays(ranOn);
            run.note(till, moved);
            EXPECT_EQ(run.firstOfNext(shop), today.addDays(sendsOnce ? nextToSend : next)) << ranOn;
        }
}

TEST(LastRunTest, DaysThatTheUserLeftOutStayProposed) {
    TestShop shop;
    const LastRun run("downsys", dataKind(kinds::Sales), false);
    run.note(shop, {today, today});
    shop.clock.time = shop.clock.time.addDays(5);
    run.note(shop, {today.addDays(5), today.addDays(5)});
    EXPECT_EQ(run.firstOfNext(shop), today.addDays(-1));
}
