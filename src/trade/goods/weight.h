#pragma once
#include "base/decimal.h"
#include <functional>

/// One answer of the scale.
struct Weight {
    Decimal quantity;     ///< in the unit that the installation sells by; 0 = nothing read
    QString catties = {}; ///< the weight as "2.3.5": catties, taels and their rest; empty in other units
    bool silent = false;  ///< the scale sent nothing at all, so that another try is of no use
};

/// A catty (斤) has 16 taels (兩).
constexpr int taelsInCatty = 16;
inline Decimal inCatties(Decimal catties, Decimal taels) { return catties + taels / taelsInCatty; }

/// Reads until the weight is above the tare, at least once, and gives the net weight: 0 when there was none.
/// Nothing when the cashier gave up.
std::optional<Weight> netWeight(int tries, Decimal tare, const std::function<std::optional<Weight>()> &read);

/// "2.3.5" reads 2斤3兩5.
QString cattyText(const QString &catties);
/// The remark of weighed goods that have grown from `quantity` to `total` catties: 2斤4兩 and as much again
/// is 4斤8兩. Any other remark stays as it is.
QString remarkOfSum(const QString &remark, Decimal quantity, Decimal total);
