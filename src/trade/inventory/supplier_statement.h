#pragma once
#include "core/shop.h"

/// What the shop owes a supplier for one billing month. The sums are in home currency.
struct SupplierStatement {
    /// Headers of the month's purchases that are not fully paid, by date, below a row 上期未付 with what is
    /// open from earlier months. None when there is nothing to state.
    Rows rows;
    Decimal earlier, unpaid;   ///< open from earlier months, and from this one
    Decimal amount, tax, paid; ///< of all purchases of the month
};
/// The billing month is given by its first day; a purchase without one counts as earlier.
SupplierStatement supplierStatement(const Shop &shop, const QString &supplier, QDate month);
