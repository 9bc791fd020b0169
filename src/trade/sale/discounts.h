#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

/// What takes something off a sale, and the service charge that comes on top.
///
/// Numbers that make no sense (nothing, below zero, more than 100 %) change nothing. A discount that is
/// larger than what it is taken off is refused with a Refusal.

/// Takes an amount off the whole sale: a line of its own, or one for each tax class.
void discountSale(Shop &shop, Sale &sale, Decimal amount);
/// A line, not yet in the sale, that takes so much off each unit of goods of this tax class. Throws a Refusal
/// where the shop has no goods for discounts.
SaleLine discountLine(Shop &shop, const Sale &sale, const QString &taxClass, Decimal amount);
/// Discounts the whole sale so that the customer pays this percentage of it.
void discountSaleTo(Shop &shop, Sale &sale, Decimal percent);
/// Takes an amount off the whole sale for so many points, in place of an earlier such discount. Its lines
/// carry the points, so these go wherever the lines go.
void discountByPoints(Shop &shop, Sale &sale, Decimal amount, Decimal points);
void removePointsDiscount(Sale &sale);
/// The amount of the sale without its discount for points.
Decimal amountBeforePoints(const Settings &settings, const Sale &sale);
/// Discounts the current line to this percentage of its price.
void discountLineTo(Sale &sale, Decimal percent);
/// Takes this amount off each unit of the current line.
void allowOnLine(Sale &sale, Decimal amount);

/// Discounts every second unit of the goods that are marked for it. An earlier such discount is calculated
/// anew.
void discountSecondItems(Shop &shop, Sale &sale);
/// Whether a second-item discount with this remark is for goods of this name. It keeps no more of a name than
/// its field holds.
bool namesGoods(const QString &remark, const QString &goods);
/// After a change of lines with goods of this name: their second-item discounts take off no more pairs than
/// are left, and no more than a unit costs. Lines may go.
void cutSecondItems(Sale &sale, const QString &goods);

/// Adds the service charge, in place of an earlier one. Gives its amount. An empty sale gets none.
Decimal addServiceCharge(Shop &shop, Sale &sale);
void removeServiceCharge(const Settings &settings, Sale &sale);

/// What the checkout would make of an open sale now.
struct SaleDue {
    Decimal amount; ///< the lines without the service charge
    Decimal charge, tax, total;
};
/// `kind` is how the sale will be taxed. A service charge that stands in the sale already counts once.
SaleDue dueOf(Shop &shop, const Sale &sale, TaxKind kind);

/// A goods code that the settings name for special lines; empty when it was never filled in. The discount on
/// the whole sale and the service charge need no setting up: their code is all zeros until then.
QString specialGoods(const Settings &settings, Setting setting);
