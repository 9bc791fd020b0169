#pragma once
#include "trade/customers/points.h"
#include "trade/invoice/invoice_plan.h"

// Storing a paid sale.

/// What the checkout asks before it takes money: why this sale can't be paid and stored now, in words for the
/// user. `invoiceWanted`: the cashier's choice between 要印 and 不印.
std::optional<QString> saleRefusal(Shop &shop, const Sale &sale, bool invoiceWanted);

/// How many invoice numbers the sale would take as it stands.
int invoicePages(Shop &shop, const Sale &sale);

struct StoredSale {
    Row header;
    Rows lines;
    InvoicePlan invoice;
    QStringList invoiceNumbers; ///< one for each page
    QStringList warnings = {};  ///< for the cashier, as msgbox takes them
};

/// Stores a paid sale and all that it moves: stock, balances of the customer, serial numbers, and the
/// document and invoice numbers that it takes. All of it or nothing: when this throws a Refusal or any other
/// exception, the sale is as it was, no number is used up, and it can be saved again.
StoredSale saveSale(Shop &shop, const Sale &sale, bool invoiceWanted, const PointsScript &script = {});
