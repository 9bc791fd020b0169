#pragma once
#include "core/settings.h"
#include "store/store.h"

/// What a line of a document moves. The stock of goods that are sold in another unit lies under goodno2.
struct StockMove {
    QString goods;
    Decimal quantity; ///< in stock units
};
StockMove stockOf(const Settings &settings, const Row &line);

/// Adds to the goods' total and to the stock of the warehouse. Every document moves stock through this.
void addToStock(Store &store, const QString &warehouse, const StockMove &move);
