#pragma once
#include "core/shop.h"
#include "trade/sale.h"

/// What takes something off a sale, and the service charge that comes on top.
///
/// Numbers that make no sense (nothing, below zero, more than 100 %) change nothing. A discount that is
/// larger than what it is taken off is refused with a Refusal.

/// Takes an amount off the whole sale: a line of its own, or one for each tax class.
void discountSale(Shop &shop, Sale &sale, Decimal amount);
/// The customer pays so many percent of the whole sale.
void discountSaleTo(Shop &shop, Sale &sale, Decimal percent);
/// Takes an amount off the whole sale for so many points, in place of an earlier such discount. Its lines
/// carry the points, so these go wherever the lines go.
void discountByPoints(Shop &shop, Sale &sale, Decimal amount, Decimal points);
void removePointsDiscount(Sale &sale);
/// The amount of the sale without that discount.
Decimal amountBeforePoints(const Settings &settings, const Sale &sale);
/// The current line costs so many percent of its price.
void discountLineTo(Sale &sale, Decimal percent);
/// Each unit of the current line costs so much less.
void allowOnLine(Sale &sale, Decimal amount);

/// Every second unit of the goods marked for it costs less. Calculates anew what it gave before.
void discountSecondItems(Shop &shop, Sale &sale);

/// Adds the service charge, in place of an earlier one. Gives its amount. An empty sale gets none.
Decimal addServiceCharge(Shop &shop, Sale &sale);
void removeServiceCharge(const Settings &settings, Sale &sale);

/// A goods code that the settings name for special lines; empty when it was never filled in. Only discounts
/// on the whole sale and the service charge work from the first day, under codes of zeros.
QString specialGoods(const Settings &settings, Setting setting);
