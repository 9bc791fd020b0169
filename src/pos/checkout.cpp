#include "pos/checkout.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "core/change_log.h"
#include "core/format.h"
#include "devices/drawer.h"
#include "devices/invoice_printer.h"
#include "pos/change_window.h"
#include "pos/payment.h"
#include "pos/points_script.h"
#include "receipts/invoice_paper.h"
#include "receipts/receipt.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/sale/discounts.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/save.h"
#include <QDir>
#include <QScopeGuard>

namespace {
const QString screen = QStringLiteral("前台收銀管理系統"); ///< in the change log

bool usesRoll(const Settings &settings, const Sale &sale, bool invoiceWanted) {
    return invoiceOutput(settings, invoiceWanted && isInvoiced(sale.header())) == InvoiceOutput::Roll;
}

/// Buyers with a carrier, and those who give their invoice away, get none on paper.
bool getsPaper(const Row &sale) { return sale["carryid"].isBlank() && !sale["donamark"].on(); }

/// Where the invoice lies when it was printed into a file.
QString invoiceFolder(const Settings &settings, const StoredSale &stored) {
    const QString printer = settings.text(Setting::einv_printer);
    const bool filed = !stored.invoiceNumbers.isEmpty() && getsPaper(stored.header) &&
                       printsProofs(settings) && printer.startsWith("file:");
    return filed ? QDir(printer.mid(5)).dirName() : QString();
}

/// What follows a stored sale. Nothing that fails here may leave it on the screen: it would be paid twice. A
/// `drawer` that didn't open is told after the papers, which would wait for the answer.
void handOver(Shop &shop, const StoredSale &stored, bool invoiceWanted, DeviceResult drawer) {
    const QString number = stored.header["tradeno"].text();
    const auto log = [&](const QString &action) { shop.log.insert(screen, number, "savebtn", action); };
    const QString change = "\n\n找零 " + amountText(shop.settings, stored.header["retcash"].number());
    const TryAgain again = [&](const QString &problem) {
        // The message tells the change, so that the customer needn't wait for the printer.
        return shop.messages.msgbox("R" + problem + change) == Answer::Retry;
    };
    const auto print = [&] {
        const auto paper = SalePaper::read(shop, number);
        if (!paper) return;
        if (invoiceWanted && isInvoiced(stored.header) && getsPaper(stored.header)) {
            log("存檔完-列發票-START");
            tellProblem(shop.messages, printInvoice(shop, *paper, again));
            log("存檔完-列發票-END");
        }
        if (mayUse(shop.session, shop.messages, Guarded::Receipts))
            tellProblem(shop.messages, printReceipts(shop, *paper, again));
    };
    attempt(shop, print, "W交易已存檔,但無法列印:");
    if (shop.settings.on(Setting::drawer_open_on_receipt) &&
        mayUse(shop.session, shop.messages, Guarded::Drawer))
        drawer = openDrawer(shop, DrawerFor::Sale);
    tellProblem(shop.messages, drawer);
}
}

std::optional<QString> checkoutRefusal(Shop &shop, const Sale &sale, bool invoiceWanted) {
    if (const auto refused = saleRefusal(shop, sale, invoiceWanted)) return refused;
    return usesRoll(shop.settings, sale, invoiceWanted) ? roll::refusal(shop) : std::nullopt;
}

std::optional<Checkout> checkout(const Desk &desk, Sale &sale, CustomerDisplay &display,
                                 PaymentChoices &choices) {
    Shop &shop = desk.shop;
    const auto log = [&](const QString &action) {
        shop.log.insert(screen, sale["tradeno"].text(), "Shape12", action);
    };
    if (!mayUse(shop.session, shop.messages, Guarded::Checkout)) return std::nullopt;

    bool prints = choices.printsInvoice.value_or(usuallyInvoiced(shop.settings));
    const TaxKind ownKind = sale.taxKind();
    auto backToEntry = qScopeGuard([&] {
        removeServiceCharge(shop.settings, sale); // a discount that is given now isn't for the charge
        sale.setTaxKind(ownKind);
    });
    const auto chosenKind = std::exchange(choices.taxKind, {});
    sale.setTaxKind(chosenKind.value_or(ownKind));
    Decimal charge;
    const bool payable = attempt(shop, [&] {
        charge = addServiceCharge(shop, sale);
        if (const auto refused = checkoutRefusal(shop, sale, prints)) throw Refusal(*refused);
    });
    if (!payable) {
        choices.taxKind = chosenKind;
        return std::nullopt;
    }
    display.due(sale.total());

    // Quick cash takes the whole sum that stood on the screen.
    PaymentWindow payment(desk, sale, display, charge, prints, !choices.quickCash);
    if (!choices.printsInvoice) payment.invoiceForCarrier(); // it outlasts a cancelled payment
    if (choices.quickCash) payment.payCash(); // the window shows only when cash doesn't settle the sale
    const bool paid = payment.result() == QDialog::Accepted || payment.exec() == QDialog::Accepted;
    log("付款結束");
    log("付款開錢櫃");
    if (!paid) {
        choices = {};
        return std::nullopt;
    }
    prints = payment.printsInvoice();
    choices.printsInvoice = prints;
    choices.taxKind = sale.taxKind() == ownKind ? std::nullopt : std::optional(sale.taxKind());
    if (usesRoll(shop.settings, sale, prints) && !roll::isReady(shop)) {
        desk.open("errorhint");
        return std::nullopt;
    }
    stampPayment(shop, sale);
    log("結帳跨夜mark" + shop.settings.text(Setting::shift_overnight_rule));
    log("開錢櫃_開始");
    const DeviceResult drawer = openDrawer(shop, DrawerFor::Sale);
    log("開錢櫃_結束");
    if (!prints) log("關掉結帳畫面進入存檔");

    std::optional<StoredSale> stored;
    if (!attempt(
            shop, [&] { stored = saveSale(shop, sale, prints, pointsScript(shop)); }, "S存檔不成功,請重存!"))
        return std::nullopt;
    backToEntry.dismiss();
    for (const QString &warning : stored->warnings) shop.messages.msgbox(warning);
    handOver(shop, *stored, prints, drawer);

    const QStringList &invoices = stored->invoiceNumbers;
    const Checkout done{sale.total(), sale.tendered(), sale["retcash"].number(),
                        invoices.isEmpty() ? "單號 " + stored->header["tradeno"].text()
                                           : "發票 " + invoices.join(' '),
                        invoiceFolder(shop.settings, *stored)};
    if (display.hasChangeWindow()) {
        display.change(done.change);
        showChange(desk, done.change);
    }
    return done;
}
