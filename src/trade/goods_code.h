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

/// Codes that a goods record itself has: its goods code, then its barcode.
Row goodsByCode(Store &store, const QString &code);

/// All that a code can be, in this order: a barcode with parts, goods code, barcode, and the serial number of
/// a unit, or the maker's code where the shop doesn't sell by serial numbers.
GoodsCode findCode(Shop &shop, const QString &code);

/// What the stock of these goods is sold as, themselves among it: rows of goodno, goodname, unit, pqty (stock
/// units in one) and ounit (stock unit).
Rows unitsOf(Store &store, const QString &goods);

/// Units are sold by their serial numbers.
bool sellsBySerial(const Settings &settings);
