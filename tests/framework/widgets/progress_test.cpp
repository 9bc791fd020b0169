/*
 * Runs work under withProgress and checks what the Going callback returns and when the bar is
 * visible. The callback reports the progress and tells the work whether to go on.
 */
#include "framework/widgets/progress.h"
#include "support/test_desk.h"
#include <QProgressDialog>

TEST(Progress, OnlyEscOrATouchStopsTheWork) {
    QWidget window;
    show(window);
    withProgress(&window, "work", [&](const Going &going) {
        QTest::qWait(500);
        EXPECT_TRUE(going(0.1));
        auto *bar = QApplication::activeModalWidget();
        // ASSERT_TRUE contains a bare return and would not compile in a lambda that returns bool,
        // hence the check followed by an explicit return.
        EXPECT_TRUE(bar);
        if (!bar) return false;
        press(*bar, Qt::Key_Return);
        EXPECT_TRUE(going(0.2));
        press(*bar, Qt::Key_Escape);
        EXPECT_FALSE(going(0.3));
        return false;
    });
}

TEST(Progress, NeverCoversAMessageAndComesBackAfterIt) {
    QDialog window;
    window.setModal(true);
    show(window);
    const auto bar = [&] { return window.findChild<QProgressDialog *>(); };
    withProgress(&window, "work", [&](const Going &going) {
        inDialog([&](QWidget &message) {
            QTest::qWait(600); // longer than the bar takes to appear
            EXPECT_EQ(QApplication::activeModalWidget(), &message);
            EXPECT_FALSE(bar()->isVisible());
            press(message, Qt::Key_Escape);
        });
        // The bar becomes due while this dialog's event loop runs; the next call of going has to
        // bring it up.
        QDialog(&window).exec();
        const bool goesOn = going(0.5);
        EXPECT_TRUE(bar()->isVisible());
        return goesOn;
    });
}
