#pragma once
#include "framework/widgets/desk.h"

// Many goods at once for the lines of a document. Both tell the user when nothing was listed, and then give
// nothing; the rows have goodno, cost and the typed tradeqty.

std::optional<Rows> tickGoodsToPurchase(const Desk &desk);
std::optional<Rows> tickGoodsToCount(const Desk &desk);
