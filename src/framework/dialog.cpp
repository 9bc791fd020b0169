/*
 * Gives dialogs their common frame: a title on top, the content in the middle and a row of buttons
 * below. The caller fills the content and `buttons` after construction and then calls ask() once,
 * which puts the row under everything added so far and waits for the answer.
 */
#include "framework/dialog.h"
#include "base/text.h"
#include "framework/finishwindow.h"
#include "framework/form.h"
#include "framework/theme.h"
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

using theme::px;

ButtonRow::ButtonRow(QWidget *parent) : QWidget(parent), m_row(new QHBoxLayout(this)) {
    m_row->setContentsMargins(0, 0, 0, 0);
    m_row->setSpacing(px(8));
}

QPushButton *ButtonRow::add(const char *chinese, const char *english, const std::function<void()> &pressed) {
    auto *button = new QPushButton(text(chinese, english));
    button->setProperty("touch", true);
    // Push buttons in a dialog are auto-default from the start, so Enter could press one of them
    // by chance. Only addMain() makes a button the default.
    button->setAutoDefault(false);
    m_row->addWidget(button);
    connect(button, &QPushButton::clicked, this, pressed);
    return button;
}

QPushButton *ButtonRow::addMain(const char *chinese, const char *english,
                                const std::function<void()> &pressed) {
    QPushButton *button = add(chinese, english, pressed);
    button->setProperty("kind", "main");
    button->setDefault(true);
    return button;
}

void ButtonRow::stretch() { m_row->addStretch(); }

Dialog::Dialog(const Desk &opener, const QString &name, const QString &title)
    : QDialog(opener.parent)
    , desk(opener.under(this))
    , buttons(new ButtonRow(this))
    , m_column(new QVBoxLayout(this)) {
    setObjectName(name);
    setWindowTitle(title);
    m_column->setContentsMargins(px(16), px(14), px(16), px(16));
    m_column->setSpacing(px(12));
    m_column->addWidget(theme::label(title, "title"));
}

bool Dialog::ask(Form *form) {
    m_column->addWidget(buttons);
    finishWindow(desk, *this);
    if (form) form->focusFirst();
    return exec() == Accepted;
}
