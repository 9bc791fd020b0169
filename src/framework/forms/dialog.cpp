#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_script.h"
#include <QLabel>

using theme::px;

Dialog::Dialog(const Desk &opener, const QString &name, const QString &title, const QString &script)
    : QDialog(opener.parent)
    , desk(opener.under(this))
    , buttons(new ButtonRow(this))
    , m_column(new QVBoxLayout(this)) {
    setObjectName(name);
    shareScript(*this, script);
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

bool Dialog::confirm(Form *form) {
    buttons->stretch();
    buttons->add("取消", "Cancel", [this] { reject(); });
    buttons->addMain("確定", "OK", [this, form] {
        if (form->check()) accept();
    });
    return ask(form);
}
