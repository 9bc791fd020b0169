#pragma once
#include "base/going.h"
#include "trade/goods/stock.h"
#include <QHash>

// The stock worked out from the stored documents, to check or rebuild the stored quantities.

/// Quantities by warehouse and goods code. A pair whose movements cancel out is there with 0.
using Stocks = QHash<std::pair<QString, QString>, Decimal>;

/// The stock as the stored documents tell it: all of them, or those whose header is dated up to `lastDay`.
/// Lines of purchases that have lost their header count by their own date, under a blank warehouse.
/// Nothing when `going` stopped it.
std::optional<Stocks> stockByDocuments(Store &store, const Settings &settings, QDate lastDay = {},
                                       const Going &going = {});

/// Rows of stno, goodno and quantity, in no order.
Rows rowsOf(const Stocks &stocks);

/// Replaces the stock of all goods and warehouses by what the documents tell. Other stations wait with their
/// saves meanwhile, so that none is lost. False when `going` stopped it; then nothing has changed.
bool rebuildStock(Store &store, const Settings &settings, const Going &going = {});
