#include "trade/balances.h"

namespace {
enum PrepaidMark { NotRecorded, PrepaidMoney, OrdinaryTender };

bool tookPrepaidMoney(const Settings &settings, const Row &sale) {
    const qint64 mark = sale["prepaymk"].integer();
    return mark == NotRecorded ? settings.on(Setting::pre_enabled) : mark == PrepaidMoney;
}
}

void markBalances(const Settings &settings, Row &sale, const Row &returned) {
    sale.set("pointmk", settings.on(Setting::pts_enabled) || (returned && returned["pointmk"].on()));
    if (returned && !returned["othpay2"].isBlank())
        sale.set("prepaymk", returned["prepaymk"]);
    else
        sale.set("prepaymk", int(settings.on(Setting::pre_enabled) ? PrepaidMoney : OrdinaryTender));
}

bool refundsPrepaidMoney(const Settings &settings, const Row &sale) {
    return sale["othpay2"].isBlank() ? settings.on(Setting::pre_enabled) : tookPrepaidMoney(settings, sale);
}

bool refundsPoints(const Settings &settings, const Row &sale) {
    if (sale["othpay3"].isBlank()) return settings.on(Setting::pts_enabled);
    return sale["pointmk"].on() || !sale["usepoint"].isBlank();
}

void postBalances(Shop &shop, const Row &sale, int sign) {
    const QString customer = sale["ctmno"].text();
    if (sale["pointmk"].on() || shop.settings.on(Setting::pts_enabled))
        addToBalance(shop.store, Balance::Points, customer,
                     (sale["addpoint"].number() - sale["usepoint"].number()) * sign);
    if (tookPrepaidMoney(shop.settings, sale))
        addToBalance(shop.store, Balance::Prepaid, customer, -sale["othpay2"].number() * sign);
}

std::optional<QString> offsetRefusal(const Shop &shop, const Row &sale) {
    const Decimal offset = sale["othpay2"].number();
    if (!shop.settings.on(Setting::pre_enabled) || offset.isZero() ||
        offset <= balanceOf(shop.store, Balance::Prepaid, sale["ctmno"].text()))
        return {};
    return "S 沖銷之預收金額大於此客戶預收餘額,請檢查!";
}
