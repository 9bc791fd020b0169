#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

/// What an installation's own scripts calculate for the open sale. They throw a Refusal when there is no such
/// script, and ScriptError.

/// Adds the lines that prg/udf_calprice.js makes of combination goods: all of them, or none.
/// `entry` has goodno, saleprice and tradeqty of the line that they would have become, and the texts qty1 to
/// qty4. The sale's last key was kept for them.
void addCombination(Shop &shop, Sale &sale, const Row &entry);

struct RemarkCalculation {
    Decimal quantity;
    QString remark;
};
/// What the function getremcalc in prg/getremcalc.js makes of a line's remark.
RemarkCalculation getremcalc(const Shop &shop, const QString &remark, const QString &goods);
