#pragma once
#include "trade/invoice/invoice_plan.h"

/// Money that a customer pays in advance at the till.
struct Prepayment {
    QString customer;
    Decimal cash;
    Decimal bonus;      ///< on top, from the shop
    QString buyer = {}; ///< business number on the invoice
    bool invoiceWanted = false;

    /// Money that is handed back is no sale.
    bool isInvoiced() const { return invoiceWanted && cash > 0; }
};

/// Refuses the walk-in customer, whose balance would be everybody's.
void checkPrepayingCustomer(const Settings &settings, const QString &customer);

/// How the invoice of a prepayment is printed: on the roll, else on a form. It can't be reported, so a shop
/// with e-invoices issues none.
InvoiceOutput prepaymentOutput(const Settings &settings);

/// Stores and books it with its number and that of its invoice, all or nothing, and gives the row of preout.
/// A shop that prints invoices needs a usable book even when none is wanted.
Row takePrepayment(Shop &shop, const Prepayment &prepayment);
