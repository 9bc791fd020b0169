#include "pos/line_editor.h"
#include "core/format.h"
#include "framework/dialog.h"
#include "framework/finishwindow.h"
#include "framework/form.h"
#include "framework/numberpad.h"
#include "framework/theme.h"
#include "trade/line_changes.h"
#include <QLabel>
#include <QLineEdit>

using namespace theme;

void editLine(const Desk &desk, Sale &sale, int at) {
    const Settings &settings = desk.shop.settings;
    const SaleLine line = sale.line(at);
    QDialog dialog(desk.parent);
    dialog.setObjectName("qtyset2");
    dialog.setWindowTitle("修改項次");
    auto *column = new QVBoxLayout(&dialog);
    column->setContentsMargins(px(12), px(12), px(12), px(12));
    column->setSpacing(px(10));
    column->addWidget(label(line.goods.name + "  X " + quantityText(settings, line.quantity()), "title"));

    using namespace field;
    auto *form = new Form(desk.under(&dialog),
                          {
                              number("數量:", "tradeqty").quantity().span(6),
                              number("單價:", "saleprice").price().span(6),
                              text("備註:", "rem").span(12).when(Setting::pos_line_remark),
                              number("總價:", "gamount").amount().span(12).readOnly(),
                          },
                          "opitem");
    form->show(line.row());
    form->setState(Editing::Changing);
    const auto typed = [form](const char *name, Decimal old) {
        const auto *box = static_cast<QLineEdit *>(form->editor(name));
        return box->text().trimmed().isEmpty() ? old : Decimal::from(box->text());
    };
    const auto showAmount = [&] {
        const Decimal amount = typed("tradeqty", line.quantity()) * typed("saleprice", line.price());
        form->setValue("gamount", amount.rounded(sale.rules().amountDecimals));
    };
    QObject::connect(form, &Form::edited, &dialog, showAmount);
    showAmount();
    column->addWidget(form);
    column->addWidget(new NumberPad, 1);

    auto *buttons = new ButtonRow;
    buttons->stretch();
    buttons->add("取消", "Cancel", [&] { dialog.reject(); });
    buttons->addMain("確定", "OK", [&] {
        try {
            const QString remark = form->editor("rem") ? form->value("rem").text() : line.remark();
            changeLine(sale, at, typed("tradeqty", line.quantity()), typed("saleprice", line.price()),
                       remark);
            dialog.accept();
        } catch (const Refusal &refusal) {
            desk.shop.messages.msgbox(refusal.text());
        }
    });
    column->addWidget(buttons);
    finishWindow(desk, dialog);
    form->focusFirst();
    static_cast<QLineEdit *>(form->editor("tradeqty"))->selectAll();
    dialog.exec();
}
