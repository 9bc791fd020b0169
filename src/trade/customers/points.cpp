#include "trade/customers/points.h"
#include "core/attempt.h"
#include "core/numbers.h"
#include "trade/customers/balances.h"
#include "trade/customers/ledger.h"
#include "trade/sale/discounts.h"
#include "trade/sale/sale_customer.h"

namespace {
enum GoodsPoints { Earns = 2, Costs = 3 }; ///< pointtype

/// How often `step` fits into `whole`, cut towards zero.
Decimal steps(Decimal whole, Decimal step) { return whole.inUnits() / step.inUnits(); }

Decimal pointsOfGoods(Store &store, const Sale &sale, GoodsPoints kind) {
    Decimal sum;
    for (const SaleLine &line : sale.lines()) {
        const Row goods =
            store.readOne("SELECT pointtype, pointqty FROM goods WHERE goodno = ?", {line.code()});
        if (goods && goods["pointtype"].integer() == kind)
            sum += goods["pointqty"].number() * line.quantity();
    }
    return sum;
}

/// Change goes out in cash, also that of another tender.
Decimal earningTenders(const Settings &settings, const Row &sale) {
    Decimal sum;
    for (const TenderFacts &each : tenders())
        if (each.excluded && !settings.on(*each.excluded)) sum += sale[each.field].number();
    return settings.on(Setting::pts_excl_cash) ? sum : std::max(Decimal(), sum - sale["retcash"].number());
}

Decimal earnedByAmount(const Settings &settings, const Row &sale) {
    const Decimal base =
        settings.on(Setting::pts_earn_amount) ? sale["amount"].number() : earningTenders(settings, sale);
    const Decimal step = settings.decimal(Setting::pts_earn_dollars);
    if (step.isZero()) return {};
    return steps(std::min(base, sale["tamount"].number()), step) * settings.decimal(Setting::pts_earn_points);
}

Decimal earned(Shop &shop, const Sale &sale) {
    const Settings &settings = shop.settings;
    if (settings.on(Setting::pts_earn_mode)) {
        if (settings.is(Setting::pts_earn_basis, '0')) return earnedByAmount(settings, sale.header());
        if (settings.is(Setting::pts_earn_basis, '1')) return pointsOfGoods(shop.store, sale, Earns);
        if (settings.is(Setting::pts_earn_basis, '2')) return {};
    }
    return sale["addpoint"].number();
}

/// A discount line that was turned into a gift takes nothing off and costs nothing.
Decimal pointsOfDiscount(const Sale &sale) {
    Decimal sum;
    for (const SaleLine &line : sale.lines())
        if (line.price() < 0) sum += line["pgpoint"].number() * line.quantity();
    return sum;
}
}

PointRate PointRate::from(const Settings &settings) {
    const auto read = [&](Setting setting) {
        return settings.decimal(setting) > 0 ? settings.decimal(setting) : Decimal(1);
    };
    return {read(Setting::pts_redeem_points), read(Setting::pts_redeem_dollars)};
}

Decimal PointRate::worth(Decimal redeemed) const { return steps(redeemed, points) * dollars; }

Decimal PointRate::pointsWithin(Decimal amount) const { return steps(amount * points, dollars); }

Decimal PointRate::pointsFor(Decimal amount, int quantityDecimals) const {
    return Decimal::ratio(amount, points, dollars, quantityDecimals).rounded(0);
}

Decimal ownPoints(const Shop &shop, const QString &customer) {
    return isWalkIn(shop.settings, customer) ? Decimal() : balanceOf(shop.store, Balance::Points, customer);
}

Decimal usablePoints(const Shop &shop, const QString &customer) {
    return std::max(ownPoints(shop, customer).whole(), qint64(0));
}

PointOffer offerPoints(Shop &shop, const Sale &sale) {
    if (sale.lineCount() == 0) throw Refusal("S 無商品明細,故不可折扣");
    if (ownPoints(shop, sale.customer()) <= 0) throw Refusal("S 此客戶已無點數可折抵金額!");
    const Decimal balance = usablePoints(shop, sale.customer()),
                  byGoods = -pointsOfGoods(shop.store, sale, Costs);
    const Decimal amount = std::min(PointRate::from(shop.settings).worth(balance + byGoods),
                                    Decimal(amountBeforePoints(shop.settings, sale).whole()));
    return {balance, byGoods, std::max(amount, Decimal()).rounded(sale.rules().priceDecimals)};
}

void countPoints(Shop &shop, const Sale &sale, Row &header) {
    if (!shop.settings.on(Setting::pts_enabled)) return;
    header.set("addpoint", earned(shop, sale).rounded(3));
    if (!shop.settings.is(Setting::pts_redeem_mode, '2')) return;
    const Decimal discounted = pointsOfDiscount(sale);
    // Goods may have been taken out since the discount was given.
    if (discounted > 0 && sale.amount() < 0) throw Refusal("S 折扣金額超過銷售金額,請確認!");
    header.set("usepoint", (pointsOfGoods(shop.store, sale, Costs) + discounted).rounded(3));
}

void followTenders(const Settings &settings, const Row &loaded, Row &changed) {
    if (!refundsPoints(settings, loaded) || !loaded["mtradeno"].isBlank()) return;
    const bool byAmount = settings.on(Setting::pts_earn_mode) && settings.is(Setting::pts_earn_basis, '0');
    if (byAmount && loaded["addpoint"].number() == earnedByAmount(settings, loaded).rounded(3))
        changed.set("addpoint", earnedByAmount(settings, changed).rounded(3));
    const Decimal paid = changed["othpay3"].number();
    if (settings.is(Setting::pts_redeem_mode, '1') && paid != loaded["othpay3"].number())
        changed.set("usepoint", PointRate::from(settings).pointsFor(paid, 0));
}

QString testPoints(Shop &shop, const Row &header) {
    const Settings &settings = shop.settings;
    const Decimal used = header["usepoint"].number();
    if (!settings.on(Setting::pts_enabled) || settings.is(Setting::pts_short_action, '0') || used <= 0)
        return {};
    const Decimal balance = ownPoints(shop, header["ctmno"].text());
    if (used <= balance) return {};
    const QString shortage = QString("W剩餘點數:%1,使用點數:%2不足%3")
                                 .arg(balance.text(1), used.text(1), (used - balance).text(1));
    if (settings.is(Setting::pts_short_action, '1')) throw Refusal(shortage + "無法存檔");
    return shortage;
}

void adjustPoints(Shop &shop, QDate day, Row adjustment) {
    adjustment.set("tradeno", takeSerialNumber(shop.store, shop.settings, Document::PointAdjustment, day));
    adjustment.set("tradedate", day);
    postDocument(shop.store, Balance::Points, adjustment);
    shop.store.insert("adpoint", adjustment);
}

QString earnByScript(Shop &shop, Row &header, const Rows &lines, const PointsScript &script) {
    if (!shop.settings.on(Setting::pts_enabled) || !shop.settings.is(Setting::pts_earn_basis, '2')) return {};
    try {
        if (!script) throw std::runtime_error("沒有點數程式");
        Row changed = header;
        const Rows adjustments = script(changed, lines);
        shop.store.write([&] {
            for (const Row &adjustment : adjustments)
                adjustPoints(shop, header["tradedate"].date(), adjustment);
        });
        header.set("addpoint", changed["addpoint"].number().rounded(3));
        return {};
    } catch (const StoreError &) {
        throw; // no fault of the script
    } catch (const std::runtime_error &problem) {
        header.set("addpoint", Decimal());
        return "W點數程式無法執行,本筆交易不計點數\n" + inWords(problem);
    }
}
