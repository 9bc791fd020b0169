#include "trade/average_cost.h"
#include "trade/sale.h"
#include "trade/stock.h"
#include "trade/tax.h"
#include <algorithm>
#include <set>

namespace {
/// What a line of a purchase brings. Below 0 it goes back to the supplier.
struct Delivery {
    Decimal quantity; ///< in stock units
    Decimal value;    ///< without tax
    bool operator==(const Delivery &) const = default;
};
using Deliveries = std::vector<Delivery>;

Delivery deliveryOf(const Settings &settings, const Row &header, const Row &line) {
    const int decimals = settings.number(Setting::sys_price_decimals);
    const Decimal quantity = line["tradeqty"].number(), price = line["saleprice"].number();
    return {stockOf(settings, line).quantity, taxKindOf(header) == TaxKind::Included
                                                  ? withoutTax(quantity * price, taxRateOf(header), decimals)
                                                  : Decimal::ratio(quantity, price, 1, decimals)};
}

std::map<QString, Deliveries> byGoods(const Settings &settings, const Row &header, const Rows &lines) {
    std::map<QString, Deliveries> all;
    for (const Row &line : lines)
        all[stockOf(settings, line).goods].push_back(deliveryOf(settings, header, line));
    return all;
}

bool sendsBack(const Deliveries &all) {
    return std::ranges::any_of(all, [](const Delivery &each) { return each.quantity < 0; });
}

/// Stock and average cost of some goods, followed from line to line.
struct Average {
    Decimal stock, cost;
    int decimals;

    Decimal worth(Decimal quantity) const { return Decimal::ratio(quantity, cost, 1, decimals); }

    void takeBack(const Deliveries &all) {
        for (const auto &[quantity, value] : all) {
            const Decimal left = stock - quantity;
            // With less than 0 left, the lines that are applied next need a cost that makes up for it.
            if (left < 0 || (left > 0 && worth(stock + quantity) >= value))
                cost = Decimal::ratio(cost * stock - value, 1, left, decimals);
            stock = left;
        }
    }

    /// Goods that were sold before they first came have no value that a new purchase could share.
    void apply(const Deliveries &all, bool isNew) {
        for (const auto &[quantity, value] : all) {
            const Decimal held = isNew ? std::max(stock, Decimal()) : stock, sum = worth(held) + value;
            stock += quantity;
            if (sum < 0 || stock <= 0) continue;
            if (const Decimal average = Decimal::ratio(sum, 1, held + quantity, decimals); !average.isZero())
                cost = average;
        }
    }
};

/// The goods of which counts have found some missing since a day. No index leads to the count lines of one of
/// them, so the first question reads them for all.
class LostGoods {
public:
    LostGoods(Store &store, QDate since) : m_store(store), m_since(since) {}

    bool contains(const QString &goods) {
        if (!m_codes) {
            m_codes.emplace();
            for (const Row &line : m_store.read("SELECT DISTINCT l.goodno FROM sgoods h CROSS JOIN sgitem l "
                                                "USING (tradeno) WHERE h.datadate >= ? AND l.tradeqty < 0",
                                                {m_since}))
                m_codes->insert(line["goodno"].text());
        }
        return m_codes->contains(goods);
    }

private:
    Store &m_store;
    const QDate m_since;
    std::optional<std::set<QString>> m_codes;
};

/// What is on file about some goods besides the purchase that changes.
class History {
public:
    History(const Shop &shop, const QString &goods, const Row &purchase)
        : m_shop(shop)
        , m_goods(goods)
        , m_day(purchase ? purchase["tradedate"].date() : QDate()) {
        for (const Row &line : shop.store.read("SELECT l.*, h.taxmark FROM ipitem l LEFT JOIN inp h "
                                               "USING (tradeno) WHERE l.tradeno <> ?2 AND " +
                                                   isMoved(),
                                               {goods, purchase ? purchase["tradeno"] : Value("")}))
            if (stockOf(shop.settings, line).goods == goods) {
                const Delivery delivery = deliveryOf(shop.settings, line, line);
                m_purchases.push_back(delivery);
                if (line["tradedate"].date() >= m_day) m_since.push_back(delivery);
            }
    }

