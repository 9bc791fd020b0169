#include "pos/call_number.h"
#include "core/numbers.h"
#include "framework/dialog.h"
#include "framework/finishwindow.h"
#include "framework/form.h"
#include "framework/numberpad.h"
#include "framework/screenkeyboard.h"
#include "framework/theme.h"
#include <QLabel>

using namespace theme;

void changeCallNumber(const Desk &desk) {
    QDialog dialog(desk.parent);
    dialog.setObjectName("snoset");
    dialog.setWindowTitle("流水叫號設定");
    auto *form = new Form(desk.under(&dialog), {field::number("目前編號", "usesno").width(9).span(12)});
    form->setValue("usesno", desk.shop.store.readValue("SELECT usesno FROM seqno ORDER BY id"));
    form->setState(Editing::Changing);
    const auto set = [&](Decimal number) {
        setusesno(desk.shop.store, number);
        dialog.accept();
    };
    auto *buttons = new ButtonRow;
    buttons->add("鍵盤", "Keyboard", [&] {
        form->focusFirst();
        showScreenKeyboard(desk.shop);
    });
    buttons->stretch();
    buttons->add("歸零", "Zero", [&] { set(0); });
    buttons->addMain("確定", "OK", [&] { set(form->value("usesno").number()); });

    auto *column = new QVBoxLayout(&dialog);
    column->setContentsMargins(px(16), px(14), px(16), px(16));
    column->setSpacing(px(12));
    column->addWidget(label(dialog.windowTitle(), "title"));
    column->addWidget(form);
    column->addWidget(new NumberPad);
    column->addWidget(buttons);
    finishWindow(desk, dialog);
    form->focusFirst();
    dialog.exec();
}
