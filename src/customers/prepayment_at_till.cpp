/*
 * Takes the prepayment in two stages. Inside the dialog, OK checks the form and books the money
 * through takePrepayment; only when the dialog has closed does handOver open the drawer and print.
 * The locals of takeMoney link the stages: the button handlers fill them by reference and handOver
 * reads them. The amount and number fields open the pads registered at the end.
 */
#include "core/attempt.h"
#include "customers/prepayment_papers.h"
#include "devices/drawer.h"
#include "devices/invoice_printer.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/command_bar.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "trade/customers/prepayment.h"
#include <QPushButton>

using namespace field;

namespace {
/// Answers what is typed into one field with a number pad.
WindowTable::Show pad(const char *name, const char *title, const FormField &field) {
    // The handler outlives this call and so copies what it needs. Of name and title only the
    // pointers are copied, so these must be string literals or live as long as the table.
    return [=](const Desk &desk, const Values &) -> std::optional<Value> {
        Dialog dialog(desk, name, title);
        auto *form = dialog.add(new Form(dialog.desk, {field}));
        form->setState(Editing::Changing);
        dialog.add(new NumberPad);
        return dialog.confirm(form) ? std::optional(form->value(field.column)) : std::nullopt;
    };
}

FormField money(const char *caption, const char *column) {
    return number(caption, column).amount().between(-99'999'999, 99'999'999).span(12);
}

// The names given to opens are those under which the pads are registered below. The total is
// read-only because takeMoney computes it from the two amounts.
std::vector<FormField> fields() {
    return {text("客戶代號", "ctmno").readOnly(),
            money("預收餘額", "prepay").readOnly().span(6),
            text("客戶名稱", "ctmname").readOnly().span(12),
            section(""),
            money("預收金額", "cashpay").opens("priceadd3").keeping(),
            money("贈送金額", "subpay").opens("priceadd3").keeping(),
            money("合計預收", "preamt").readOnly(),
            text("統一編號", "ctmidno").opens("idnoadd3").keeping().span(12)};
}

/// A button whose caption tells whether a paper will be printed.
void addSwitch(Dialog &dialog, const char *name, const char *yes, const char *no, bool &wanted) {
    // The flag is held by reference and must live as long as the button can be clicked. The
    // caption reads it after the flip, so the flip has to run first.
    QPushButton *button = dialog.buttons->add(yes, yes, [&wanted] { wanted = !wanted; });
    button->setObjectName(name);
    QObject::connect(button, &QPushButton::clicked, button,
                     [=, &wanted] { button->setText(wanted ? yes : no); });
}

/// Opens the drawer and prints the papers. The money is booked already, whatever fails here.
void handOver(Shop &shop, const Row &stored, const Row &book, const Prepayment &taken, bool receipt) {
    const TryAgain again = [&](const QString &problem) {
        return shop.messages.msgbox("R預收款已存檔,但無法列印\n" + problem) == Answer::Retry;
    };
    // The drawer is opened before the papers print, but its problem is told last, so that no
    // message about it holds up the printing.
    const DeviceResult drawer =
        taken.invoiceWanted ? openDrawer(shop, DrawerFor::Prepayment) : DeviceResult::notWanted();
    if (taken.isInvoiced()) tellProblem(shop.messages, printPrepaymentInvoice(shop, stored, book, again));
    if (receipt) tellProblem(shop.messages, printPrepaymentReceipt(shop, stored, again));
    tellProblem(shop.messages, drawer);
}

std::optional<Value> takeMoney(const Desk &desk, const Values &) {
    Shop &shop = desk.shop;
    const QString customer = desk.sale().customer();
    checkPrepayingCustomer(shop.settings, customer);
    Dialog dialog(desk, "getpremoney", "預收收款處理視窗");
    auto *form = dialog.add(new Form(dialog.desk, fields(), "preout"));
    form->setState(Editing::Changing);
    form->setMinimumWidth(theme::px(560));
    form->setValue("ctmno", customer);
    if (const Row record = shop.store.readOne("SELECT ctmname, prepay FROM ctm WHERE ctmno = ?", {customer}))
        form->show(record);
    const auto amount = [&](const char *column) { return form->value(column).number(); };
    // Cash of 1000 with a bonus of 100 shows a total of 1100.
    QObject::connect(form, &Form::edited, form,
                     [&] { form->setValue("preamt", amount("cashpay") + amount("subpay")); });

    const InvoiceOutput output = prepaymentOutput(shop.settings);
    // The drawer opens with the invoice, and still does so where e-invoices have taken its place.
    bool invoice = shop.settings.on(Setting::inv_printer_two_part) ||
                   shop.settings.on(Setting::inv_printer_three_part),
         receipt = true;
    if (output != InvoiceOutput::None) addSwitch(dialog, "invoice", "發票列印", "不列發票", invoice);
    addSwitch(dialog, "receipt", "收據列印", "不列收據", receipt);
    if (mayAdjust(shop))
        dialog.buttons->add("調整", "Adjust", [&] {
            dialog.desk.open("Scr_ppreout", {"ppreout", "rppreout"});
        });
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    // These stand outside the handler because handOver needs them after the dialog has closed.
    Prepayment taken;
    Row stored, book;
    const auto take = [&] {
        // Filled anew on each OK, so a second try after a failure uses what the form holds then.
        taken = {customer, amount("cashpay"), amount("subpay"), form->value("ctmidno").text(), invoice};
        // Asked before anything is booked; a refusal after takePrepayment would leave money booked
        // for an invoice that cannot be printed.
        if (taken.isInvoiced() && output == InvoiceOutput::Roll)
            if (const auto problem = roll::refusal(shop)) throw Refusal(*problem);
        // Must be read before takePrepayment: the invoice is printed from the book as it was
        // before its number was taken.
        book = InvoiceBooks(shop).current();
        stored = takePrepayment(shop, taken);
    };
    // A failed booking leaves the dialog open with its entries, and handOver is not reached.
    dialog.buttons->addMain("確定", "OK", [&] {
        if (form->check() && attempt(shop, take, "S 預收收款失敗")) dialog.accept();
    });
    // The booking stands by now, so a failure here yields only a warning that the money is stored
    // but the papers are not printed.
    if (dialog.ask(form))
        attempt(
            shop, [&] { handOver(shop, stored, book, taken, receipt); }, "W預收款已存檔,但無法列印");
    return std::nullopt;
}
}

/// The window in which a cashier takes a prepayment from the customer of the open sale, and its number pads.
void addPrepaymentAtTill(WindowTable &windows) {
    windows.add("getpremoney", takeMoney);
    // The column names of the pads matter only within their one-field forms; the value itself goes
    // back as the answer of the window.
    windows.add("priceadd3", pad("priceadd3", "金額輸入視窗", money("金額", "nprice").width(14)));
    windows.add("idnoadd3",
                pad("idnoadd3", "統一編號輸入視窗", text("統一編號", "cidno").width(16).span(12)));
}
