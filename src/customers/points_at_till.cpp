/*
 * Builds three dialogs around a form with a number pad and registers them by name. Paying with
 * points writes usepoint to the sale and answers their worth; giving points only writes addpoint
 * to the sale; the discount window hands amount and points to discountByPoints. Each works on the
 * sale that is open at the desk and changes it only after OK. Figures that depend on a typed field
 * are worked out again on edits, through small lambdas that read the form afresh.
 */
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "trade/customers/balances.h"
#include "trade/customers/points.h"
#include "trade/sale/discounts.h"
#include <QLineEdit>

// The windows in which a cashier gives and takes the points of the open sale.
using namespace field;

namespace {
// Limits points and amounts alike. It serves the range checks and also the clamps, which are
// needed because derived figures are computed while typing, before any check has run.
constexpr int most = 99'999'999;

FormField figure(const char *caption, const char *column) {
    return number(caption, column).width(14).span(12);
}

/// A small form above a number pad.
Form *addForm(Dialog &dialog, std::vector<FormField> fields) {
    auto *form = dialog.add(new Form(dialog.desk, std::move(fields)));
    form->setState(Editing::Changing);
    form->setMinimumWidth(theme::px(400));
    dialog.add(new NumberPad);
    // Callers add their buttons after this call, so the stretch stands in front of them.
    dialog.buttons->stretch();
    return form;
}

/// The member of the sale, and the fields below.
Form *addMemberForm(Dialog &dialog, const Sale &sale, const char *heading, std::vector<FormField> fields) {
    // The member fields go in front of the caller's own, and the heading may be empty, as it is
    // when paying with points.
    fields.insert(fields.begin(), {section(heading), text("會員代號", "ctmno").readOnly().span(12),
                                   text("會員名稱", "ctmname").readOnly().span(12)});
    Form *form = addForm(dialog, std::move(fields));
    form->setValue("ctmno", sale["ctmno"]);
    form->setValue("ctmname", dialog.desk.shop.store.readValue("SELECT ctmname FROM ctm WHERE ctmno = ?",
                                                               {sale["ctmno"]}));
    return form;
}

/// Selects what stands in the field, so that typing replaces it.
void typeOver(Form &form, const char *column) {
    form.focusOn(column);
    // The cast is unchecked, so the column must be one whose editor really is a QLineEdit.
    static_cast<QLineEdit *>(form.editor(column))->selectAll();
}

bool askOver(Dialog &dialog, Form &form, const char *column) {
    typeOver(form, column);
    return dialog.ask();
}

/// Points as a way to pay. Answers what they are worth.
std::optional<Value> payWithPoints(const Desk &desk, const Values &) {
    Sale &sale = desk.sale();
    const Settings &settings = desk.shop.settings;
    const PointRate rate = PointRate::from(settings);
    const Decimal usable = usablePoints(desk.shop, sale.customer());
    Dialog dialog(desk, "getusepoint", "點數明細輸入視窗");
    Form *form = addMemberForm(dialog, sale, "",
                               {figure("可用點數", "usable").readOnly(),
                                figure("扣點點數", "usepoint").between(0, most),
                                figure("點數折扣", "worth").amount().between(0, most)});
    form->setValue("usable", usable);
    // With the setting at '0' the worth always follows from the points. Otherwise the cashier may
    // change it, and the changed worth is what the window answers.
    form->setLocked("worth", settings.is(Setting::pts_redeem_locked, '0'));
    const auto points = [&] { return form->value("usepoint").number(); };
    const auto follow = [&] {
        // Typing -5 shows the worth of 0 points, and typing 100,000,000 that of 99,999,999; OK
        // still refuses both through the range check.
        form->setValue("worth", rate.worth(std::clamp(points(), Decimal(), Decimal(most))));
    };
    if (settings.is(Setting::pts_redeem_autofill, '0')) {
        // Takes no more points than the payable amount calls for and no more than the member can
        // use. Converting to worth and back then drops the remainder: if 10 points were worth 1
        // and fractions were cut, 47 points would be worth 4 and the proposal would be 40.
        const Decimal covering =
            std::min(rate.pointsWithin(payableWithPoints(settings, sale.header())), usable);
        // Points that are worth nothing by themselves stay with the member.
        const Decimal proposal = rate.pointsFor(rate.worth(covering), 0);
        // Points already entered for this sale win over the proposal, so reopening the window
        // keeps them.
        form->setValue("usepoint", sale["usepoint"].isBlank() ? proposal : sale["usepoint"].number());
        follow();
    }
    // Reacts to the points alone; if it followed every edit, a worth typed by hand would be
    // overwritten at once.
    QObject::connect(form, &Form::edited, form, [&](const QString &column) {
        if (column == "usepoint") follow();
    });
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] {
        if (!form->check()) return;
        // Exactly the usable points are still accepted: with 50 usable, 50 passes, while 51 brings
        // the message and leaves the window open with the field selected.
        if (points() <= usable) return dialog.accept();
        desk.shop.messages.msgbox("S 扣點點數大於可用點數,請重新輸入!");
        typeOver(*form, "usepoint");
    });
    if (!askOver(dialog, *form, "usepoint")) return std::nullopt;
    sale.set("usepoint", points());
    return form->value("worth").number();
}