    /// Whether some of what the purchase brought has left, or was owed when it came. Then taking it back
    /// doesn't lead to the cost of before. `now` is the average with the purchase, `all` what that brought.
    bool hasLeft(const Average &now, const Deliveries &all, LostGoods &lost) const {
        Delivery own;
        for (const auto &[quantity, value] : all) own = {own.quantity + quantity, own.value + value};
        Decimal brought = own.quantity;
        for (const Delivery &each : m_since) brought += each.quantity;
        if (now.stock < brought || sendsBack(m_since)) return true;

        // Goods of a voided sale are back, but were missing when the next purchase moved the average.
        const QString sold = "FROM opitem l CROSS JOIN outp h USING (tradeno) WHERE " + isMoved() +
                             " AND l.tradeqty > 0 " + (m_since.empty() ? "AND h.outmark = 0 " : "") +
                             "AND l.tradedate ";
        if (m_shop.store.readOne("SELECT l.id " + sold + "> ?2 LIMIT 1", {m_goods, m_day})) return true;
        // A sale of the same day came first if its cost and this purchase make up the average of now.
        const auto cameLater = [&](const Row &line) {
            const Decimal before = line["cost"].number() * (now.stock - own.quantity);
            return Decimal::ratio(before + own.value, 1, now.stock, now.decimals) != now.cost;
        };
        if (std::ranges::any_of(
                m_shop.store.read("SELECT DISTINCT l.cost " + sold + "= ?2", {m_goods, m_day}), cameLater))
            return true;
        return lost.contains(m_goods);
    }

    /// What the goods cost when they were last sold before the purchase, if a sale tells it.
    std::optional<Decimal> costBefore() const {
        if (m_shop.settings.on(Setting::pos_cost_basis)) return {}; // sales have the standard cost
        const Row sale = m_shop.store.readOne("SELECT l.cost FROM opitem l WHERE " + isMoved() +
                                                  " AND l.tradeqty > 0 AND l.cost > 0 AND l.tradedate <= ?2 "
                                                  "ORDER BY l.tradedate DESC, l.id DESC LIMIT 1",
                                              {m_goods, m_day});
        return sale ? std::optional(sale["cost"].number()) : std::nullopt;
    }

    /// The cost, kept between these two and the prices of all purchases, with those of the changed one.
    Decimal limited(const Average &average, Decimal old, Decimal before, Deliveries changed) const {
        Decimal low = std::min(old, before), high = std::max(old, before);
        changed.insert(changed.end(), m_purchases.begin(), m_purchases.end());
        for (const auto &[quantity, value] : changed) {
            if (quantity <= 0 || value <= 0) continue;
            const Decimal price = Decimal::ratio(value, 1, quantity, average.decimals);
            low = std::min(low, price);
            high = std::max(high, price);
        }
        return std::clamp(average.cost, low, high);
    }

private:
    /// The SQL condition for lines that may move the stock of the goods ?1.
    QString isMoved() const {
        return m_shop.settings.on(Setting::goods_unit_conv)
                   ? "l.goodno IN (SELECT ?1 UNION SELECT goodno FROM goods WHERE pgoodno = ?1)"
                   : "l.goodno = ?1";
    }

    const Shop &m_shop;
    const QString m_goods;
    const QDate m_day; ///< of the purchase
    Deliveries m_purchases, m_since;
};

void moveCost(Shop &shop, const QString &code, const Row &stored, const Deliveries &before,
              const Deliveries &after, LostGoods &lost) {
    const Row goods = shop.store.readOne("SELECT quantity, cost FROM goods WHERE goodno = ?", {code});
    if (!goods || std::ranges::is_permutation(before, after)) return;
    const Average old{goods["quantity"].number(), goods["cost"].number(),
                      shop.settings.number(Setting::sys_price_decimals)};
    Average average = old;
    average.takeBack(before);
    average.apply(after, before.empty());
    if (average.stock <= 0) return;
    if (!before.empty() || sendsBack(after)) {
        const History history(shop, code, stored);
        if (sendsBack(before) || sendsBack(after) || history.hasLeft(old, before, lost))
            average.cost = history.limited(average, old.cost, old.cost, after);
        else if (const auto earlier = history.costBefore())
            // Purchases that were deleted or goods that were owed may have left an average that misleads.
            average.cost = history.limited(average, old.cost, *earlier, after);
    }
    if (average.cost >= 0)
        shop.store.execute("UPDATE goods SET cost = ? WHERE goodno = ?", {average.cost, code});
}
}

void moveAverageCosts(Shop &shop, const Row &stored, const Rows &storedLines, const Row &header,
                      const Rows &lines) {
    const auto before = byGoods(shop.settings, stored, storedLines),
               after = byGoods(shop.settings, header, lines);
    auto all = before;
    all.insert(after.begin(), after.end());
    const auto find = [](const auto &deliveries, const QString &code) {
        const auto found = deliveries.find(code);
        return found == deliveries.end() ? Deliveries() : found->second;
    };
    LostGoods lost(shop.store, stored ? stored["tradedate"].date() : QDate());
    for (const auto &[code, _] : all)
        moveCost(shop, code, stored, find(before, code), find(after, code), lost);
}
