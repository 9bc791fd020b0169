#include "pos/checkout.h"
#include "core/changelog.h"
#include "devices/drawer.h"
#include "pos/change_window.h"
#include "pos/papers_invoice.h"
#include "pos/papers_receipt.h"
#include "pos/payment.h"
#include "trade/discounts.h"
#include "trade/newsale.h"
#include "trade/save.h"
#include <QTimer>

namespace {
/// A paper that fails can be tried again; the sale is stored whatever comes of it.
void print(Messages &messages, const std::function<PrintResult()> &paper) {
    for (;;) {
        const PrintResult result = paper();
        if (result.ok() || messages.msgbox("R" + result.problem) != Answer::Retry) return;
    }
}

void printPapers(Shop &shop, const StoredSale &stored, bool wantsInvoice) {
    try {
        const auto paper = SalePaper::read(shop, stored.header["tradeno"].text());
        if (!paper) return;
        const bool onPaper = stored.header["carryid"].isBlank() && !stored.header["donamark"].on();
        if (wantsInvoice && onPaper) print(shop.messages, [&] { return printInvoice(shop, *paper); });
        print(shop.messages, [&] { return printReceipts(shop, *paper); });
    } catch (const std::exception &error) {
        // The sale is stored: were it still on the screen after this, it would be paid twice.
        shop.messages.msgbox("W交易已存檔,但無法列印:\n" + QString::fromUtf8(error.what()));
    }
}

/// Whether a sale gets an invoice when nobody says otherwise.
bool usuallyPrints(const Settings &settings) {
    return !settings.is(Setting::pos_noinvoice_tax, '0') || settings.is(Setting::pos_invoice_default, '0');
}

std::optional<StoredSale> store(Shop &shop, const Sale &sale, bool invoiceWanted) {
    try {
        return saveSale(shop, sale, invoiceWanted);
    } catch (const Refusal &refusal) {
        shop.messages.msgbox(refusal.text());
    } catch (const std::exception &error) {
        shop.messages.msgbox("S存檔不成功,請重存!\n" + QString::fromUtf8(error.what()));
    }
    return std::nullopt;
}
}

std::optional<Checkout> checkout(const Desk &desk, Sale &sale, CustomerDisplay &display,
                                 PaymentChoices &choices) {
    Shop &shop = desk.shop;
    const auto log = [&](const QString &action) {
        shop.log.insert("前台收銀管理系統", sale["tradeno"].text(), "Shape12", action);
    };
    const bool prints = choices.printsInvoice.value_or(usuallyPrints(shop.settings));
    if (const auto refused = saleRefusal(shop, sale, prints)) {
        shop.messages.msgbox(*refused);
        return std::nullopt;
    }
    const Decimal charge = addServiceCharge(shop, sale);
    display.due(sale.total());

    PaymentWindow payment(desk, sale, display, charge, prints);
    if (choices.quickCash) QTimer::singleShot(0, &payment, &PaymentWindow::payCash);
    const bool paid = payment.exec() == QDialog::Accepted;
    log("付款結束");
    if (!paid) {
        removeServiceCharge(shop.settings, sale);
        choices.printsInvoice.reset();
        return std::nullopt;
    }
    choices.printsInvoice = payment.printsInvoice();
    stampPayment(shop, sale);
    log("結帳跨夜mark" + shop.settings.text(Setting::shift_overnight_rule));
    log("開錢櫃_開始");
    const DeviceResult drawer = openDrawer(shop, DrawerFor::Payment);
    log("開錢櫃_結束");
    const auto stored = store(shop, sale, payment.printsInvoice());
    if (!stored) return std::nullopt;
    if (!drawer.ok()) shop.messages.msgbox("W" + drawer.problem);
    printPapers(shop, *stored, payment.printsInvoice());
    if (shop.settings.on(Setting::drawer_open_on_receipt)) openDrawer(shop, DrawerFor::Button);

    const QStringList &invoices = stored->invoiceNumbers;
    const Checkout done{sale.total(), sale.tendered(), sale["retcash"].number(),
                        invoices.isEmpty() ? "單號 " + stored->header["tradeno"].text()
                                           : "發票 " + invoices.join(' ')};
    if (display.hasChangeWindow()) {
        display.change(done.change);
        showChange(desk, done.change);
    }
    return done;
}
