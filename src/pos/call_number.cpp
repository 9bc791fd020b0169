/*
 * Shows the stored call number in a small dialog and replaces it on request. 歸零 and 確定 share one
 * function, which stores the number before it accepts the dialog; cancelling stores nothing.
 */
#include "pos/call_number.h"
#include "core/numbers.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/number_pad.h"
#include <QAbstractButton>

bool changeCallNumber(const Desk &desk) {
    Dialog dialog(desk, "snoset", "流水叫號設定");
    auto *form = dialog.add(new Form(dialog.desk, {field::number("目前編號", "usesno").width(9).span(12)}));
    form->setValue("usesno", desk.shop.store.readValue("SELECT usesno FROM seqno ORDER BY id"));
    form->setState(Editing::Changing);
    const auto set = [&](Decimal number) {
        setusesno(desk.shop.store, number);
        dialog.accept();
    };
    // `pressed` comes before `clicked`, so the form has the focus again by the time the click is
    // handled.
    QObject::connect(dialog.addKeyboard(), &QAbstractButton::pressed, form, &Form::focusFirst);
    dialog.buttons->add("歸零", "Zero", [&] { set(0); });
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] { set(form->value("usesno").number()); });
    dialog.add(new NumberPad);
    return dialog.ask(form);
}
