#pragma once
#include "receipts/papers.h"

class Store;

/// The named values of the receipt for this row of preout, with the customer's balance as it is now.
Row receiptValues(Store &store, const Row &prepayment);

/// Prints on the default printer.
DeviceResult printPrepaymentReceipt(Shop &shop, const Row &prepayment, const TryAgain &again = {});

/// Prints it as the invoice of a sale with one line: the cash, without the bonus. `book` is the invoice book
/// as it was before the number was taken.
DeviceResult printPrepaymentInvoice(Shop &shop, const Row &prepayment, const Row &book,
                                    const TryAgain &again = {});
