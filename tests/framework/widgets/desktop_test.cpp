/*
 * Runs real shell commands through runDesktopHelper and expects a non-zero exit to count as
 * failure even when it comes after two seconds.
 */
#include "framework/widgets/desktop.h"
#include <QTest>
#include <QWidget>
#include <gtest/gtest.h>

TEST(Desktop, AHelperThatIsSlowToFindNothingHasFailedAllTheSame) {
    QWidget window;
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 60000));
    EXPECT_FALSE(runDesktopHelper("/bin/sh", {"-c", "sleep 2; exit 3"}));
    EXPECT_TRUE(runDesktopHelper("/bin/sh", {"-c", "exit 0"}));
}