/// The points that the sale earns, where the cashier decides.
std::optional<Value> givePoints(const Desk &desk, const Values &) {
    Sale &sale = desk.sale();
    // Refuses before a window is built, because points typed here count only where the setting
    // leaves them to the cashier.
    if (!desk.shop.settings.is(Setting::pts_earn_mode, '0'))
        throw Refusal("S 加點不為自行輸入，故無法使用本功能");
    Dialog dialog(desk, "getwzpoint", "加點點數輸入視窗");
    // The range of the new points reaches below zero, so they can be taken away as well as added.
    Form *form = addMemberForm(dialog, sale, "點數儲值",
                               {figure("本次總額", "amount").amount().readOnly(),
                                figure("目前點數", "pointqty").readOnly(),
                                figure("新增點數", "addpoint").amount().between(-most, most)});
    form->show({{"amount", sale.amount()},
                {"pointqty", ownPoints(desk.shop, sale.customer())},
                {"addpoint", sale["addpoint"]}});
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] {
        if (form->check()) dialog.accept();
    });
    // The answer is empty after OK and after cancelling alike; the result is found only in the
    // sale's addpoint.
    if (askOver(dialog, *form, "addpoint")) sale.set("addpoint", form->value("addpoint").number());
    return std::nullopt;
}

/// Points as a discount line of the sale.
std::optional<Value> discountWithPoints(const Desk &desk, const Values &) {
    Shop &shop = desk.shop;
    Sale &sale = desk.sale();
    // The offer is worked out once, on opening, and both the proposed amount and the later limit
    // come from it.
    const PointOffer offer = offerPoints(shop, sale);
    Dialog dialog(desk, "dispoint", "點數折扣視窗");
    Form *form =
        addForm(dialog, {figure("剩餘點數", "balance").readOnly(),
                         figure("可扣金額", "amount").price().between(0, most),
                         figure("扣抵點數", "points").readOnly(), figure("商品扣點", "bygoods").readOnly()});
    form->show({{"balance", offer.balance}, {"amount", offer.amount}, {"bygoods", offer.byGoods}});
    const auto amount = [&] { return std::clamp(form->value("amount").number(), Decimal(), Decimal(most)); };
    const auto points = [&] {
        return PointRate::from(shop.settings).pointsFor(amount(), sale.rules().quantityDecimals);
    };
    const auto follow = [&] { form->setValue("points", points()); };
    // Fills in the points for the proposed amount, which no edit has announced yet.
    follow();
    QObject::connect(form, &Form::edited, form, follow);
    const auto apply = [&] {
        if (amount().isZero()) return;
        // The limit is the balance plus the points for goods: with 30 and 20, a discount costing
        // 50 points passes and one costing 51 is refused.
        if (points() > offer.balance + offer.byGoods) throw Refusal("S 扣抵點數大於剩餘點數");
        discountByPoints(shop, sale, amount(), points());
    };
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] {
        if (!form->check()) return;
        // The window closes only when the discount went through; after a refusal it stays, with
        // the amount selected for retyping.
        if (attempt(shop, apply)) return dialog.accept();
        typeOver(*form, "amount");
    });
    askOver(dialog, *form, "amount");
    return std::nullopt;
}
}

void addPointsAtTill(WindowTable &windows) {
    windows.add("getusepoint", payWithPoints);
    windows.add("getwzpoint", givePoints);
    windows.add("dispoint", discountWithPoints);
}
