#pragma once
#include "framework/widgets/desk.h"

// Lists in which many goods are ticked for the lines of a document. The rows have goodno, cost and the typed
// tradeqty. When nothing was listed, both tell the user and give nothing.

std::optional<Rows> tickGoodsToPurchase(const Desk &desk);
std::optional<Rows> tickGoodsToCount(const Desk &desk);
