#include "trade/balances.h"

BalanceChange balancesOf(const Settings &settings, const Row &sale) {
    BalanceChange change;
    if (settings.on(Setting::pts_enabled))
        change.points = sale["addpoint"].number() - sale["usepoint"].number();
    if (settings.on(Setting::pre_enabled)) change.prepaid = -sale["othpay2"].number();
    return change;
}

void addToBalances(Store &store, const QString &customer, const BalanceChange &change) {
    if (change.points.isZero() && change.prepaid.isZero()) return;
    store.execute("UPDATE ctm SET pointqty=pointqty+?, prepay=prepay+? WHERE ctmno=?",
                  {change.points, change.prepaid, customer});
}
