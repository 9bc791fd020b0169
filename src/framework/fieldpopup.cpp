#include "framework/fieldpopup.h"
#include "framework/dialog.h"
#include "framework/finishwindow.h"
#include "framework/theme.h"
#include <QLabel>

using namespace theme;

Row showFields(const Desk &desk, const FieldPopupSpec &spec, Row record, Editing state) {
    QDialog dialog(desk.parent);
    dialog.setObjectName(spec.name);
    dialog.setWindowTitle(spec.title);
    auto *column = new QVBoxLayout(&dialog);
    column->setContentsMargins(px(12), px(12), px(12), px(12));
    column->setSpacing(px(10));
    auto *form = new Form(desk.under(&dialog), spec.fields, spec.table);
    form->show(record);
    form->setState(state);
    auto *buttons = new ButtonRow;
    buttons->stretch();
    buttons->addMain("確定", "OK", [&] {
        if (form->check()) dialog.accept();
    });
    column->addWidget(label(spec.title, "title"));
    column->addWidget(form, 1);
    column->addWidget(buttons);
    dialog.setMinimumWidth(px(640));
    finishWindow(desk, dialog);
    form->focusFirst();
    if (dialog.exec() == QDialog::Accepted && state != Editing::Browsing) form->takeInto(record);
    return record;
}
