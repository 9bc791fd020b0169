/*
 * Finds the goods that a code means and gives them a price, with TileRules choosing the steps.
 * findGoods() checks for a stopped sale, tries the pieces of a combined barcode, then the whole
 * code, and last lets a unit be chosen. Its result goes to priceGoods(), which prefers a price cut
 * from the barcode and otherwise asks byTerms(), except for discount goods. tierPrice() stands
 * apart and only reads a row of quantity tiers.
 */
#include "touch/tile_goods.h"
#include "core/format.h"
#include "trade/goods/goods_code.h"
#include "trade/sale/price.h"

namespace touch {
namespace {
// An entry blocks the sale only while gmark is off and today lies in its period. One without a
// last day blocks nothing, as isWithin() then holds no day.
void refuseListed(const Host &host, const Source &source, const QString &code) {
    const Row stop = source.find("endsales", {{"goodno", code}});
    if (!stop || stop["gmark"].on() || !isWithin(host.shop.clock.today(), stop["besdate"], stop["eesdate"]))
        return;
    const auto day = [&](const char *field) { return dateText(host.shop.settings, serverDate(stop[field])); };
    throw Refusal("S 此商品目前於" + day("besdate") + '~' + day("eesdate") + "停賣狀態,請選擇其它商品");
}

/// A barcode that holds goods, price and remark.
TileGoods cutBarcode(const Settings &settings, const Source &source, const QString &code) {
    // Starts count from 1, and a start of 0 or less means that the barcode has no such piece.
    // Start 3 with length 5 cuts 12345 out of AB12345.
    const auto piece = [&](Setting start, Setting length) {
        const int first = settings.number(start);
        return first > 0 ? code.mid(first - 1, settings.number(length)).trimmed() : QString();
    };
    TileGoods found{
        goodsByCode(source, piece(Setting::goods_combo_code_start, Setting::goods_combo_code_len))};
    found.remark = piece(Setting::goods_combo_rem_start, Setting::goods_combo_rem_len);
    // The price is kept only when the piece named goods. Otherwise findGoods() looks up the whole
    // code, and digits of an ordinary barcode must not become its price.
    if (found.goods)
        found.price =
            Decimal::leading(piece(Setting::goods_combo_price_start, Setting::goods_combo_price_len));
    return found;
}

TilePrice byTerms(const Host &host, const Source &source, const TileRules &rules, const Row &goods) {
    const Sale &sale = host.sale;
    const Keys both{{"goodno", goods["goodno"]}, {"ctmno", sale.customer()}};
    const PriceTerms terms(rules.knowsCustomer ? source.find("ctm", {{"ctmno", sale.customer()}}) : Row());
    // A level outside 1 to highestLevel counts as no dealer and uses the plain listprice; level 3
    // within the range reads listprice3.
    const bool isDealer = terms.dealerLevel >= 1 && terms.dealerLevel <= rules.highestLevel;
    const Decimal level = goods["listprice" + (isDealer ? std::to_string(terms.dealerLevel) : "")].number();
    // A rate of 0 means that none is set and counts as 100, which is not a preset price; a rate of
    // 90 is.
    const auto atRate = [&](Decimal percent) {
        if (percent.isZero()) percent = 100;
        return TilePrice{percentOf(sale, level, percent), percent != 100};
    };
    switch (rules.price) {
    case TileRules::List: break;
    case TileRules::Dealer: return {level, isDealer && !level.isZero()};
    case TileRules::GoodsRate: return atRate(goods["discrate"].number());
    case TileRules::CustomerRate: return atRate(terms.percent);
    case TileRules::Agreed:
        if (const Row agreed = source.find("cgitem", both)) {
            // The last day still counts, and an agreement without one doesn't end. An expired one
            // falls through to the list price.
            const QDate last = serverDate(agreed["edate"]);
            if (!last.isValid() || last >= host.shop.clock.today())
                return {agreed["saleprice"].number(), true};
        }
        break;
    case TileRules::Last:
        if (const Row sold = source.lastSold(both)) return {sold["saleprice"].number(), true};
        break;
    }
    return {goods["listprice"].number()};
}
}

Row goodsByCode(const Source &source, const QString &code) {
    // An empty code could otherwise match goods whose barcode is blank.
    if (code.isEmpty()) return {};
    const Row goods = source.find("goods", {{"goodno", code}});
    return goods ? goods : source.find("goods", {{"gbarcode", code}});
}

std::optional<TileGoods> findGoods(Host &host, const Source &source, const TileRules &rules,
                                   const QString &code) {
    if (!rules.findsGoods) return TileGoods{};
    // Checked before the look-up under the code as given, and again below under the goods code if
    // a barcode led to another one.
    if (rules.stop == TileRules::ByList) refuseListed(host, source, code);
    TileGoods found = rules.cutsBarcode ? cutBarcode(host.shop.settings, source, code) : TileGoods{};
    // Also reached when the cut pieces named no goods. Only the look-up by goods code alone is
    // patient.
    if (!found.goods)
        found.goods =
            rules.byBarcode ? goodsByCode(source, code) : source.patient().find("goods", {{"goodno", code}});
    if (!found.goods) return found;

    const QString resolved = found.goods["goodno"].text();
    if (rules.stop == TileRules::ByList && resolved != code) refuseListed(host, source, resolved);
    if (rules.stop == TileRules::ByMark && found.goods["stopmark"].integer() == 1)
        throw Refusal("S 此品項目前停用狀態,請選擇其它品項");
    if (rules.choosesUnit && unitsOf(host.shop.store, resolved).size() > 1) {
        const QString chosen = host.chooseUnit(resolved).trimmed();
        // An empty optional means cancelled, whereas goods not found come back as a result with an
        // empty row.
        if (chosen.isEmpty()) return {};
        found.goods = source.find("goods", {{"goodno", chosen}});
    }
    return found;
}

TilePrice priceGoods(const Host &host, const Source &source, const TileRules &rules, const TileGoods &found) {
    const Decimal list = found.goods["listprice"].number();
    const bool isAllowance =
        rules.hasDiscountGoods && list < 0 && found.goods["kindno"].text().startsWith("折扣");
    // The order matters: a cut price wins over all terms, and discount goods keep their negative
    // list price, so no customer rate is applied to them.
    TilePrice priced = found.price   ? TilePrice{*found.price}
                       : isAllowance ? TilePrice{list}
                                     : byTerms(host, source, rules, found.goods);
    // An agreed price of 0 with a list price of 50 thus becomes 50, unless the class keeps zero
    // prices.
    if (priced.price.isZero() && !rules.keepsPriceZero) priced.price = list;
    return priced;
}

std::optional<Decimal> tierPrice(const Row &tiers, Decimal quantity) {
    std::optional<Decimal> price;
    // Bounds must rise, since the first that holds the quantity wins; a bound of 0 is an unused
    // tier and is skipped. With bounds 10 and 50 at prices 9 and 8, quantity 10 costs 9, while 30
    // and 80 cost 8.
    for (int tier = 1; tier <= tierCount; ++tier) {
        const Decimal bound = tiers["maxqty" + std::to_string(tier)].number();
        if (bound.isZero()) continue;
        price = tiers["mprice" + std::to_string(tier)].number();
        if (quantity <= bound) break;
    }
    return price;
}
}
