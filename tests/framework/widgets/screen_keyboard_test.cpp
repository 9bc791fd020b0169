#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/window_care.h"
#include "support/test_desk.h"
#include <QFile>
#include <QTest>

TEST(ScreenKeyboard, StartsTheProgramOfTheSettingsOrSaysThatThereIsNone) {
    TestShop shop;
    // The space in the name makes sure that quotes in the setting are respected.
    const QString started = shop.folder.filePath("the keyboard");
    shop.settings.setNamed("keyboard", "touch \"" + started + '"');
    showScreenKeyboard(shop);
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(started); }));
    EXPECT_TRUE(shop.messages.asked.isEmpty());

    shop.settings.setNamed("keyboard", "no-such-keyboard");
    showScreenKeyboard(shop);
    EXPECT_TRUE(shop.messages.last().startsWith("S找不到螢幕鍵盤程式"));
}

TEST(ScreenKeyboard, FindsThatOfTheDesktop) {
    TestShop shop;
    QFile program(shop.folder.filePath("onboard"));
    ASSERT_TRUE(program.open(QFile::WriteOnly));
    // $0 is the path by which the script was run, so the new file appears beside it and proves
    // that this very program was started.
    program.write("#!/bin/sh\ntouch \"$0.started\"\n");
    // Linux refuses to execute a file that is still open for writing.
    program.close();
    program.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    showScreenKeyboard(shop);
    EXPECT_TRUE(QTest::qWaitFor([&] { return shop.folder.exists("onboard.started"); }));
}

TEST(ScreenKeyboard, NoFullScreenCoversIt) {
    TestShop shop;
    // This command ends at once without a window, which leaves only the effect on our own windows.
    shop.settings.setNamed("keyboard", "true");
    WindowCare care;
    qApp->installEventFilter(&care);
    QWidget home;
    home.showFullScreen();
    QDialog open(&home), later(&open);
    const auto cover = [&](QDialog &dialog) {
        dialog.setModal(true);
        show(dialog, home.size());
    };
    cover(open);
    ASSERT_TRUE(open.isFullScreen());
    showScreenKeyboard(shop);
    cover(later);
    for (const QWidget *window : std::initializer_list<QWidget *>{&home, &open, &later}) {
        EXPECT_TRUE(window->isVisible());
        EXPECT_EQ(window->windowState(), Qt::WindowMaximized);
        EXPECT_TRUE(window->windowHandle()->flags().testFlag(Qt::FramelessWindowHint));
    }
}
