#pragma once
#include "core/shop.h"

/// A telephone call to the shop.
struct Call {
    QString telephone;
    Row customer;   ///< empty when nobody has this number
    QString record; ///< its number in svevent; empty when it wasn't recorded
};

/// Looks for the caller among the customers: the lowest code whose telephone or mobile holds the number.
Call identifyCall(Store &store, const QString &telephone);
/// Records the call as missed, unless the shop numbers its calls by hand.
void recordCall(Store &store, const Settings &settings, const QDateTime &now, Call &call);
void answerCall(const Shop &shop, const Call &call, const QString &cashier);
