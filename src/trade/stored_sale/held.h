#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

// Sales that are put on hold, to be finished later.

/// Parks the sale for any station to take up again, and gives the number under which it waits. It moves no
/// stock and takes no numbers. Lines without goods are left out. It throws a Refusal when there is no other
/// line, and when one of them costs something.
QString holdSale(Shop &shop, const Sale &sale);

/// Headers of the waiting sales, the newest day first.
Rows heldSales(Store &store);

/// Makes a waiting sale the open one, with everything it had, dated now. Only one station gets it: the others
/// have a Refusal and keep their open sale.
void recallSale(Shop &shop, Sale &sale, const QString &number);

/// The lines of a stored sale that was returned become those of the open one, to be sold again.
void sellAgain(Shop &shop, Sale &sale, const QString &number);
