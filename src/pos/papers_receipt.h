#pragma once
#include "pos/papers.h"
#include <functional>

/// Prints on a receipt printer at a serial port with the installation's own script, "rptset1" to "rptset4".
/// It gets the open port, the lines of the receipt and the values by name.
using ReceiptScript =
    std::function<void(const QString &name, BytePort &port, const Rows &lines, const Row &values)>;

/// Prints the receipts and item labels that the settings ask for. A printer that fails doesn't stop the
/// others; the result names all that failed.
PrintResult printReceipts(Shop &shop, const SalePaper &paper, const ReceiptScript &script = {});

/// The lines of a receipt, in the order of goods, remark and price. Equal ones are one line with `merge`.
Rows receiptLines(const SalePaper &paper, bool merge, int amountDecimals);
/// One row for each unit sold; `lotno` says "2/3".
Rows itemLabels(const SalePaper &paper);
