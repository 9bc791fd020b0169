#pragma once
#include "devices/customer_display.h"
#include "framework/widgets/desk.h"
#include "trade/sale/sale.h"

// The checkout: from the open sale to the stored one and its papers.

struct Checkout {
    Decimal due, paid, change;
    QString document; ///< its invoice number, or its own number where there is no invoice
    QString folder;   ///< where the invoice lies, for a shop that prints into files
};

/// What the cashier has decided for the open sale. It lasts until the sale is stored or the payment
/// cancelled.
struct PaymentChoices {
    bool quickCash = false;            ///< what is due in cash, confirmed at once
    std::optional<bool> printsInvoice; ///< instead of the installation's usual choice
    /// The tax kind that came with that choice; the sale has it only during the payment.
    std::optional<TaxKind> taxKind;
};

/// Why the sale can't be stored now, or its invoice not be printed here, as msgbox takes it.
std::optional<QString> checkoutRefusal(Shop &shop, const Sale &sale, bool invoiceWanted);

/// From the open sale to the paper: charges for service, takes the payment, stores the sale and prints.
/// Nothing when the cashier came back, or the sale could not be stored: then it is still open, with what was
/// paid, for another try.
std::optional<Checkout> checkout(const Desk &desk, Sale &sale, CustomerDisplay &display,
                                 PaymentChoices &choices);
