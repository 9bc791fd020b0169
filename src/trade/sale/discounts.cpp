/*
 * Takes money off a sale in two ways: discounts on the whole sale, for points and for second units
 * become lines of their own with a negative price, while a discount on the current line lowers
 * that line's price. Special lines are found again by their goods code, kind or points, so that a
 * new points discount, second-item discount or service charge can replace the earlier one. Steps
 * that belong together run inside one sale.change, which puts the sale back if a Refusal is thrown
 * halfway.
 */
#include "trade/sale/discounts.h"
#include "base/big5.h"
#include "schema/schema.h"
#include "trade/sale/service_charge.h"
#include "trade/sale/tax.h"
#include <algorithm>

namespace {
/// `name` says what the line is for where the shop has no goods record for it.
SaleLine specialLine(Shop &shop, const Sale &sale, const QString &code, Decimal price, const QString &name) {
    if (code.isEmpty()) throw Refusal("W" + name + "的貨品代號未設定，請確認!");
    SaleLine line = sale.newLine(code, LineGoods(shop.store.find("goods", "goodno", code)));
    if (line.goods.name.isEmpty()) line.set("rem", name);
    line.setPrice(price);
    return line;
}

// Needs both the switch and a percentage other than zero. While this is false, isServiceCharge
// matches no line, and a line with the service goods counts like ordinary goods.
bool chargesService(const Settings &settings) {
    return settings.on(Setting::pos_service_charge) &&
           !settings.decimal(Setting::pos_service_charge_pct).isZero();
}

bool isServiceCharge(const Settings &settings, const SaleLine &line) {
    return chargesService(settings) &&
           line.code() == specialGoods(settings, Setting::pos_service_charge_goods);
}

/// The line for service in a sale whose other lines come to this amount. An empty sale gets none.
std::optional<SaleLine> serviceLine(Shop &shop, const Sale &sale, Decimal amount) {
    const Settings &settings = shop.settings;
    // A charge already in the sale doesn't count as something sold, so it can't be the reason for
    // another charge.
    const bool sells = std::ranges::any_of(sale.lines(), [&](const SaleLine &line) {
        return !line.quantity().isZero() && !isServiceCharge(settings, line);
    });
    if (!sells || !chargesService(settings)) return {};
    return specialLine(shop, sale, specialGoods(settings, Setting::pos_service_charge_goods),
                       serviceCharge(settings, amount), "服務費");
}

/// Takes out all lines of a special goods.
void removeLines(Sale &sale, const std::function<bool(const SaleLine &)> &unwanted) {
    // Runs backwards because a removal moves the later lines down: going upwards, removing index 2
    // would skip the line that was at 3.
    for (int at = sale.lineCount() - 1; at >= 0; --at)
        if (unwanted(sale.line(at))) sale.remove(at);
}

/// A discount counts in the class that it was taken from, whatever marks its own goods has.
void takeFrom(const QString &taxClass, SaleLine &discount, const SaleRules &rules) {
    if (rules.taxByClass()) discount.set("dtype", taxClass);
}

Decimal sumOf(const Sale &sale, const QString &taxClass) {
    Decimal sum;
    for (const SaleLine &line : sale.lines())
        if (line.taxClass(sale.rules()) == taxClass) sum += line.amount(sale.rules());
    return sum;
}

Setting discountGoodsFor(const QString &taxClass) {
    return taxClass == taxClass::exempt      ? Setting::pos_discount_goods_tax_free
           : taxClass == taxClass::zeroRated ? Setting::pos_discount_goods_zero_rated
                                             : Setting::pos_discount_goods_taxable;
}

// Fills the exempt class first, then the zero-rated, and leaves the rest to the taxable one.
// Taking 100 off a sale with 30 exempt and 50 zero-rated gives lines of 30, 50 and 20. Without tax
// by class it is a single line.
void addDiscount(Shop &shop, Sale &sale, Decimal amount) {
    const SaleRules &rules = sale.rules();
    if (amount <= 0) return;
    if (!rules.taxByClass()) {
        sale.append(discountLine(shop, sale, taxClass::taxable, amount));
        return;
    }
    // The taxable class takes whatever the others leave.
    const std::pair<QString, Decimal> classes[] = {{taxClass::exempt, sumOf(sale, taxClass::exempt)},
                                                   {taxClass::zeroRated, sumOf(sale, taxClass::zeroRated)},
                                                   {taxClass::taxable, amount}};
    sale.change([&] {
        for (const auto &[name, most] : classes) {
            // For the taxable class `most` is the full discount, so the smaller of the two is
            // whatever remains.
            const Decimal part = std::min(amount, most);
            // A class without sales, or one whose discounts have used it up, gets no line.
            if (part <= 0) continue;
            sale.append(discountLine(shop, sale, name, part));
            amount -= part;
        }
    });
}
}

