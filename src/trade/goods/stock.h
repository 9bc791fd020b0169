#pragma once
#include "core/numbers.h"
#include "core/settings.h"
#include "store/store.h"

// Stock is what purchases brought, less what sales took, plus the differences that counts found. The
// functions here take a Document::Sale (a return is one), a Document::Purchase or a Document::Stocktake.

/// Stock units in one unit of goods, from the field pqty of their record, where a blank means 1.
Decimal stockUnitsIn(const Value &pqty);

/// What a line of a sale or a purchase moves. While the shop converts units, the stock of goods that are sold
/// in another unit lies under goodno2, and the quantity is that in stock units.
struct StockMove {
    QString goods;
    Decimal quantity; ///< to three decimals
};
StockMove stockOf(const Settings &settings, const Row &line);

/// What one line of a document does to the stock.
struct Movement {
    QString warehouse, goods;
    Decimal quantity; ///< below 0 when goods leave
};
/// Nothing for a sale that is voided or whose stock was given back. The header of a count isn't looked at.
std::optional<Movement> movementOf(const Settings &settings, Document document, const Row &header,
                                   const Row &line);

enum class Posting { Apply, TakeBack };

/// Moves the stock for these lines of a document; every document does it through this. Inside write().
/// To take back, hand in header and lines as they are stored, before a void marks them.
void postStock(Store &store, const Settings &settings, Document document, const Row &header,
               std::span<const Row> lines, Posting posting);
/// The same for all lines that are stored under the header's number.
void postStock(Store &store, const Settings &settings, Document document, const Row &header, Posting posting);

/// The tables of a kind of document that moves stock. Both have the number in tradeno.
struct StockTables {
    const char *headers, *lines;
    const char *date; ///< field of the header
};
StockTables stockTables(Document document);

/// Adds to the goods' total and to the stock of the warehouse, for quantities that no document stands for.
void addToStock(Store &store, const QString &warehouse, const StockMove &move);

/// The stock of these goods in all warehouses. They keep it while the goods have no record.
Decimal stockInWarehouses(Store &store, const Value &goods);

/// The warehouse that the till sells from; empty when it has no record.
QString counterWarehouse(Store &store, const Settings &settings);
