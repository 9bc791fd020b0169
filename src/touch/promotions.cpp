/*
 * Judges promotion rows against a day and time, and applies what they grant: a new price, an
 * add-on or a paired partner. unusedQuantity gives the sum that addOnFor weighs against a
 * threshold, and offerAddOn puts the offer to the user and marks the goods through gnote15, so
 * that they don't count again. choosePairing and addPairing split a pairing into choice and
 * effect. offerAddOn returns its line for the caller to add, while addPairing appends its lines
 * itself.
 */
#include "touch/promotions.h"
#include "store/rows.h"
#include "trade/sale/discounts.h"
#include <algorithm>

namespace touch {
bool isRunning(const Row &promotion, QDate day, QTime time) {
    const auto minutes = [&](const char *hour, const char *minute) {
        return promotion[hour].integer() * 60 + promotion[minute].integer();
    };
    // Seconds are dropped, so a promotion that ends at 14:00 still runs at 14:00:59.
    const int now = time.hour() * 60 + time.minute();
    return isWithin(day, promotion["begdate"], promotion["enddate"]) && minutes("beghour", "begmin") <= now &&
           now <= minutes("endhour", "endmin");
}

Rows running(Rows promotions, QDate day, QTime time) {
    std::erase_if(promotions, [&](const Row &row) { return !isRunning(row, day, time); });
    return promotions;
}

Today dayRule(const Row &promotion, QDate day, DayFields fields, const std::function<bool()> &isHoliday) {
    const auto has = [&](int number) { return promotion["day" + std::to_string(number)].on(); };
    const bool notOnHolidays = fields.notOnHolidays && has(8), onHolidays = fields.onHolidays && has(9),
               restricts = fields.restricts && has(10);
    // Fields the caller didn't ask for don't count as set, so a row with only day9 on holds daily
    // for a caller that ignores day9.
    bool any = notOnHolidays || onHolidays || restricts;
    for (int weekday = 1; weekday <= 7; ++weekday) any = any || has(weekday);
    bool holds = !any || has(day.dayOfWeek());
    // On a holiday this overrides the weekday, and day8 wins over day9. isHoliday is called only
    // here, so it may be empty when the caller asks for neither field.
    if ((notOnHolidays || onHolidays) && isHoliday()) holds = !notOnHolidays;
    // With Monday and day10 set, a Tuesday gives NotSold; without day10 it gives Rests.
    return holds ? Today::Holds : restricts ? Today::NotSold : Today::Rests;
}

std::optional<Decimal> promotedPrice(const Sale &sale, const Row &promotion, Decimal base) {
    const Decimal price = promotion["promprice"].number(), percent = promotion["promdis"].number();
    // Zero means not set, and a price goes before a percentage: promprice 0 and promdis 90 on a
    // base of 50 give 45.
    if (!price.isZero()) return price;
    if (!percent.isZero()) return percentOf(sale, base, percent);
    return {};
}

void promote(Sale &sale, int key, Decimal price) {
    editLine(sale, key, [&](SaleLine &line) {
        setBasePrice(line, price);
        line.set("okind", promoted);
    });
}

Decimal unusedQuantity(const Sale &sale, const SameGoods &same) {
    Decimal sum;
    for (const SaleLine &line : sale.lines())
        if (same(line) && !line.isAttached() && !isDiscount(line) && line.kindText() != promoted &&
            line.kindText() != cancelled && !isUsed(line))
            sum += line.quantity().rounded(sale.rules().quantityDecimals);
    return sum;
}

void markUsed(Sale &sale, const SameGoods &same) {
    for (int at = 0; at < sale.lineCount(); ++at) {
        const SaleLine &line = sale.line(at);
        // An attached line can hold a factor in gnote15, which the mark would overwrite.
        const bool holdsFactor = line.isAttached() && !line["gnote15"].isBlank();
        if (same(line) && !holdsFactor)
            sale.edit(at, [](SaleLine &counted) { counted.set("gnote15", used); });
    }
}

std::optional<AddOn> addOnFor(const Row &promotion, Decimal bought) {
    const Decimal threshold = promotion["tradeqty"].number(), offered = promotion["tradeqty2"].number();
    // A threshold of zero or less would also break the division below. With tradeqty 3 and
    // tradeqty2 1, buying 7 reaches the threshold twice, so at most 2 are offered.
    if (threshold <= 0 || bought < threshold) return {};
    return AddOn{.boughtName = {},
                 .bought = bought,
                 .threshold = threshold,
                 .offered = offered,
                 .most = Decimal(bought.inUnits() / threshold.inUnits()) * offered,
                 .promotionPrice = promotion["promprice"].number(),
                 .percent = promotion["promdis"].number()};
}

SaleLine addOnLine(const Sale &sale, const QString &code, const Row &goods, Decimal quantity, Decimal price) {
    SaleLine line = makeLine(sale, code, goods, quantity, price);
    line.set("addonmk", 1);
    if (goods) line.set("cost", goods["cost"]);
    return line;
}

std::optional<SaleLine> offerAddOn(Host &host, const Source &source, AddOn &addOn, const SameGoods &same) {
    Sale &sale = host.sale;
    if (!host.chooseAddOn(addOn) || addOn.quantity <= 0) return {};
    // Marked only after the offer is taken, so a refused one leaves the goods free for another
    // promotion.
    markUsed(sale, same);
    const Decimal price =
        addOn.promotionPrice > 0 ? addOn.promotionPrice : percentOf(sale, addOn.listPrice, addOn.percent);
    SaleLine line =
        addOnLine(sale, addOn.code, source.find("goods", {{"goodno", addOn.code}}), addOn.quantity, price);
    line.set("cost", addOn.cost);
    line.set("okind", promoted);
    // The add-on is marked as well, so it can't count towards a further promotion.
    line.set("gnote15", used);
    return line;
}

Row choosePairing(Host &host, const std::vector<Keys> &keys) {
    const QString time = host.sale["tradetime"].text();
    Rows candidates;
    for (Keys each : keys) {
        // Added to a copy of the keys, so the caller's sets stay as they are.
        each.emplace_back("promtype", 2);
        for (const Row &row : host.local().rows("promo", each))
            if (isWithin(host.sale["tradedate"].date(), row["pbdate"], row["pedate"]) &&
                row["pbtime"].text() <= time && time <= row["petime"].text())
                candidates.push_back(row);
    }
    if (candidates.empty()) return {};
    sortRows(candidates, {"pedate", "pbtime"});
    const QString number = host.choosePairing(candidates).trimmed();
    for (const Row &row : candidates)
        if (!number.isEmpty() && row["promono"].text() == number) return row;
    return {};
}

void addPairing(Host &host, const Row &pairing, SaleLine partner,
                const std::function<void(SaleLine &)> &name) {
    Sale &sale = host.sale;
    const bool ownPrice = pairing["promt2"].integer() == 1;
    // With promt2 at 1 the partner itself bears the pairing's price, and no discount line follows.
    if (ownPrice) setBasePrice(partner, pairing["mprice"].number());
    const int key = addLine(sale, partner);
    if (ownPrice) return;
    // Uses the partner's tax class, so the discount falls under the same tax as the goods it
    // lowers.
    SaleLine discount =
        discountLine(host.shop, sale, partner.taxClass(sale.rules()), pairing["mdis"].number());
    discount.setQuantity(partner.quantity());
    discount.set("saleprice2", discount.price());
    discount.set("okind", kind::discount);
    discount.set("addonmk", 1);
    discount.set("bpkno", partner["bpkno"]);
    name(discount);
    // Places the discount right behind its partner: 4 gives 4.1. It is set after addLine, which
    // would have numbered it 5.
    const Decimal number = lineOf(sale, key)["line_no"].number() + Decimal(1) / 10;
    editLine(sale, addLine(sale, discount), [&](SaleLine &line) { line.set("line_no", number); });
}

QString pairingText(const Sale &sale, const Row &pairing, bool withAmount) {
    const QString amount = pairing["mdis"].number().text(sale.rules().priceDecimals);
    return "搭配促銷單品折讓" + (withAmount ? '(' + amount + "元)" : QString());
}
}
