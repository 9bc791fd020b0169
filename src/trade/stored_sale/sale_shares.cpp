#include "trade/stored_sale/sale_shares.h"
#include "trade/sale/discounts.h"
#include "trade/sale/tax.h"

namespace {
using Weights = std::vector<Decimal>;

Decimal sumOf(const Weights &weights) {
    Decimal sum;
    for (const Decimal weight : weights) sum += weight;
    return sum;
}

/// A sale whose discounts, tax, allowance and points are spread over its goods. Goods that were taken back
/// within the sale have a quantity below 0, and get nothing of these but their own tax.
class Spreading {
public:
    Spreading(const Shop &shop, const Row &sale) : m_shop(shop), m_sale(sale) {
        for (const Row &line : shop.store.read(
                 "SELECT g.goodname, g.pointtype, g.pointqty, i.* FROM opitem i LEFT JOIN goods g "
                 "ON g.id = (SELECT min(id) FROM goods WHERE goodno = i.goodno) WHERE tradeno = ? ORDER BY "
                 "i.id",
                 {sale["tradeno"]}))
            (line["saleprice"].number() < 0 ? m_discounts : m_goods).push_back(line);
        for (const Row &line : m_goods) m_shares.push_back({.amount = lineAmount(shop.settings, line)});
    }

    std::map<qint64, LineShare> run() {
        spreadDiscounts();
        spreadTax(&LineShare::tax, TaxKind::Added, m_sale["tax"].number());
        spreadTax(&LineShare::includedTax, TaxKind::Included, m_sale["tax2"].number());
        spreadDue();
        std::map<qint64, LineShare> shares;
        for (size_t at = 0; at < m_goods.size(); ++at) shares[m_goods[at]["id"].integer()] = m_shares[at];
        return shares;
    }

private:
    Weights weigh(const std::function<Decimal(const Row &line, const LineShare &share)> &weight) const {
        Weights weights;
        for (size_t at = 0; at < m_goods.size(); ++at)
            weights.push_back(std::max(Decimal(), weight(m_goods[at], m_shares[at])));
        return weights;
    }
    Weights amounts() const {
        return weigh([](const Row &, const LineShare &share) { return share.amount; });
    }

    /// Rounds the running sum, so that nothing is lost. Where no line has a weight, the amounts decide.
    void spread(Decimal LineShare::*figure, Decimal sum, Weights weights) {
        if (sumOf(weights).isZero()) weights = amounts();
        if (sumOf(weights).isZero()) weights.assign(m_goods.size(), 1);
        const Decimal whole = sumOf(weights);
        const int decimals =
            figure == &LineShare::points ? 3 : m_shop.settings.number(Setting::sys_amount_decimals);
        Decimal weighed, given;
        for (size_t at = 0; at < m_goods.size(); ++at) {
            weighed += weights[at];
            const Decimal upTo = weighed == whole ? sum : Decimal::ratio(sum, weighed, whole, decimals);
            m_shares[at].*figure += upTo - std::exchange(given, upTo);
        }
    }

    /// A discount on second items is for the goods that its remark names, any other one for the lines above.
    Weights discounted(const Row &discount) const {
        const bool onSecond =
            discount["goodno"].text() == specialGoods(m_shop.settings, Setting::price_second_goods);
        const Weights weights = weigh([&](const Row &line, const LineShare &share) {
            const bool meant = onSecond ? namesGoods(discount["rem"].text(), line["goodname"].text())
                                        : line["id"].integer() < discount["id"].integer();
            return meant ? share.amount : Decimal();
        });
        // Lines may have been taken out since the discount was given.
        return sumOf(weights) < -lineAmount(m_shop.settings, discount) ? amounts() : weights;
    }

    void spreadDiscounts() {
        Decimal points = m_sale["othpay3"].isBlank() ? m_sale["usepoint"].number() : Decimal();
        for (const Row &discount : m_discounts) {
            const Weights weights = discounted(discount);
            const Decimal own =
                std::min(points, discount["pgpoint"].number() * discount["tradeqty"].number());
            points -= own;
            spread(&LineShare::points, own, weights);
            spread(&LineShare::amount, lineAmount(m_shop.settings, discount), weights);
        }
        constexpr int costsPoints = 3;
        spread(&LineShare::points, points, weigh([](const Row &line, const LineShare &) {
            return line["pointtype"].integer() == costsPoints
                       ? line["pointqty"].number() * line["tradeqty"].number()
                       : Decimal();
        }));
    }

    /// Goods that were taken back within the sale gave back the tax of their price. The others bear the rest.
    void spreadTax(Decimal LineShare::*figure, TaxKind kind, Decimal tax) {
        const SaleRules rules = SaleRules::from(m_shop.settings);
        const Decimal rate = m_sale["taxrate"].number();
        // Exempt and zero-rated goods paid tax only where the sale was taxed on its whole amount.
        const bool onAll =
            kind == TaxKind::Included || tax == taxOfLine(m_sale["amount"].number(), kind, rate, rules);
        const auto isTaxed = [&](const Row &line) { return onAll || line["dtype"].isBlank(); };
        const Weights weights = weigh([&](const Row &line, const LineShare &share) {
            return isTaxed(line) ? share.amount : Decimal();
        });
        for (size_t at = 0; at < m_goods.size(); ++at) {
            LineShare &share = m_shares[at];
            if (taxKindOf(m_sale) != kind || share.amount >= 0 || !isTaxed(m_goods[at])) continue;
            share.*figure = taxOfLine(share.amount, kind, rate, rules);
            tax -= share.*figure;
        }
        spread(figure, tax, weights);
    }

    void spreadDue() {
        const Weights weights =
            weigh([](const Row &, const LineShare &share) { return share.amount + share.tax; });
        for (LineShare &share : m_shares) share.due = std::min(Decimal(), share.amount + share.tax);
        spread(&LineShare::due, sumOf(weights) - m_sale["discount"].number(), weights);
    }

    const Shop &m_shop;
    const Row &m_sale;
    Rows m_goods, m_discounts;
    std::vector<LineShare> m_shares; ///< of m_goods
};
}

std::map<qint64, LineShare> sharesOf(const Shop &shop, const Row &sale) {
    return Spreading(shop, sale).run();
}
