/*
 * Drives msgbox with real key presses and checks the answer, caption and text that follow from the
 * first letter of each message. Questions open a window that must be answered, whereas a C message
 * puts a label on the window in use and returns at once. The later tests mix these with scanner
 * input, a progress bar and arrow keys, where a key could easily end up in the wrong place.
 */
#include "framework/widgets/message_box.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/window_care.h"
#include "support/test_desk.h"
#include <QLabel>
#include <QLineEdit>
#include <QProgressDialog>

TEST(MessageBoxes, AnswerByKeyAndSayWhatKindTheyAre) {
    struct Case {
        const char *message, *caption, *shown;
        Qt::Key key;
        Answer answer;
    };
    const Case cases[] = {
        {"S 請輸入正確的項次編號", "訊息視窗", "請輸入正確的項次編號", Qt::Key_Return, Answer::Ok},
        {"w此統編輸入錯誤請重新輸入", "警示視窗", "此統編輸入錯誤請重新輸入", Qt::Key_Escape, Answer::Ok},
        {"X無日期", "警示視窗", "無日期", Qt::Key_Escape, Answer::Cancel},
        {"Y是否<b>刪除</b>", "選擇視窗", "是否<b>刪除</b>", Qt::Key_Return, Answer::Yes},
        {"Y是否刪除", "選擇視窗", "是否刪除", Qt::Key_Escape, Answer::No},
        {"N是否確定刪除?", "訊息視窗", "是否確定刪除?", Qt::Key_Return, Answer::No},
        {"N是否確定刪除?", "訊息視窗", "是否確定刪除?", Qt::Key_Space, Answer::No},
        {"Z是否存檔", "選擇視窗", "是否存檔", Qt::Key_Escape, Answer::Cancel},
        {"R無回應", "訊息視窗", "無回應", Qt::Key_Return, Answer::Retry},
        {"I無回應", "訊息視窗", "無回應", Qt::Key_Return, Answer::Abort},
    };
    MessageBoxes messages;
    // The keys are arranged before msgbox is called, because the call comes back only with the
    // answer.
    for (const Case &c : cases) {
        inDialog([&](QWidget &window) {
            EXPECT_EQ(window.windowTitle(), c.caption);
            EXPECT_EQ(window.findChildren<QLabel *>().last()->text(), c.shown);
            press(window, c.key);
        });
        EXPECT_EQ(messages.msgbox(c.message), c.answer) << c.message;
    }
    // The letter has to be the very first character. With a space before it, or with no text, the
    // answer is None, and no key is prepared here that could close a window.
    EXPECT_EQ(messages.msgbox(" S沒有種類"), Answer::None);
    EXPECT_EQ(messages.msgbox(""), Answer::None);
}

TEST(MessageBoxes, AScanDoesNotAnswerAndTheWindowBelowGetsTheNextOne) {
    WindowCare care;
    care.scannerPause = 1000; // the machine may be busy
    qApp->installEventFilter(&care);
    QDialog screen;
    auto *input = new QLineEdit(&screen);
    show(screen);

    MessageBoxes messages;
    inDialog([](QWidget &window) {
        // The text holds Y, N and a final Return, each of which could answer the question.
        // Arriving in quick succession they count as a scan, so the window stays until Escape.
        type(window, "YN 4710088410037\r");
        EXPECT_TRUE(window.isVisible());
        press(window, Qt::Key_Escape);
    });
    EXPECT_EQ(messages.msgbox("Y是否作廢"), Answer::No);
    type(screen, "4710\r");
    EXPECT_EQ(input->text(), "4710");
}

TEST(MessageBoxes, AStatusGoesWithTheNextKeyWhichIsNotLost) {
    QDialog screen;
    auto *input = new QLineEdit(&screen);
    show(screen);
    MessageBoxes messages;
    messages.msgbox("C整理中");
    messages.msgbox("C完成");
    // The second status replaces the first, so there is one label and not two.
    ASSERT_EQ(screen.findChildren<QLabel *>().size(), 1);
    EXPECT_EQ(screen.findChild<QLabel *>()->text(), "完成");
    type(screen, "7");
    EXPECT_EQ(input->text(), "7");
    // A label removed by deleteLater is still found as a child until its DeferredDelete event is
    // delivered, which this forces.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(screen.findChild<QLabel *>());
}

TEST(MessageBoxes, AStatusGoesWithTheEscThatStopsABar) {
    QDialog screen;
    show(screen);
    MessageBoxes messages;
    withProgress(&screen, "work", [&](const Going &going) {
        QTest::qWait(600); // longer than the bar takes to appear
        going(0.4);
        messages.msgbox("C整理中");
        // The bar is a child of the screen and has a label of its own, so a search through all
        // levels would find that one too.
        EXPECT_TRUE(screen.findChild<QLabel *>("", Qt::FindDirectChildrenOnly));
        press(*screen.findChild<QProgressDialog *>(), Qt::Key_Escape);
        return going(0.5);
    });
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(screen.findChild<QLabel *>("", Qt::FindDirectChildrenOnly));
}

TEST(MessageBoxKeys, EnterGivesTheAnswerThatAnArrowHasLedTo) {
    MessageBoxes boxes;
    inDialog([](QWidget &box) {
        // Return alone answers Yes to a Y message, as in the table above, so No shows that the
        // arrow has moved the choice.
        press(box, Qt::Key_Left);
        press(box, Qt::Key_Return);
    });
    EXPECT_EQ(boxes.msgbox("Y確定刪除本筆資料"), Answer::No);
}
