#pragma once
#include "base/decimal.h"

// The remark of a line may hold two numbers joined by "#", such as length and width: "3#12".

/// The number before the first #; 0 when there is no #.
inline Decimal getremb(const QString &remark) {
    return remark.contains(u'#') ? Decimal::leading(remark) : Decimal();
}
/// The number after the first #, or that of the whole remark when there is none.
inline Decimal getremn(const QString &remark) {
    return Decimal::leading(remark.mid(remark.indexOf(u'#') + 1));
}
