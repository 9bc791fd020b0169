/*
 * Signs another person in while a sale is open. The dialog stays up until handOver() succeeds or
 * it is cancelled, and after success the sale and the shop's session both name the newcomer.
 */
#include "pos/shift_change.h"
#include "framework/forms/dialog.h"
#include "framework/kinds/staff_check.h"
#include "framework/widgets/theme.h"
#include "trade/sale/sale.h"
#include <QLabel>
#include <QPushButton>

// Gives false, with sale and session as they were, when nobody signs in or the person has no
// shift; changeShift() then leaves its dialog open.
static bool handOver(const Desk &desk, Sale &sale) {
    const auto person = checkStaff(desk, {.name = "class2", .shift = true});
    if (!person || person->shift.isEmpty()) {
        desk.shop.messages.msgbox("S 請輸入正確的登入資訊或班別有誤,無法換班");
        return false;
    }
    sale.set("salesno", person->account);
    sale.set("schno", person->shift);
    desk.shop.session = person->session;
    return true;
}

void changeShift(const Desk &desk, Sale &sale) {
    Dialog dialog(desk, "transch", "換班視窗");
    const QString shift = desk.shop.session.shift;
    dialog.add(theme::label("目前班別  " + (shift.isEmpty() ? "－" : shift), "caption"));
    dialog.buttons->add("班別報表", "Shift report", [&] { dialog.desk.open("pdateclass3"); });
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons
        ->addMain("換班作業", "Change shift",
                  [&] {
                      if (handOver(dialog.desk, sale)) dialog.accept();
                  })
        ->setFocus();
    dialog.ask();
}
