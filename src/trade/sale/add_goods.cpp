#include "trade/sale/add_goods.h"
#include "base/text.h"
#include "trade/goods/goods_code.h"
#include "trade/sale/line_changes.h"
#include "trade/sale/price.h"
#include <algorithm>

namespace {
/// One entry on its way into the sale.
struct Entry {
    Shop &shop;
    Sale &sale;
    const EntryRules &rules;
    const EntryQuestions &questions;
    GoodsCode found = {};
    EntryResult result = {};
    Rows units = {}; ///< those that the goods are sold in
    Row customer = {};

    bool is(Setting setting) const { return shop.settings.on(setting); }

    void refuse(const QString &text) { result.problems << text; }

    /// Goods may be sold in several units, each with a code of its own. False when the choice was cancelled.
    bool chooseUnit() {
        if (units.size() < 2) return true;
        const QString code = found.goods["goodno"].text();
        const QString chosen = questions.chooseUnit ? questions.chooseUnit(code).trimmed() : QString();
        if (std::ranges::none_of(units, [&](const Row &unit) { return unit["goodno"].text() == chosen; }))
            return false;
        found.goods = shop.store.find("goods", "goodno", chosen);
        return true;
    }

    /// A label's price is that of the whole pack, whatever lies on the scale.
    bool isWeighed() const {
        return found.goods["weightmk"].on() && !rules.price && found.price <= 0 &&
               is(Setting::scale_enabled) && !is(Setting::scale_port_closed) &&
               !(rules.isTile && is(Setting::scale_skip_on_tiles));
    }

    SaleLine makeLine() const {
        const Row &goods = found.goods;
        SaleLine line = sale.newLine(goods["goodno"].text(), LineGoods(goods));
        const PriceTerms terms(customer);
        Decimal price = priceOf(shop, goods, terms);
        if (found.price > 0) price = found.price;
        line.setPrice(rules.price.value_or(price));
        line.set("saleprice2", line.price());
        line.set("stax", goods["stax"]);
        line.set("goodno2", goods["pgoodno"]);
        line.set("rem", found.remark);
        line.set("sno", found.serial);
        if (rules.isTile) line.set("cost", goods[is(Setting::pos_cost_basis) ? "scost" : "cost"]);
        if (is(Setting::staff_comm_enabled) && is(Setting::staff_comm_basis))
            for (const char *number : {"1", "2", "3", "4", "5"})
                line.set(std::string("rate") + number, goods[std::string("gdrate") + number]);
        return line;
    }

    /// A line of the same price that this one can join; -1 when it needs its own.
    int lineToJoin(const SaleLine &line) const {
        if (!is(Setting::pos_accumulate_same) || rules.price || !found.serial.isEmpty()) return -1;
        if (sellsBySerial(shop.settings) && !rules.joinsWithSerials) return -1;
        const auto &lines = sale.lines();
        const auto same = std::ranges::find_if(lines, [&](const SaleLine &other) {
            return takesMore(other, found.goods, line.quantity(), line.remark()) && other["sno"].isBlank() &&
                   other.price() == line.price();
        });
        return same == lines.end() ? -1 : int(same - lines.begin());
    }

    void join(int at, Decimal quantity) {
        raiseLine(sale, at, quantity);
        result.outcome = EntryResult::Joined;
        result.line = at;
    }

    void add() {
        SaleLine line = makeLine();
        if (found.quantity > 0) {
            line.setQuantity(found.quantity);
        } else if (isWeighed()) {
            const std::optional<Weight> weight = netWeight(shop.settings.number(Setting::scale_retries),
                                                           found.goods["gw"].number(), questions.weigh);
            if (!weight) return;
            if (weight->quantity.isZero()) return refuse("S 讀取重量為0,請重試!");
            line.setQuantity(weight->quantity);
            if (found.remark.isEmpty()) line.set("rem", cattyText(weight->catties));
        }
        if (found.goods["bommark"].on() && shop.settings.is(Setting::sys_custom_feature, '!') &&
            !rules.price) {
            line.set("pkno", sale.takeKey());
            result.outcome = EntryResult::Combination;
            result.combination = line;
            return;
        }
        if (const int at = lineToJoin(line); at >= 0) return join(at, line.quantity());
        result.line = sale.append(std::move(line));
        result.outcome = EntryResult::Added;
    }

    /// Reads all that the entry needs. False when there is nothing to add.
    bool find(const QString &code) {
        if (rules.allCodes)
            found = findCode(shop, code);
        else
            found.goods = goodsByCode(shop.store, code);
        if (!found.problem.isEmpty()) refuse(found.problem);
        if (!found.goods && rules.price) {
            found.goods = shop.store.blank("goods");
            found.goods.set("goodno", code);
        }
        if (!found.goods) {
            refuse(text("S 無此貨品,請重新輸入", "S The absence of such goods, please re-enter"));
            return false;
        }
        const auto sold = [&](const SaleLine &line) { return line["sno"].text() == found.serial; };
        if (!found.serial.isEmpty() && std::ranges::any_of(sale.lines(), sold)) {
            refuse("S 此序號已存在明細中");
            return false;
        }
        if (is(Setting::goods_unit_conv) && !rules.price)
            units = unitsOf(shop.store, found.goods["goodno"].text());
        customer = shop.store.find("ctm", "ctmno", sale.customer());
        return true;
    }
};
}

EntryResult addGoods(Shop &shop, Sale &sale, const QString &code, const EntryRules &rules,
                     const EntryQuestions &questions) {
    Entry entry{shop, sale, rules, questions};
    const QString trimmed = code.trimmed();
    if (trimmed.isEmpty()) return {};
    try {
        bool found = false;
        shop.store.readTogether([&] { found = entry.find(trimmed); });
        if (found && entry.chooseUnit()) entry.add();
    } catch (const Refusal &refusal) {
        entry.refuse(refusal.text());
    }
    EntryResult &result = entry.result;
    result.opensChange = result.line >= 0 && rules.isTile && entry.is(Setting::pos_qty_window);
    return result;
}