// Special lines are made and looked for with the code from here, so both sides compare the same
// text.
QString specialGoods(const Settings &settings, Setting setting) {
    const bool fromTheFirstDay =
        setting == Setting::pos_discount_goods || setting == Setting::pos_service_charge_goods;
    return fromTheFirstDay ? settings.raw(setting).trimmed() : settings.text(setting);
}

SaleLine discountLine(Shop &shop, const Sale &sale, const QString &taxClass, Decimal amount) {
    const SaleRules &rules = sale.rules();
    QString code = specialGoods(shop.settings, Setting::pos_discount_goods);
    // Each tax class can have discount goods of its own.
    const QString own = specialGoods(shop.settings, discountGoodsFor(taxClass));
    // The goods of the class count only where tax goes by class. An empty code, or one that begins
    // with 00, leaves the general discount goods in place.
    if (rules.taxByClass() && !own.isEmpty() && !own.startsWith("00")) code = own;
    SaleLine line = specialLine(shop, sale, code, -amount, "折扣");
    // Comes after the line is made, since it overrides the class that the discount goods would
    // bring along.
    takeFrom(taxClass, line, rules);
    return line;
}

void discountSale(Shop &shop, Sale &sale, Decimal amount) {
    // Rounded before the checks: with no decimals, 0.4 becomes 0 and adds no line.
    amount = amount.rounded(sale.rules().amountDecimals);
    // Zero and negative amounts go on to addDiscount, which ignores them. Without the first test,
    // 0 would be refused on a sale of -50.
    if (amount > 0 && amount > sale.amount()) throw Refusal("S 折扣金額超過銷售金額,請確認!");
    addDiscount(shop, sale, amount);
}

void discountSaleTo(Shop &shop, Sale &sale, Decimal percent) {
    if (percent <= 0 || percent > 100) return;
    // The percentage is what the customer still pays: 90 on a sale of 1000 takes off 1000 × 10 /
    // 100 = 100. With 100 the discount is zero and no line is added.
    addDiscount(shop, sale, Decimal::ratio(sale.amount(), 100 - percent, 100, sale.rules().amountDecimals));
}

// The code alone is not enough: points discounts on exempt and zero-rated goods can keep the
// discount goods of their class, and then only the points on the line tell them apart.
static bool isPaidByPoints(const Settings &settings, const SaleLine &line) {
    return line.code() == specialGoods(settings, Setting::pts_discount_goods) || !line["pgpoint"].isBlank();
}

Decimal amountBeforePoints(const Settings &settings, const Sale &sale) {
    Decimal sum;
    for (const SaleLine &line : sale.lines())
        if (!isPaidByPoints(settings, line)) sum += line.amount(sale.rules());
    return sum;
}

// Removes the earlier points discount, lets addDiscount append the new lines, then goes through
// just those lines to give them their points, goods, kind and remark.
void discountByPoints(Shop &shop, Sale &sale, Decimal amount, Decimal points) {
    if (points <= 0) throw Refusal("S 扣抵點數為0,不可折抵金額");
    const Settings &settings = shop.settings;
    // Made only as a source for the code and goods, and never added itself. A missing code is
    // refused here, before the sale is touched.
    const SaleLine own =
        specialLine(shop, sale, specialGoods(settings, Setting::pts_discount_goods), 0, "點數折讓");
    // The exempt and the zero-rated share keep the goods of their class, which have its tax marks.
    const QStringList replaced{specialGoods(settings, Setting::pos_discount_goods),
                               specialGoods(settings, Setting::pos_discount_goods_taxable)};
    int number = 0;
    for (const SaleLine &line : sale.lines()) number = std::max(number, line.number());
    sale.change([&] {
        removeLines(sale, [&](const SaleLine &line) { return isPaidByPoints(settings, line); });
        // Must follow the removal, or the earlier points discount would lower the amount that the
        // new one is measured against. The Refusal also brings the removed lines back.
        if (amount > sale.amount()) throw Refusal("S 折扣金額超過銷售金額,請確認!");
        // What addDiscount appends starts at this index. It may be up to three lines, or none.
        const int first = sale.lineCount();
        addDiscount(shop, sale, amount);
        Decimal left = points;
        for (int at = first; at < sale.lineCount(); ++at)
            sale.edit(at, [&](SaleLine &line) {
                // Each line gets points in proportion to its part of the amount, and the last
                // takes what is left, so that rounding loses none. 100 points over three lines of
                // 20 give 33.333, 33.333 and 33.334.
                const Decimal share =
                    at + 1 == sale.lineCount() ? left : Decimal::ratio(points, -line.price(), amount, 3);
                left -= share;
                // Code and goods are exchanged together, so that the line doesn't carry the name
                // and data of other goods.
                if (replaced.contains(line.code())) {
                    line.set("goodno", own.code());
                    line.goods = own.goods;
                }
                line.set("pgpoint", share);
                line.set("saleprice2", line.price());
                line.set("okind", kind::discount);
                line.set("rem", "(扣" + share.text(0) + "點)");
                line.set("line_no", Decimal(++number));
            });
        sale.show(sale.current(), SaleNews::LineAndRemark);
    });
}

