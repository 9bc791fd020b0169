#include "pos/shift_change.h"
#include "framework/dialog.h"
#include "framework/finishwindow.h"
#include "framework/staffcheck.h"
#include "framework/theme.h"
#include "trade/sale.h"
#include <QLabel>
#include <QPushButton>

using namespace theme;

static bool handOver(const Desk &desk, Sale &sale) {
    const auto person = checkStaff(desk, {.name = "class2", .shift = true});
    if (!person || person->shift.isEmpty()) {
        desk.shop.messages.msgbox("S 請輸入正確的登入資訊或班別有誤,無法換班");
        return false;
    }
    sale.set("salesno", person->account);
    sale.set("schno", person->shift);
    desk.shop.session.shift = person->shift;
    return true;
}

void changeShift(const Desk &desk, Sale &sale) {
    QDialog dialog(desk.parent);
    dialog.setObjectName("transch");
    dialog.setWindowTitle("換班視窗");
    const Desk here = desk.under(&dialog);
    auto *column = new QVBoxLayout(&dialog);
    column->setContentsMargins(px(16), px(14), px(16), px(16));
    column->setSpacing(px(16));
    const QString shift = desk.shop.session.shift;
    column->addWidget(label(dialog.windowTitle(), "title"));
    column->addWidget(label("目前班別  " + (shift.isEmpty() ? "－" : shift), "caption"));
    auto *buttons = new ButtonRow;
    buttons->add("班別報表", "Shift report", [&] { here.open("pdateclass3"); });
    buttons->add("取消", "Cancel", [&] { dialog.reject(); });
    buttons
        ->addMain("換班作業", "Change shift",
                  [&] {
                      if (handOver(here, sale)) dialog.accept();
                  })
        ->setFocus();
    column->addWidget(buttons);
    finishWindow(desk, dialog);
    dialog.exec();
}
