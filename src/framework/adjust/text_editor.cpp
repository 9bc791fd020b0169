/*
 * Runs an editor window for one text that is tried out while it is typed. Each change restarts a
 * timer; when it runs out, tryOut() hands the text to the caller's function, and what that throws
 * is shown below the text. save() works the same way with the other function and closes the window
 * only if nothing was thrown. The text first given stays in m_work, so reject() can tell whether
 * something would be lost.
 */
#include "framework/adjust/text_editor.h"
#include "base/text.h"
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/paper/report_layout.h"
#include "framework/scripts/script.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/memo_edit.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QScroller>
#include <QSplitter>
#include <QTextBlock>

using namespace theme;

namespace {
// 0 stands for an error that knows no line; save() then leaves the cursor where it is.
int lineOf(const std::exception &error) {
    if (const auto *script = dynamic_cast<const ScriptError *>(&error)) return script->line;
    if (const auto *layout = dynamic_cast<const LayoutError *>(&error)) return layout->line;
    return 0;
}
}

TextEditor::TextEditor(const Desk &desk, const EditedText &work)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_work(work) {
    setWindowTitle(work.title);
    m_text = new MemoEdit(work.text);
    m_text->setObjectName("text");
    m_text->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_text->setStyleSheet(QString("font-family: 'Noto Sans Mono CJK TC'; font-size: %1px").arg(px(15)));
    m_text->setTabStopDistance(4 * m_text->fontMetrics().horizontalAdvance(u' '));
    m_told = label({}, "state");
    m_told->setObjectName("told");
    m_told->setWordWrap(true);
    m_told->setTextInteractionFlags(Qt::TextSelectableByMouse);
    m_place = label({}, "caption");

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(10), px(12), px(12));
    column->setSpacing(px(10));
    auto *head = new QHBoxLayout;
    head->addWidget(label(work.title, "title"), 1);
    head->addWidget(m_place);
    head->addWidget(keyboardButton(m_desk.shop));
    column->addLayout(head);
    auto *parts = new QSplitter;
    parts->setHandleWidth(px(10));
    parts->setChildrenCollapsible(false);
    parts->addWidget(m_text);
    if (work.preview) parts->addWidget(makeSide());
    column->addWidget(parts, 1);
    column->addWidget(m_told);
    auto *buttons = new ButtonRow;
    buttons->stretch();
    buttons->addLeave("取消", "Cancel");
    buttons->addMain("存檔", "Save", [this] { save(); })->setObjectName("savebtn");
    column->addWidget(buttons);

    m_pause.setSingleShot(true);
    m_pause.setInterval(400);
    connect(&m_pause, &QTimer::timeout, this, &TextEditor::tryOut);
    connect(m_text, &QPlainTextEdit::textChanged, &m_pause, qOverload<>(&QTimer::start));
    connect(m_text, &QPlainTextEdit::cursorPositionChanged, this, [this] {
        m_place->setText(text("第 %1 行", "Line %1").arg(m_text->textCursor().blockNumber() + 1));
    });
    finishWindow(m_desk, *this, WindowSize::Full);
    // The halves come from width(), so this waits until finishWindow() is through. Without a
    // preview there is one part, and the second number is ignored.
    parts->setSizes({width() / 2, width() / 2});
    m_text->setFocus();
    goToLine(1);
    // The first check runs as soon as the event loop is reached. start(0) also sets the interval
    // to 0, which is why tryOut() puts it back to 400.
    m_pause.start(0);
}

QWidget *TextEditor::makeSide() {
    auto *side = new QWidget;
    side->setMinimumWidth(px(300));
    auto *column = new QVBoxLayout(side);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(10));
    column->addWidget(m_work.preview, 3);
    if (m_work.pieces.empty()) return side;
    auto *list = new QListWidget;
    // Without focus of its own the list leaves the cursor in the text, where the piece goes in and
    // replaces a selection.
    list->setFocusPolicy(Qt::NoFocus);
    QScroller::grabGesture(list->viewport(), QScroller::TouchGesture);
    for (const auto &[caption, piece] : m_work.pieces) list->addItem(caption);
    connect(list, &QListWidget::itemClicked, this,
            [this, list] { m_text->insertPlainText(m_work.pieces[size_t(list->currentRow())].second); });
    column->addWidget(list, 2);
    return side;
}

void TextEditor::tell(const QString &problem) {
    m_told->setText(problem.isEmpty() ? text("內容正確", "No mistakes found") : problem);
    mark(m_told, "busy", !problem.isEmpty());
}

void TextEditor::tryOut() {
    m_pause.setInterval(400);
    try {
        m_work.tryOut(m_text->toPlainText());
        tell({});
    } catch (const std::exception &error) {
        tell(inWords(error));
    }
}

void TextEditor::save() {
    try {
        m_work.save(m_text->toPlainText());
        accept();
    } catch (const std::exception &error) {
        tell(inWords(error));
        // Only here does an error move the cursor; in tryOut() it would jump away while the user
        // types.
        if (const int line = lineOf(error)) goToLine(line);
        m_text->setFocus();
    }
}

void TextEditor::goToLine(int line) {
    m_text->setTextCursor(QTextCursor(m_text->document()->findBlockByNumber(line - 1)));
}

void TextEditor::reject() {
    // Text that was changed and changed back counts as unchanged and closes without a question.
    // Escape and the window's close button come here too.
    if (m_text->toPlainText() == m_work.text ||
        m_desk.shop.messages.ask(
            text("N修改的內容尚未存檔,是否放棄?", "NYour changes are not saved. Discard them?")))
        QDialog::reject();
}
