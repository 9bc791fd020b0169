#pragma once
#include "receipts/papers.h"
#include "trade/invoice/invoice_plan.h"

/// The texts of the three codes on the proof of an e-invoice.
struct InvoiceCodes {
    QString barcode;     ///< Code 39
    QString left, right; ///< QR codes in Big5
};
/// `key` is the seller's AES key of 16 bytes.
InvoiceCodes invoiceCodes(const SalePaper &paper, const QByteArray &key, int quantityDecimals,
                          int priceDecimals);

/// Prints the invoice of a stored sale the way the settings say and marks the sale as printed.
/// Whether it is to be printed at all (print switch, carrier, donation) is the caller's question.
DeviceResult printInvoice(Shop &shop, const SalePaper &paper, const TryAgain &again = {});
/// The same for a document that doesn't follow the settings of sales.
DeviceResult printInvoice(Shop &shop, const SalePaper &paper, InvoiceOutput output,
                          const TryAgain &again = {});
