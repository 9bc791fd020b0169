#include "trade/stored_sale/refund.h"
#include "core/format.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "trade/sale/sale.h"
#include <QPushButton>

using namespace field;
using theme::px;

namespace {
FormField cardKind() { return options("信用卡別", "cardtype", cardKinds, 1); }

/// The form with digit keys on its right.
Form *addWithPad(Dialog &dialog, std::vector<FormField> fields) {
    auto *form = new Form(dialog.desk, std::move(fields), "outp");
    form->setState(Editing::Changing);
    form->setMinimumWidth(px(580));
    auto *columns = new QHBoxLayout(dialog.add(new QWidget));
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(px(12));
    columns->addWidget(form, 1);
    columns->addWidget(new NumberPad);
    return form;
}

/// Is handed a record and sets its crdno and cardtype. Cancelled or without a number, it answers nothing.
std::optional<Value> askCard(const Desk &desk, const Values &) {
    Dialog dialog(desk, "idnoadd", "信用卡號輸入視窗");
    Form *form = addWithPad(dialog, {text("信用卡號", "crdno").span(12), cardKind()});
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] { dialog.accept(); });
    if (!dialog.ask(form)) return std::nullopt;
    const QString digits = keptOfCardNumber(form->value("crdno").text());
    if (digits.isEmpty()) return std::nullopt;
    desk.record().set("crdno", digits);
    desk.record().set("cardtype", form->value("cardtype").integer());
    return digits;
}

Decimal paidOut(const Row &tenders) {
    Decimal sum;
    for (const std::string_view field : refundFields())
        sum += field == "retcash" ? -tenders[field].number() : tenders[field].number();
    return sum;
}

/// Any sum may be refunded, but a slip of the finger must not empty the drawer unnoticed.
bool sumIsMeant(const Shop &shop, const Row &sale, const Row &refund) {
    const Decimal paid = paidOut(sale), now = paidOut(refund);
    return now == paid ||
           shop.messages.ask(QString("N退款合計 %1 與結帳時收的 %2 不符,是否繼續")
                                 .arg(amountText(shop.settings, now), amountText(shop.settings, paid)));
}

/// Is handed the refund of a sale, and changes its tenders into what is paid out.
std::optional<Value> askRefund(const Desk &desk, const Values &) {
    const auto amount = [](const char *caption, const char *column) {
        return number(caption, column).amount().span(6);
    };
    Row sale = desk.record();
    const auto other = [&](Tender tender) {
        return amount(otherTenderName(desk.shop.settings, sale, tender).toUtf8(), factsOf(tender).field);
    };
    Dialog dialog(desk, "backpay", "退貨退款方式輸入視窗");
    Form *form = addWithPad(
        dialog,
        {amount("退貨總計", "tamount").readOnly(), amount("簽帳沖回", "debtamt").readOnly(),
         amount("收現金額", "cashpay"), amount("禮券金額", "billpay"), amount("預付卡額", "pcardpay"),
         amount("刷卡金額", "crdpay"), other(Tender::Other1), other(Tender::Other2), other(Tender::Other3),
         amount("找零金額", "retcash"), cardKind(), text("信用卡號", "crdno").readOnly()});
    sale.set("crdno", keptOfCardNumber(sale["crdno"].text()));
    form->show(sale);
    dialog.buttons
        ->add("卡號", "Card number",
              [&] {
                  if (!dialog.desk.with(sale).open("idnoadd")) return;
                  for (const char *column : {"crdno", "cardtype"}) form->setValue(column, sale[column]);
              })
        ->setObjectName("card");
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons
        ->addMain("確定", "OK",
                  [&] {
                      if (form->check() && sumIsMeant(desk.shop, sale, form->values())) dialog.accept();
                  })
        ->setObjectName("ok");
    if (!dialog.ask(form)) return std::nullopt;
    form->takeInto(desk.record());
    return true;
}
}

void addRefundWindows(WindowTable &windows) {
    windows.add("backpay", askRefund);
    windows.add("idnoadd", askCard);
}
