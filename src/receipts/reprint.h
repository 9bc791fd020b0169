#pragma once
#include "core/shop.h"

// The papers of a stored sale once more, also of a voided one. When nothing comes out, they throw a Refusal
// that says why.

/// The proof of an e-invoice. It asks first when that was printed before.
void reprintInvoice(Shop &shop, const QString &tradeno);
/// Receipts and item labels.
void reprintReceipt(Shop &shop, const QString &tradeno);
