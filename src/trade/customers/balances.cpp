#include "trade/customers/balances.h"
#include "trade/customers/points.h"
#include "trade/sale/sale_customer.h"

namespace {
enum PrepaidMark { NotRecorded, PrepaidMoney, OrdinaryTender };

bool tookPrepaidMoney(const Settings &settings, const Row &sale) {
    const qint64 mark = sale["prepaymk"].integer();
    return mark == NotRecorded ? settings.on(Setting::pre_enabled) : mark == PrepaidMoney;
}

/// Tenders that bring the shop no money.
std::vector<Tender> moneylessTenders(const Settings &settings) {
    std::vector tenders{Tender::Discount, Tender::Account};
    if (settings.on(Setting::pre_enabled)) tenders.push_back(Tender::Other2);
    if (settings.on(Setting::pts_enabled)) tenders.push_back(Tender::Other3);
    return tenders;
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
    const bool points = sale["pointmk"].on() || shop.settings.on(Setting::pts_enabled),
               prepaid = tookPrepaidMoney(shop.settings, sale);
    const Decimal pointsBack = -sale["usepoint"].number() * sign,
                  moneyBack = -sale["othpay2"].number() * sign;
    if (((points && pointsBack > 0) || (prepaid && moneyBack > 0)) && !isWalkIn(shop.settings, customer) &&
        !shop.store.find("ctm", "ctmno", customer))
        throw Refusal("S 客戶 " + customer + " 已不在檔內,無法退回預收款或點數,請先新增此客戶");
    if (points)
        addToBalance(shop.store, Balance::Points, customer, sale["addpoint"].number() * sign + pointsBack);
    if (prepaid) addToBalance(shop.store, Balance::Prepaid, customer, moneyBack);
}

Decimal payableWithPoints(const Settings &settings, const Row &sale) {
    Decimal rest = sale["tamount"].number();
    for (Tender tender : moneylessTenders(settings))
        if (tender != Tender::Other3) rest -= sale[factsOf(tender).field].number();
    return std::max(Decimal(), rest);
}

std::optional<QString> paymentRefusal(const Shop &shop, const Row &sale) {
    const Settings &settings = shop.settings;
    const QString customer = sale["ctmno"].text();
    QStringList used;
    Decimal sum;
    for (Tender tender : moneylessTenders(settings))
        if (const Decimal amount = sale[factsOf(tender).field].number(); !amount.isZero()) {
            used << tenderName(settings, tender);
            sum += amount;
        }
    if (sum > std::max(Decimal(), sale["tamount"].number()))
        return "S " + used.join("、") + (used.size() > 1 ? "合計" : "") + "不可大於應收總計";
    if (!sale["debtamt"].isBlank() && !isWalkIn(settings, customer) &&
        !shop.store.find("ctm", "ctmno", customer))
        return "S 客戶 " + customer + " 已不在檔內,不可簽帳";
    if (const Decimal offset = sale["othpay2"].number();
        settings.on(Setting::pre_enabled) && !offset.isZero() &&
        offset > balanceOf(shop.store, Balance::Prepaid, customer))
        return "S 沖銷之預收金額大於此客戶預收餘額,請檢查!";
    if (settings.on(Setting::pts_enabled) && settings.is(Setting::pts_redeem_mode, '1') &&
        !sale["othpay3"].isBlank()) {
        if (sale["usepoint"].isBlank()) return "S 扣抵點數為0,不可折抵金額";
        // Another till may have taken them meanwhile.
        if (sale["usepoint"].number() > usablePoints(shop, customer))
            return "S 扣點點數大於可用點數,請重新輸入!";
    }
    return {};
}
