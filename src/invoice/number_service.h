#pragma once
#include "trade/invoice/invoice_book.h"

/// Asks the online service at this address for the numbers that are allotted for a period. Only what follows
/// `marker` in its answer counts. It waits some seconds at most, while the window stays alive. Throws Refusal
/// when there is no usable answer.
InvoiceNumbers fetchNumbers(const Devices &devices, const QString &base, const InvoicePeriod &period,
                            const QString &marker = {});
