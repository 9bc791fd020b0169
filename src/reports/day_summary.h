#pragma once
#include "core/shop.h"

/// What the sales of one business day, or of one shift in it, have brought.
struct DaySummary {
    /// The printed lines: rem, tradeqty and amount, blank where a line has none; gmark is 1 for a ruled line,
    /// drawer for the cash that is counted.
    /// Goods by category, then the totals, the tenders and what should be in the drawer.
    Rows rows;
    /// nCount, nPettycash, nDrawer; for tax, tamount and each tender its sum, nCashpay, and the number of
    /// sales that have it, nCashpayno.
    Row values;
};

/// Throws Refusal when nothing was sold.
DaySummary daySummary(const Shop &shop, QDate day, const std::optional<QString> &shift = {});

void translateLabels(Rows &rows);
