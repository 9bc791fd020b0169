/*
 * Shows a message in the manner that its first letter asks for and gives the answer. For C and D,
 * msgbox() puts a StatusLine over the window; other letters are looked up in the table of
 * kindOf(), and a Box built from the entry asks and waits. m_status holds the line between calls,
 * and every call removes it before showing anything else. The line also takes itself away on the
 * next key or click, through an event filter on the whole application.
 */
#include "framework/widgets/message_box.h"
#include "base/text.h"
#include "framework/widgets/button_row.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QGridLayout>
#include <QLabel>
#include <QProgressDialog>
#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>

namespace {
struct Kind {
    char letter;
    const char *sign;
    const char *caption;
    QList<Answer> answers; ///< from left to right; as in every dialog, the one that goes ahead is the last
    // onEnter names the button that has the focus at first; onEscape is the answer when the box
    // closes without a button.
    Answer onEnter, onEscape;
};

const Kind *kindOf(QChar letter) {
    using enum Answer;
    // Static, because msgbox() works with a pointer into it. Y and N offer the same buttons, but
    // Enter means Yes for Y and No for N.
    static const Kind kinds[] = {
        {'S', "i", "訊息視窗", {Ok}, Ok, Ok},
        {'W', "!", "警示視窗", {Ok}, Ok, Ok},
        {'X', "!", "警示視窗", {Cancel, Ok}, Ok, Cancel},
        {'Y', "?", "選擇視窗", {No, Yes}, Yes, No},
        {'N', "?", "訊息視窗", {No, Yes}, No, No},
        {'Z', "?", "選擇視窗", {Cancel, No, Yes}, Yes, Cancel},
        {'R', "?", "訊息視窗", {Cancel, Retry}, Retry, Cancel},
        {'I', "?", "訊息視窗", {Abort, Ignore, Retry}, Abort, Abort},
    };
    for (const Kind &kind : kinds)
        if (letter == QLatin1Char(kind.letter)) return &kind;
    return nullptr;
}

struct Caption {
    const char *chinese, *english;
};

Caption captionOf(Answer answer) {
    switch (answer) {
    case Answer::Cancel: return {"取消(&C)", "&Cancel"};
    case Answer::Abort: return {"中止(&A)", "&Abort"};
    case Answer::Retry: return {"重試(&R)", "&Retry"};
    case Answer::Ignore: return {"略過(&I)", "&Ignore"};
    case Answer::Yes: return {"是(&Y)", "&Yes"};
    case Answer::No: return {"否(&N)", "&No"};
    default: return {"確定", "OK"};
    }
}

QWidget *windowInUse() {
    if (QWidget *modal = QApplication::activeModalWidget()) return modal;
    return QApplication::activeWindow();
}

/// A progress bar is too small for a status, which stands over the window below it.
QWidget *windowForStatus() {
    QWidget *window = windowInUse();
    if (qobject_cast<QProgressDialog *>(window) && window->parentWidget())
        return window->parentWidget()->window();
    return window;
}

/// Not a QMessageBox: there a single letter presses a button, and a scanned code is full of them.
class Box : public QDialog {
public:
    Box(const Kind &kind, const QString &message) : QDialog(windowInUse()), m_answer(kind.onEscape) {
        setWindowTitle(text(kind.caption, "Message window"));
        auto *sign = theme::label(kind.sign, "sign");
        sign->setProperty("warning", *kind.sign == '!');
        sign->setAlignment(Qt::AlignCenter);
        auto *shown = theme::label(message, "message");
        shown->setWordWrap(true);
        // Applies the style sheet now, since the width below is measured with its font.
        shown->ensurePolished();
        const int unbroken = shown->fontMetrics().size(0, message).width() + theme::px(4);
        // With px() at scale one, a message 200 wide gets 360, one of 450 gets 454, and one of 900
        // gets 600 and wraps.
        shown->setMinimumWidth(std::clamp(unbroken, theme::px(360), theme::px(600)));

        auto *layout = new QGridLayout(this);
        layout->setContentsMargins(theme::px(24), theme::px(24), theme::px(24), theme::px(20));
        layout->setHorizontalSpacing(theme::px(18));
        layout->setVerticalSpacing(theme::px(24));
        layout->addWidget(sign, 0, 0, Qt::AlignTop);
        layout->addWidget(shown, 0, 1);
        auto *buttons = new ButtonRow(this); // needs its parent now, or no button could take the focus
        buttons->stretch();
        for (const Answer answer : kind.answers) {
            const auto [chinese, english] = captionOf(answer);
            const auto give = [this, answer] {
                m_answer = answer;
                accept();
            };
            if (answer == kind.onEnter)
                buttons->addMain(chinese, english, give)->setFocus();
            else
                buttons->add(chinese, english, give);
        }
        layout->addWidget(buttons, 1, 0, 1, 2);
    }
    Answer ask() {
        exec();
        return m_answer;
    }

private:
    Answer m_answer;
};
}

/// A line of text over the window in use. It goes with the next key or click.
class MessageBoxes::StatusLine : public QLabel {
public:
    StatusLine(const QString &text, QWidget *window)
        : QLabel(text, window, window ? Qt::Widget : Qt::ToolTip) {
        setAttribute(Qt::WA_DeleteOnClose);
        setTextFormat(Qt::PlainText);
        setProperty("role", "status");
        const QRect around = window ? window->rect() : QApplication::primaryScreen()->availableGeometry();
        adjustSize();
        move(around.center().x() - width() / 2, around.top() + around.height() / 4);
        show();
        // Without a window the line is a window of its own and needs some events processed to
        // appear; the user's keys and clicks stay queued.
        if (!window) QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        repaint(); // the caller is about to work without processing events
        qApp->installEventFilter(this);
    }
    void waitForKey() {
        QEventLoop loop;
        // The line deletes itself when it closes, and that ends the loop. After exec() this object
        // is gone, so nothing may touch a member there.
        connect(this, &QObject::destroyed, &loop, &QEventLoop::quit);
        m_waiting = true;
        loop.exec();
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override {
        switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::Shortcut: // such as the Esc that stops a bar
        case QEvent::MouseButtonPress:
        case QEvent::TouchBegin: break;
        default: return false;
        }
        qApp->removeEventFilter(this);
        close();
        // With D the key or click is swallowed, as it only dismissed the line; with C it goes on
        // and does its usual work. close() deletes later, so the member can still be read.
        return m_waiting;
    }

private:
    bool m_waiting = false;
};

MessageBoxes::~MessageBoxes() { delete m_status; }

Answer MessageBoxes::msgbox(const QString &message) {
    // An empty message has a null letter, which no kind has, and gives Answer::None. "yGo on?"
    // counts as Y and shows "Go on?".
    const QChar letter = message.isEmpty() ? QChar() : message[0].toUpper();
    const QString shown = message.mid(1).trimmed();
    delete m_status;
    if (letter == 'C' || letter == 'D') {
        m_status = new StatusLine(shown, windowForStatus());
        // C returns while the line still shows, D only after a key or click.
        if (letter == 'D') m_status->waitForKey();
        return Answer::None;
    }
    const Kind *kind = kindOf(letter);
    if (!kind) return Answer::None;
    return Box(*kind, shown).ask();
}
