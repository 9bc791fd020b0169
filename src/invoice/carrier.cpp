/*
 * Lets the cashier enter a carrier or a donation code for the open sale, and search the charities
 * by code or name. The entry is held in the form until OK; checkEntry then judges it as a whole,
 * and only an accepted entry reaches the sale. The charity search is a query dialog opened from
 * the code field, with its own row source so that missing short names can be filled in before
 * filtering.
 */
#include "core/attempt.h"
#include "framework/kinds/query_dialog.h"
#include "framework/widgets/theme.h"
#include "trade/invoice/invoice_plan.h"
#include <QPushButton>
#include <QRegularExpression>

using namespace field;

namespace {
// Throws a Refusal at the first rule that is broken. An empty carrier is allowed, a code and the
// donation mark must come together, and a buyer's business number rules out a donation.
void checkEntry(Store &store, const QString &carrier, const QString &code, bool donated,
                const QString &businessNumber) {
    static const QRegularExpression donationCode("^[0-9]{1,7}$");
    if (!carrier.isEmpty() && !isCarrier(carrier)) throw Refusal("S 載具格式錯誤、請確認!");
    // Without a code, only the donation mark can still be wrong; the remaining rules all concern
    // the code.
    if (code.isEmpty()) {
        if (donated) throw Refusal("S 勾選捐贈請輸入愛心碼!");
        return;
    }
    if (!donated) throw Refusal("S 輸入愛心碼請勾選捐贈!");
    if (!businessNumber.isEmpty()) throw Refusal("S 有買方統編的發票不可捐贈!");
    // The form of the code, one to seven digits, is tested before the store is searched for it.
    if (!donationCode.match(code).hasMatch()) throw Refusal("S 愛心碼格式錯誤、請確認!");
    if (!store.find("lovecode", "loveid", code)) throw Refusal("S 愛心碼錯誤、請確認是否輸入正確!");
}

/// The boxes are wider than a carrier and a code, so that a longer one is refused instead of being cut.
std::optional<Value> enterCarrier(const Desk &desk, const Values &) {
    Sale &sale = desk.sale();
    Dialog dialog(desk, "loveadd", "載具輸入視窗");
    const std::vector fields{text("載具編號", "carryid").span(12),
                             text("愛  心  碼", "loveid").opens("lovecodesfmt").keeping().span(12),
                             check("是否捐贈", "donamark").span(12)};
    auto *form = dialog.add(new Form(dialog.desk, fields, "outp"));
    form->show(sale.header());
    form->setState(Editing::Changing);

    // Empties the form with a blank outp row. The sale keeps its earlier carrier and code until OK
    // is pressed.
    const auto clear = [&] {
        form->show(desk.shop.store.blank("outp"));
        form->focusFirst();
    };
    const auto confirm = [&] {
        const QString carrier = form->value("carryid").text().trimmed(),
                      code = form->value("loveid").text().trimmed();
        const bool donated = form->value("donamark").on();
        // The business number comes from the sale, as this form has no field for it. A Refusal
        // thrown here skips both the change and accept, so the sale stays untouched and the dialog
        // open.
        checkEntry(desk.shop.store, carrier, code, donated, sale["idno"].text().trimmed());
        // The three values are set within one change, because a code without its donation mark
        // would break the rule just checked.
        sale.change([&] {
            sale.set("carryid", carrier);
            sale.set("loveid", code);
            sale.set("donamark", donated);
        });
        dialog.accept();
    };
    dialog.addKeyboard();
    dialog.buttons->add("清除", "Clear", clear)->setObjectName("clear");
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] { attempt(desk.shop, confirm); })->setObjectName("ok");
    dialog.setMinimumWidth(theme::px(600));
    // Answers 1 after OK and nothing after a cancel, so the caller can tell the two apart.
    return dialog.ask(form) ? std::optional<Value>(1) : std::nullopt;
}

/// Many charities have no short name; they go by their full one.
Rows findCharities(const Desk &desk, const Row &typed) {
    Rows found;
    // Each charity is taken as a copy, since its short name may be replaced below.
    for (Row charity :
         desk.shop.store.read("SELECT loveid, shortname, lovenamec FROM lovecode ORDER BY id")) {
        if (charity["shortname"].isBlank()) charity.set("shortname", charity["lovenamec"]);
        // A field left empty matches every charity, because any text contains the empty one. Both
        // fields have to match, and the name is compared after the full name has filled in for a
        // missing short one.
        const auto has = [&](const char *field) {
            return charity[field].text().contains(typed[field].text().trimmed());
        };
        if (has("loveid") && has("shortname")) found.push_back(charity);
    }
    return found;
}
}

/// 載具: whether the invoice of the open sale goes to a carrier or to a charity instead of being printed.
void addCarrierWindows(WindowTable &windows) {
    windows.add("loveadd", enterCarrier);
    addQueryDialog(windows, {
                                .name = "lovecodesfmt",
                                .title = "愛心碼查詢",
                                .table = "lovecode",
                                .key = "loveid",
                                .fields = {text("愛  心  碼", "loveid").span(12),
                                           text("機構名稱", "shortname").span(12)},
                                .rows = findCharities,
                                .tests = {{"loveid", QuerySpec::Contains}},
                                .hits = {.name = "looklovecode",
                                         .title = "愛心碼資料瀏覽視窗",
                                         .key = "loveid",
                                         .columns = {{"愛心碼", "loveid", 10}, {"機構名稱", "shortname", 50}},
                                         .touch = PickerSpec::Double},
                                .alwaysLists = true,
                            });
}
