#include "trade/customers/prepayment.h"
#include "core/numbers.h"
#include "trade/customers/ledger.h"
#include "trade/sale/new_sale.h"
#include "trade/sale/sale_customer.h"

namespace {
/// Empty when the prepayment gets none.
QString takeInvoiceNumber(Shop &shop, bool wanted, QDate day) {
    const InvoiceOutput output = prepaymentOutput(shop.settings);
    if (output == InvoiceOutput::None) return {};
    InvoiceBooks books(shop);
    const TaxKind tax = defaultTaxKind(shop.settings);
    const InvoiceKind kind = output == InvoiceOutput::Roll ? InvoiceKind::Roll
                             : tax == TaxKind::Included    ? InvoiceKind::TwoPartForm
                                                           : InvoiceKind::ThreePartForm;
    if (!books.current()) throw Refusal("S 發票購買序號設定有誤,請檢查");
    if (const auto problem = books.refusal(kind, day, 1)) throw Refusal(*problem);
    // Only a book whose three-part series serves all kinds has numbers for zero-rated forms.
    const bool numbered =
        output == InvoiceOutput::Roll || tax != TaxKind::Zero || books.current()["rfixmark"].on();
    return wanted && numbered ? books.take(kind, day, 1).first() : QString();
}
}

void checkPrepayingCustomer(const Settings &settings, const QString &customer) {
    if (isWalkIn(settings, customer)) throw Refusal("S請選擇客戶代號後方可新增預收!");
}

InvoiceOutput prepaymentOutput(const Settings &settings) {
    return settings.on(Setting::einv_enabled)             ? InvoiceOutput::None
           : settings.on(Setting::inv_printer_two_part)   ? InvoiceOutput::Roll
           : settings.on(Setting::inv_printer_three_part) ? InvoiceOutput::Form
                                                          : InvoiceOutput::None;
}

Row takePrepayment(Shop &shop, const Prepayment &prepayment) {
    Store &store = shop.store;
    const QDate day = presentBusinessDay(shop); // as the invoice book counts
    Row document = store.blank("preout");
    document.take({{"ctmno", prepayment.customer},
                   {"datadate", day},
                   {"tradetime", shop.clock.now().toString("HH:mm")},
                   {"cashpay", prepayment.cash},
                   {"subpay", prepayment.bonus},
                   {"ctmidno", prepayment.buyer},
                   {"schno", shop.session.shift},
                   {"salesno", shop.session.user}});
    store.write([&] {
        requireCustomer(store, prepayment.customer);
        document.set("recpno", takeInvoiceNumber(shop, prepayment.isInvoiced(), day));
        document.set("cashino", takeSerialNumber(store, shop.settings, Document::Prepayment, day));
        postDocument(store, Balance::Prepaid, document);
        document = store.find("preout", "id", store.insert("preout", document));
    });
    return document;
}
