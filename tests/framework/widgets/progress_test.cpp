#include "framework/widgets/progress.h"
#include "support/test_desk.h"
#include <QProgressDialog>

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
        QDialog(&window).exec();
        const bool goesOn = going(0.5);
        EXPECT_TRUE(bar()->isVisible());
        return goesOn;
    });
}
