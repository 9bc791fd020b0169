/*
 * Installs the event filter on the application and sends touches and keys as a user would. The
 * tests cover the long touch that becomes a right click, the selection of whole numbers, and Alt
 * combinations that must not end up as text.
 */
#include "framework/widgets/window_care.h"
#include "support/test_desk.h"
#include <QPlainTextEdit>
#include <QPushButton>

TEST(WindowCare, ARestingFingerIsARightClickOnlyWhereThatHasAUse) {
    const struct {
        Qt::ContextMenuPolicy policy;
        bool rests;
        const char *heard;
    } cases[] = {{Qt::CustomContextMenu, true, "right"},
                 {Qt::CustomContextMenu, false, "left"},
                 {Qt::DefaultContextMenu, true, "left"}};
    for (const auto &each : cases) {
        WindowCare care;
        // The button is held for about 30 ms in all: well beyond 1 and far short of 60'000.
        care.longTouch = each.rests ? 1 : 60'000;
        qApp->installEventFilter(&care);
        QPushButton button;
        button.setContextMenuPolicy(each.policy);
        QString heard;
        QObject::connect(&button, &QPushButton::clicked, [&] { heard += "left"; });
        QObject::connect(&button, &QWidget::customContextMenuRequested, [&] { heard += "right"; });
        show(button, {100, 50});
        QTest::mousePress(button.windowHandle(), Qt::LeftButton);
        for (int round = 0; round < 3; ++round) QTest::qWait(10);
        QTest::mouseRelease(button.windowHandle(), Qt::LeftButton);
        // Comparing the whole text also shows that a long touch doesn't click in addition when the
        // finger is lifted.
        EXPECT_EQ(heard, each.heard);
    }
}

TEST(WindowCare, ATouchSelectsANumberWholeAndTheNextOnePutsTheCursor) {
    const TestCare care;
    QLineEdit number("300");
    number.setProperty("figure", true);
    show(number, {100, 40});
    const auto touchAndType = [&](const QString &digits) {
        QTest::mouseClick(&number, Qt::LeftButton);
        type(number, digits);
        return number.text();
    };
    number.selectAll(); // by a key
    EXPECT_EQ(touchAndType("5"), "5");
    EXPECT_EQ(touchAndType("60"), "60") << "it was just typed";
    // This touch selects the whole number and the one in touchAndType puts the cursor at its
    // middle, right of the short text, so 7 is appended to 60.
    QTest::mouseClick(&number, Qt::LeftButton);
    EXPECT_EQ(touchAndType("7"), "607");

    number.setAlignment(Qt::AlignRight);
    // The digits now stand at the right edge and x = 10 is left of them. A cursor placed there
    // would give 5607; the number has to stay selected instead, so that 5 replaces it.
    for (int touch = 0; touch < 2; ++touch)
        QTest::mouseClick(number.windowHandle(), Qt::LeftButton, {}, {10, 20});
    type(number, "5");
    EXPECT_EQ(number.text(), "5") << "nobody means to write before the first digit";
}

TEST(WindowCare, AnAltKeyThatNobodyUsesTypesNoLetter) {
    WindowCare care;
    qApp->installEventFilter(&care);
    QLineEdit line;
    QPlainTextEdit remark;
    // The two classes handle keys separately, so both are tried. The plain B afterwards shows that
    // ordinary typing still gets through.
    for (QWidget *field : {static_cast<QWidget *>(&line), static_cast<QWidget *>(&remark)}) {
        QTest::keyClick(field, Qt::Key_E, Qt::AltModifier);
        QTest::keyClick(field, Qt::Key_B);
    }
    EXPECT_EQ(line.text(), "b");
    EXPECT_EQ(remark.toPlainText(), "b");
}