// Goes by the points on the line, which discountByPoints writes on each line it adds, and so needs
// no settings.
void removePointsDiscount(Sale &sale) {
    sale.change([&] { removeLines(sale, [](const SaleLine &line) { return !line["pgpoint"].isBlank(); }); });
}

void discountLineTo(Sale &sale, Decimal percent) {
    if (percent <= 0 || percent > 100 || sale.current() < 0) return;
    sale.change([&] {
        sale.edit(sale.current(), [&](SaleLine &line) {
            // Has to come before setPrice, which would otherwise leave the lowered price to be
            // noted here.
            line.set("saleprice2", line.price());
            line.set("discrate", percent);
            // 80 percent of a price of 50 gives 40. It starts from the present price, so 90
            // percent applied twice to 100 gives 81.
            line.setPrice(Decimal::ratio(line.price(), percent, 100, sale.rules().priceDecimals));
        });
        // The second-item discount of these goods may now be more than a unit costs, so it is cut
        // in the same change.
        cutSecondItems(sale, sale.line(sale.current()).goods.name);
        sale.show(sale.current(), SaleNews::Blank);
    });
}

void allowOnLine(Sale &sale, Decimal amount) {
    const int decimals = sale.rules().priceDecimals;
    amount = amount.rounded(decimals);
    if (amount <= 0 || sale.current() < 0) return;
    // An allowance equal to the price is accepted and brings the line to 0.
    if (amount > sale.line(sale.current()).price()) throw Refusal("S 折讓金額超過單價,請確認!");
    sale.change([&] {
        sale.edit(sale.current(), [&](SaleLine &line) {
            line.setPrice(line.price() - amount);
            // The amount follows the kind, so this line is no match where the whole text is
            // compared with kind::discount, as in cutSecondItems. changeLine only looks at the
            // beginning and still recognises it.
            line.set("okind", kind::discount + amount.text(decimals));
        });
        cutSecondItems(sale, sale.line(sale.current()).goods.name);
        sale.show(sale.current(), SaleNews::Blank);
    });
}

void discountSecondItems(Shop &shop, Sale &sale) {
    const QString code = specialGoods(shop.settings, Setting::price_second_goods);
    sale.change([&] {
        removeLines(sale, [&](const SaleLine &line) {
            return line.code() == code && line.kindText() == kind::discount;
        });
        // Fixed before the loop, because the discounts are appended to the same list and must not
        // be examined as goods.
        const int count = sale.lineCount();
        for (int at = 0; at < count; ++at) {
            const SaleLine &line = sale.line(at);
            // Five units make two pairs. A single unit or a returned quantity makes none, and each
            // line is counted by itself.
            const qint64 pairs = line.quantity().whole() / 2;
            if (pairs < 1 || line.isGift()) continue;
            const Row goods = shop.store.find("goods", "goodno", line.code());
            if (!goods || !goods["pairdis"].on()) continue;
            // By the list price, but never more than what the unit is sold for.
            const Decimal off = std::min(
                Decimal::ratio(goods["listprice"].number(), goods["promdis"].number(), 100, 4), line.price());
            // With a list price of 100 and a promdis of 50, 50 comes off, or 40 if the unit sells
            // for 40. Where nothing comes off, no line is made.
            if (off.isZero()) continue;
            SaleLine discount = specialLine(shop, sale, code, -off, "第二件折扣");
            // The price is what comes off one unit, so two pairs at 50 take off 100.
            discount.setQuantity(pairs);
            discount.set("okind", kind::discount);
            // The name in the remark is the link by which cutSecondItems finds the discount for
            // these goods.
            discount.set("rem", line.goods.name);
            takeFrom(line.taxClass(sale.rules()), discount, sale.rules());
            sale.append(std::move(discount));
        }
        sale.select(sale.lineCount() - 1);
        sale.show(sale.current(), SaleNews::LineAndRemark);
    });
}

