#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

// How a sale begins: its day, its numbers and its tax kind.

/// The day to which a sale of this moment belongs. Shops that are open at midnight may count the hours before
/// or after a cut-off to the next or the previous day.
QDate businessDay(const Settings &settings, const QDateTime &now);

/// The day to which a sale of now belongs, as windows propose it.
inline QDate presentBusinessDay(const Shop &shop) { return businessDay(shop.settings, shop.clock.now()); }

/// Replaces the sale by the next one of this till. It takes a queue call number; the document number is only
/// shown, the save takes it.
void startSale(Shop &shop, Sale &sale);

/// Gives the sale the date and time of its payment, and notes the cash that is due.
void stampPayment(Shop &shop, Sale &sale);

/// Date, time and billing month of a sale that begins or is recalled now.
void stampStart(Shop &shop, Row &header);
/// The document number that the sale will probably get. Empty when the cashier types it.
QString shownNumber(Shop &shop, const Row &header);

/// The tax kind that a sale has until the cashier chooses another one.
TaxKind defaultTaxKind(const Settings &settings);

/// Whether the till's sales get an invoice when nobody says otherwise.
bool usuallyInvoiced(const Settings &settings);
/// The tax kind with which the till starts a sale: without an invoice it may be zero-rated.
TaxKind startingTaxKind(const Settings &settings);
