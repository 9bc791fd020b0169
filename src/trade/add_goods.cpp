#include "trade/add_goods.h"
#include "base/text.h"
#include "trade/goods_code.h"
#include "trade/price.h"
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
    Rows units = {}; ///< that the goods are sold in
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

    bool isWeighed() const {
        return found.goods["weightmk"].on() && !rules.price && is(Setting::scale_enabled) &&
               !is(Setting::scale_port_closed) && !(rules.isTile && is(Setting::scale_skip_on_tiles));
    }

    /// The net weight; 0 when the scale gave none above the tare. Nothing when the cashier gave up.
    std::optional<Weight> weigh() const {
        constexpr int storedDecimals = 3;
        const int tries = std::max(1, shop.settings.number(Setting::scale_retries));
        for (int i = 0; i < tries && questions.weigh; ++i) {
            std::optional<Weight> weight = questions.weigh();
            if (!weight || weight->silent) return weight;
            if (weight->quantity.isZero()) continue;
            weight->quantity = (weight->quantity - found.goods["gw"].number()).rounded(storedDecimals);
            if (weight->quantity > 0) return weight;
        }
        return Weight();
    }

    /// "2.3.5" reads 2斤3兩5.
    static QString cattyText(const QString &catties) {
        if (catties.isEmpty()) return {};
        const QString catty = catties.section('.', 0, 0).trimmed();
        const QString taels = catties.section('.', 1, 1) + "兩" + catties.section('.', 2);
        return catty == "0" ? taels : catty + "斤" + taels;
    }

    SaleLine makeLine() const {
        const Row &goods = found.goods;
        SaleLine line = sale.newLine(goods["goodno"].text(), LineGoods(goods));
        const PriceTerms terms(customer);
        Decimal price = priceOf(goods, terms, shop.clock.today(), shop.settings);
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

    /// A line that this one can join; -1 when it needs its own.
    int lineToJoin(const SaleLine &line) const {
        if (!is(Setting::pos_accumulate_same) || rules.price || !found.serial.isEmpty()) return -1;
        if (sellsBySerial(shop.settings) && !rules.joinsWithSerials) return -1;
        const auto &lines = sale.lines();
        const auto same = std::ranges::find_if(lines, [&](const SaleLine &other) {
            return other.code() == line.code() && !other.isAttached() && !other.isGift() &&
                   other["sno"].isBlank() && (found.price <= 0 || other.price() == line.price());
        });
        return same == lines.end() ? -1 : int(same - lines.begin());
    }

    /// Attached lines hold so many for each unit of the line they belong to.
    void fitAttached(const SaleLine &parent) {
        for (int at = 0; at < sale.lineCount(); ++at) {
            const SaleLine &line = sale.line(at);
            if (!line.isAttached() || line["prodno"].text() != parent.code()) continue;
            const Decimal each = Decimal::from(line["gnote15"].text());
            const Decimal quantity =
                Decimal::ratio(each, parent.quantity(), 1, sale.rules().quantityDecimals);
            sale.edit(at, [&](SaleLine &attached) { attached.setQuantity(quantity); });
        }
    }

    void join(int at, Decimal quantity) {
        sale.change([&] {
            sale.edit(at, [&](SaleLine &line) { line.setQuantity(line.quantity() + quantity); });
            fitAttached(sale.line(at));
            sale.select(at);
        });
        result.outcome = EntryResult::Joined;
        result.line = at;
    }

    void add() {
        SaleLine line = makeLine();
        if (found.quantity > 0) {
            line.setQuantity(found.quantity);
        } else if (isWeighed()) {
            const std::optional<Weight> weight = weigh();
            if (!weight) return;
            if (weight->quantity.isZero()) return refuse("S 讀取重量為0,請重試!");
            line.setQuantity(weight->quantity);
            if (found.remark.isEmpty()) line.set("rem", cattyText(weight->catties));
        }
        if (const int at = lineToJoin(line); at >= 0) return join(at, line.quantity());
        if (found.goods["bommark"].on() && shop.settings.is(Setting::sys_custom_feature, '!') &&
            !rules.price) {
            line.set("pkno", sale.takeKey());
            result.outcome = EntryResult::Combination;
            result.combination = line;
            return;
        }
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
            result.keepsEntry = true;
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