bool namesGoods(const QString &remark, const QString &goods) {
    static const int width = schema::tableNamed("opitem").field("rem")->width;
    const auto kept = [](const QString &text) { return big5::fit(text, width).trimmed(); };
    // Both texts are cut in the same way, so a long name still matches its shortened remark. Names
    // that differ only beyond the width count as the same goods. An empty name matches nothing, or
    // it would claim every discount with a blank remark.
    return !kept(goods).isEmpty() && kept(remark) == kept(goods);
}

// A first pass counts the pairs that these goods still make and finds their highest price; a
// second hands the pairs out to the discounts, last line first. With three pairs left and two
// discounts of two, the last keeps 2 and the earlier one 1.
void cutSecondItems(Sale &sale, const QString &goods) {
    qint64 pairs = 0;
    Decimal dearest;
    for (const SaleLine &line : sale.lines()) {
        if (line.price() <= 0 || line.isGift() || !namesGoods(line.goods.name, goods)) continue;
        // A returned quantity counts as zero pairs instead of using up those of other lines.
        pairs += std::max(qint64(), line.quantity().whole() / 2);
        dearest = std::max(dearest, line.price());
    }
    for (int at = sale.lineCount() - 1; at >= 0; --at) {
        const SaleLine &line = sale.line(at);
        const bool isDiscount = line.kindText() == kind::discount && line.price() < 0;
        if (!isDiscount || !namesGoods(line.remark(), goods)) continue;
        // Prices are negative here, so the larger one is the smaller discount: -50 becomes -40
        // when the dearest unit costs 40.
        const Decimal left = std::min(line.quantity(), Decimal(pairs)),
                      price = std::max(line.price(), -dearest);
        pairs -= left.whole();
        if (left.isZero())
            sale.remove(at);
        else if (left != line.quantity() || price != line.price())
            sale.edit(at, [&](SaleLine &discount) {
                discount.setQuantity(left);
                discount.setPrice(price);
            });
    }
}

Decimal addServiceCharge(Shop &shop, Sale &sale) {
    Decimal charge;
    sale.change([&] {
        // Goes first, so that the charge isn't calculated on an amount that contains an earlier
        // charge.
        removeServiceCharge(shop.settings, sale);
        std::optional<SaleLine> line = serviceLine(shop, sale, sale.amount());
        // The earlier charge stays removed, and the caller gets zero.
        if (!line) return;
        charge = line->price();
        sale.append(std::move(*line));
    });
    return charge;
}

void removeServiceCharge(const Settings &settings, Sale &sale) {
    if (!chargesService(settings)) return;
    sale.change(
        [&] { removeLines(sale, [&](const SaleLine &line) { return isServiceCharge(settings, line); }); });
}

// Works on a copy of the sums and leaves the sale alone. Service lines are taken out and the
// charge is calculated anew: goods of 1000 and a charge of 100 give 1100 before added tax, whether
// or not the charge is already in the sale.
SaleDue dueOf(Shop &shop, const Sale &sale, TaxKind kind) {
    const SaleRules &rules = sale.rules();
    SaleSums sums = sale.sums();
    if (chargesService(shop.settings))
        for (const SaleLine &line : sale.lines())
            if (isServiceCharge(shop.settings, line)) sums -= line.sums(rules);
    SaleDue due;
    due.amount = sums.amount;
    // The checkout refuses to charge without goods for it.
    if (!specialGoods(shop.settings, Setting::pos_service_charge_goods).isEmpty())
        if (const auto line = serviceLine(shop, sale, sums.amount)) {
            due.charge = line->price();
            sums += line->sums(rules);
        }
    // Follows the charge, whose sums take part in the tax.
    due.tax = addedTax(sums, kind, sale["taxrate"].number(), rules);
    due.total = sums.amount + due.tax;
    return due;
}
