/*
 * Blocks the thread as long work would and checks which timers run during notice.show.
 */
#include "framework/widgets/wait_notice.h"
#include "support/test_desk.h"
#include <QThread>

TEST(WaitNoticeTest, TheClockGoesOnAndOtherWorkWaitsForItsTurn) {
    TestMessages messages;
    WaitNotice notice(messages);
    QTimer clock;
    int ticks = 0, works = 0;
    clock.setProperty("runsWhileWaiting", true);
    QObject::connect(&clock, &QTimer::timeout, [&] { ++ticks; });
    clock.start(1);
    // This is due long before the 15 ms of sleep are over, but it lacks the clock's property and
    // so waits until after show(false).
    QTimer::singleShot(1, &clock, [&] { ++works; });
    for (int i = 0; i < 3; ++i) {
        QThread::msleep(5);
        notice.show(true);
    }
    EXPECT_EQ(messages.asked.size(), 1);
    EXPECT_GT(ticks, 0);
    EXPECT_EQ(works, 0);
    notice.show(false);
    EXPECT_TRUE(QTest::qWaitFor([&] { return works == 1; }));
}
