#pragma once
#include "core/shop.h"

// How the sample shop gets its goods and its invoice numbers, each on the day of the shop's clock.
namespace sample {
/// The quantities that the goods' records name come in by a purchase, as all stock does.
void receiveOpeningStock(Shop &shop);
/// Made-up numbers for the present period, after those of the earlier books.
void buyInvoiceBook(Shop &shop);

/// What lies in the warehouse that the till sells from, in units of these goods.
Decimal onShelf(const Shop &shop, const QString &goods);

/// The supplier fills up those of its goods that have run low. `usual` has the records of the goods as they
/// were with full shelves. Bills that fall due after `today` stay unpaid.
void restock(Shop &shop, const QString &supplier, const Rows &usual, QDate today);
/// A reserve for the second warehouse.
void fillStoreroom(Shop &shop, QDate today);
/// Goods with a serial number on each unit.
void receiveKettles(Shop &shop, QDate today);
/// A count that finds a few packs missing and one too many.
void countSnacks(Shop &shop);
}
