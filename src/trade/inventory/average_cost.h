#pragma once
#include "core/shop.h"

/// Moves the average costs of goods for a purchase that takes the place of a stored one; either may be empty.
/// A corrected slip leaves no trace in them, whatever was bought and sold since. Where the shop doesn't take
/// changes of stored purchases back, these leave the costs alone, as they do a cost that somebody has typed.
/// Call it before the stock is posted, inside the write() that stores the purchase. `lines` take notes with
/// which a later correction can begin.
void moveAverageCosts(Shop &shop, const Row &stored, const Rows &storedLines, const Row &header, Rows &lines);

/// The average cost of one unit of these goods. A box costs what its pieces do.
Decimal averageCostOf(const Shop &shop, const Row &goods);
