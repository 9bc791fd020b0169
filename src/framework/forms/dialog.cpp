/*
 * Builds a modal window as one column: the title line, then the widgets that the caller adds, and
 * last the row of buttons. The constructor prepares the column, the caller fills it, and ask() or
 * confirm() finishes the window and runs it until it closes. Since ask() puts the buttons in
 * place, widgets belong into the column before that call.
 */
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_script.h"
#include <QLabel>
#include <QToolButton>

using theme::px;

Dialog::Dialog(const Desk &opener, const QString &name, const QString &title, const QString &script)
    : QDialog(opener.parent)
    , desk(opener.under(this))
    , buttons(new ButtonRow(this))
    , m_column(new QVBoxLayout(this))
    , m_titleLine(new QHBoxLayout) {
    setObjectName(name);
    shareScript(*this, script);
    setWindowTitle(title);
    m_column->setContentsMargins(px(16), px(14), px(16), px(16));
    m_column->setSpacing(px(12));
    m_titleLine->addWidget(theme::label(title, "title"), 1);
    m_column->addLayout(m_titleLine);
}

QAbstractButton *Dialog::addKeyboard() {
    if (!m_keyboard) m_titleLine->addWidget(m_keyboard = keyboardButton(desk.shop));
    return m_keyboard;
}

void Dialog::setVisible(bool visible) {
    const QList<QWidget *> controls = findChildren<QWidget *>();
    const auto isPad = [](QWidget *control) { return dynamic_cast<NumberPad *>(control); };
    const auto isTyped = [](QWidget *control) {
        return (control->inherits("QLineEdit") || control->inherits("QPlainTextEdit")) &&
               !control->property("readOnly").toBool();
    };
    // Decided when the window is shown, since the fields are added after the constructor has run.
    // Read-only fields don't count.
    if (visible && std::ranges::any_of(controls, isTyped) && std::ranges::none_of(controls, isPad))
        addKeyboard();
    QDialog::setVisible(visible);
}

bool Dialog::ask(Form *form) {
    m_column->addWidget(buttons);
    finishWindow(desk, *this);
    if (form) form->focusFirst();
    return exec() == Accepted;
}

bool Dialog::confirm(Form *form) {
    buttons->stretch();
    buttons->addLeave("取消", "Cancel");
    // A failed check leaves the window open. `form` is used without a test, so unlike in ask() it
    // must not be null.
    buttons->addMain("確定", "OK", [this, form] {
        if (form->check()) accept();
    });
    return ask(form);
}
