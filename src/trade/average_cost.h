#pragma once
#include "core/shop.h"

/// Moves the moving-average costs for a purchase that takes the place of a stored one; either may be empty.
/// Goods of which both bring the same keep their cost. Call it before the stock is posted, inside the write()
/// that stores the purchase.
void moveAverageCosts(Shop &shop, const Row &stored, const Rows &storedLines, const Row &header,
                      const Rows &lines);
