/*
 * Shows one record in a form of its own and gives it back, changed only if the dialog was accepted
 * in a state that allows editing. While browsing, check() finds no open field and OK just closes.
 */
#include "framework/fieldpopup.h"
#include "framework/dialog.h"
#include "framework/screenkeyboard.h"
#include "framework/theme.h"

Row showFields(const Desk &desk, const FieldPopupSpec &spec, Row record, Editing state) {
    Dialog dialog(desk, spec.name, spec.title);
    auto *form = dialog.add(new Form(dialog.desk, spec.fields, spec.table), 1);
    form->show(record);
    form->setState(state);
    if (state != Editing::Browsing)
        dialog.buttons->add("鍵盤", "Keyboard", [&] { showScreenKeyboard(desk.shop); });
    dialog.buttons->stretch();
    dialog.buttons->addMain(spec.leave, "OK", [&] {
        if (form->check()) dialog.accept();
    });
    dialog.setMinimumWidth(theme::px(640));
    if (dialog.ask(form) && state != Editing::Browsing) form->takeInto(record);
    return record;
}
