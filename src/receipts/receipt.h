#pragma once
#include "receipts/papers.h"

/// Prints the receipts and item labels that the settings ask for. A printer that fails doesn't stop the
/// others; the result names all that failed.
DeviceResult printReceipts(Shop &shop, const SalePaper &paper, const TryAgain &again = {});

/// The lines of a receipt, in the order of goods, remark and price. Equal ones are one line with `merge`.
Rows receiptLines(const SalePaper &paper, bool merge, int amountDecimals);
/// One row for each unit sold; `lotno` says "2/3".
Rows itemLabels(const SalePaper &paper);
