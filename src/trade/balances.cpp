#include "trade/balances.h"

BalanceChange balancesOf(const Settings &settings, const Row &sale) {
    BalanceChange change;
    if (settings.on(Setting::pts_enabled))
        change.points = sale["addpoint"].number() - sale["usepoint"].number();
    if (settings.on(Setting::pre_enabled)) change.prepaid = -sale["othpay2"].number();
    return change;
}

std::optional<QString> offsetRefusal(const Shop &shop, const Row &sale) {
    const Decimal offset = -balancesOf(shop.settings, sale).prepaid;
    if (offset.isZero() ||
        offset <= shop.store.readValue("SELECT prepay FROM ctm WHERE ctmno=?", {sale["ctmno"]}).number())
        return {};
    return "S 沖銷之預收金額大於此客戶預收餘額,請檢查!";
}

void addToBalances(Store &store, const QString &customer, const BalanceChange &change) {
    if (change.points.isZero() && change.prepaid.isZero()) return;
    store.execute("UPDATE ctm SET pointqty=pointqty+?, prepay=prepay+? WHERE ctmno=?",
                  {change.points, change.prepaid, customer});
}

Decimal getunpay(const Shop &shop, const QString &customer) {
    if (customer.isEmpty()) return {};
    const int decimals = shop.settings.number(Setting::sys_amount_decimals);
    Decimal sum;
    for (const Row &sale : shop.store.read("SELECT tamount, moneypay, discount, exrate FROM outp "
                                           "WHERE ctmno=? AND tamount <> moneypay + discount",
                                           {customer})) {
        const Decimal rate = sale["exrate"].isBlank() ? Decimal(1) : sale["exrate"].number();
        const Decimal open = sale["tamount"].number() - sale["moneypay"].number() - sale["discount"].number();
        sum += Decimal::ratio(open, rate, 1, decimals);
    }
    return sum;
}
