#pragma once
#include "core/shop.h"

// The XML files in which e-invoices are reported to the tax authority.

/// Leaves a file for the tax authority's upload tool in the folder that a setting names. The file bears its
/// name only when it is whole. Throws std::runtime_error when the folder is not set or can't be written.
void writeTaxFile(const Shop &shop, Setting folder, const QString &name, const QByteArray &bytes);

/// The messages about one e-invoice.
enum class InvoiceMessage {
    Issue, ///< C0401
    Cancel ///< C0501
};

/// The amounts that an e-invoice reports of its sale, in whole dollars that add up to the total.
struct ReportedAmounts {
    Decimal taxable, exempt, zeroRated, tax, total;

    explicit ReportedAmounts(const Row &sale);
    Decimal beforeTax() const { return taxable + exempt + zeroRated; }
};

/// Writes the message of a stored sale in format 3.1, and then marks the sale as transferred. Throws a
/// Refusal for a sale whose message the tax authority would refuse, whose invoice isn't the shop's own, or
/// whose file would replace that of another sale; nothing is written or marked then.
void recptranxml(const Shop &shop, const QString &number, InvoiceMessage message);
