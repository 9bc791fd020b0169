#include "pos/sale_dialogs.h"
#include "core/attempt.h"
#include "framework/adjust/adjust.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/forms/keypad.h"
#include "framework/scripts/script.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_care.h"
#include "pos/sale_scripts.h"
#include "store/rows.h"
#include "trade/goods/goods_code.h"

using theme::px;

namespace {
/// Goods that are scanned here are meant to be sold. Any other code is text, such as the number of an order.
class RemarkWindow : public Dialog {
public:
    explicit RemarkWindow(const Desk &opener) : Dialog(opener, "outprem", "備註輸入視窗", "outpcomm") {}
    std::optional<Value> scannedGoods;

protected:
    void customEvent(QEvent *event) override {
        if (event->type() != ScanEvent::type) return;
        const auto *scan = static_cast<ScanEvent *>(event);
        if (!findCode(desk.shop, scan->code).goods) return;
        event->accept();
        scan->takeBack();
        scannedGoods = scan->code;
        accept();
    }
};

/// There is no cancelling: what is typed stays.
std::optional<Value> editRemark(const Desk &desk, const Values &) {
    Sale &sale = desk.sale();
    RemarkWindow dialog(desk);
    auto *form = dialog.add(new Form(dialog.desk, {field::text("備　　註", "remark2").span(12)}, "outp"));
    form->show(sale.header());
    form->setState(Editing::Changing);
    dialog.buttons->stretch();
    dialog.buttons->addMain("離開", "Close", [&] { dialog.accept(); });
    dialog.setMinimumWidth(px(640));
    dialog.ask(form);
    sale.set("remark2", form->value("remark2"));
    return dialog.scannedGoods;
}

std::vector<FormField> combinationFields() {
    const auto count = [](const char *caption, const char *name) {
        return field::text(caption, name).width(20).span(12);
    };
    return {count("組合商品", "goodno").readOnly(),
            count("商品名稱", "goodname").width(98).readOnly(),
            count("漆彈人數", "qty1"),
            count("烤肉份數", "qty4"),
            count("大人人數", "qty2"),
            count("小孩人數", "qty3")};
}

void adjustCombination(const Desk &desk) {
    if (desk.shop.session.may(Session::Adjust) && findScript(desk.shop, "udf_calprice").isEmpty())
        desk.shop.messages.msgbox("S檔案不存在,執行預設程式!");
    else
        editScript(desk, "udf_calprice", "程式");
}

std::optional<Value> enterCombination(const Desk &desk, const Values &arguments) {
    Shop &shop = desk.shop;
    Dialog dialog(desk, "bomadd", "組合商品輸入視窗");
    auto *form = new Form(dialog.desk, combinationFields());
    form->setValue("goodno", arguments.at(0));
    form->setValue("goodname", LineGoods(shop.store.find("goods", "goodno", arguments.at(0))).name);
    form->setState(Editing::Changing);
    for (const char *count : {"qty1", "qty2", "qty3", "qty4"})
        form->editor(count)->setProperty("figure", true);
    auto *sides = new QHBoxLayout(dialog.add(new QWidget));
    sides->setContentsMargins(0, 0, 0, 0);
    sides->setSpacing(px(12));
    sides->addWidget(form, 5);
    sides->addWidget(new Keypad(dialog.desk, *form, {.target = KeypadSpec::Focus}), 4);

    const auto confirm = [&] {
        const Row entry =
            joined(form->values(), {{"saleprice", arguments.at(1)}, {"tradeqty", arguments.at(2)}});
        if (attempt(shop, [&] { addCombination(shop, desk.sale(), entry); })) dialog.accept();
    };
    dialog.buttons->add("調整", "Adjust", [&] { adjustCombination(dialog.desk); });
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", confirm);
    dialog.setMinimumWidth(px(780));
    return dialog.ask(form) ? std::optional(arguments.at(0)) : std::nullopt;
}
}

void addSaleDialogs(WindowTable &windows) {
    windows.add("outprem", editRemark);
    windows.add("bomadd", enterCombination);
}
