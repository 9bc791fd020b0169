#pragma once
#include "core/shop.h"

/// What a typed or scanned code stands for.
struct GoodsCode {
    Row goods;      ///< empty when nothing was found
    QString serial; ///< of the one unit that the code names

    /// The other parts of a barcode that holds more than a goods code; 0 or empty where it doesn't.
    Decimal quantity, price;
    QString remark;

    QString problem; ///< why a known code can't be sold
};

/// The goods with this goods code, or else with this barcode.
Row goodsByCode(Store &store, const QString &code);

/// The record of a serial number. Shops may compare only a part of it.
Row findSerial(Shop &shop, const QString &code);

/// All that a code can be, in this order: goods code, barcode, a barcode with parts, and the serial number of
/// a unit, or the maker's code where the shop doesn't sell by serial numbers.
GoodsCode findCode(Shop &shop, const QString &code);

/// The units in which the stock of these goods is sold, their own included: rows of goodno, goodname, unit,
/// pqty (stock units in one) and ounit (stock unit).
Rows unitsOf(Store &store, const QString &goods);

/// Whether the shop sells units by their serial numbers.
bool sellsBySerial(const Settings &settings);
