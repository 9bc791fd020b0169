/*
 * Carries out the cashier's work on single lines and checks what was typed. Each operation wraps
 * its steps in one sale.change, so listeners hear of it once and a refusal undoes it whole. Where
 * a line's price may fall or its units may go, cutSecondItems follows, and renumbering comes after
 * that because the cut can remove lines.
 */
#include "trade/sale/line_changes.h"
#include "trade/goods/weight.h"
#include "trade/sale/discounts.h"
#include "trade/sale/new_sale.h"

namespace {
void changeGoods(Sale &sale, int at, const std::function<void(SaleLine &)> &change) {
    sale.select(at); // it stays so when lines above it go
    sale.edit(at, change);
    // Discount lines above may go here, after which `at` can mean another line; sale.current()
    // still follows the right one.
    cutSecondItems(sale, sale.line(at).goods.name);
}
}

void changeLine(Sale &sale, int at, Decimal quantity, Decimal price, const QString &remark) {
    // Minus one passes, so a unit with a serial number can also be taken back.
    if (!sale.line(at)["sno"].isBlank() && (quantity > 1 || quantity < -1))
        throw Refusal("S 一個序號只有一件,其他的請逐一掃描序號");
    sale.change([&] {
        // A line with a negative price keeps its discount kind whatever its new price, because the
        // second-item functions recognise their lines by it.
        changeGoods(sale, at, [&](SaleLine &line) {
            // Another price takes the place of a gift or a discount on the line.
            if (price != line.price() && (line.isGift() || line.kindText().startsWith(kind::discount)) &&
                line.price() >= 0)
                line.set("okind", "");
            // The old price had to stay until here for the comparison above.
            line.setQuantity(quantity);
            line.setPrice(price);
            line.set("rem", remark);
        });
        sale.renumber();
    });
}

bool takesMore(const SaleLine &line, const Row &goods, Decimal quantity, const QString &remark) {
    if (line.code() != goods["goodno"].text() || line.isAttached() || line.isGift()) return false;
    // A quantity with a fraction, such as 0.35, is taken for a weight.
    const bool isWeight = line.quantity() != line.quantity().rounded(0);
    if (isWeight && quantity == 1) return false;
    // For weighed goods 1 stands for a bag not yet weighed: 0.2 can join a line of 0.35, but
    // nothing joins a line of 1.
    if (goods["weightmk"].on()) return quantity != 1 && line.quantity() != 1;
    return line.remark() == remark;
}

void raiseLine(Sale &sale, int at, Decimal quantity) {
    sale.change([&] {
        sale.edit(at, [&](SaleLine &line) {
            const Decimal before = line.quantity();
            line.setQuantity(before + quantity);
            line.set("rem", remarkOfSum(line.remark(), before, line.quantity()));
        });
        // A copy, since the loop edits lines while it still needs the code and the new quantity.
        const SaleLine parent = sale.line(at);
        // The same goods may stand on several lines, each followed by its own attached lines.
        int owner = at;
        for (int other = 0; other < sale.lineCount(); ++other) {
            const SaleLine &line = sale.line(other);
            // An attached line belongs to the nearest line of these goods before it, so those of a
            // second such line stay as they are.
            if (!line.isAttached() && line.code() == parent.code()) owner = other;
            if (owner != at || !line.isAttached() || line["prodno"].text() != parent.code()) continue;
            const Decimal each = Decimal::from(line["gnote15"].text());
            // Calculated from the quantity per unit and not added to the old one, so rounding
            // can't pile up: 2 for each of 3 units gives 6.
            const Decimal all = Decimal::ratio(each, parent.quantity(), 1, sale.rules().quantityDecimals);
            sale.edit(other, [&](SaleLine &attached) { attached.setQuantity(all); });
        }
        sale.select(at);
    });
}

void giveLine(Sale &sale, int at) {
    sale.change([&] {
        // A gift makes no pairs, so changeGoods may also shorten or remove the second-item
        // discount of these goods.
        changeGoods(sale, at, [](SaleLine &line) {
            line.setPrice(0);
            line.set("okind", kind::gift);
        });
    });
}

void removeLine(const Settings &settings, Sale &sale, int at) {
    sale.change([&] {
        // Copied before the removal, as cutSecondItems needs the name when the line is gone.
        const QString goods = sale.line(at).goods.name;
        sale.select(at);
        sale.remove(at);
        cutSecondItems(sale, goods);
        sale.renumber();
        if (sale.lineCount() == 0) {
            sale.setListsTax(false);
            sale.setTaxKind(startingTaxKind(settings));
        }
        sale.show(sale.current(), SaleNews::Blank);
    });
}

int findLine(const Sale &sale, int number) {
    const int at = sale.lineWithNumber(number);
    if (at < 0) throw Refusal("S 請輸入正確的項次編號");
    return at;
}

Decimal typedNumber(const QString &text, int decimals) {
    const auto number = Decimal::parse(text);
    if (!number) throw Refusal("S 請輸入數字");
    // With one decimal allowed, 1.25 changes when rounded and is refused instead of being silently
    // altered.
    if (number->rounded(decimals) == *number) return *number;
    throw Refusal(decimals ? QString("S 最多只能輸入 %1 位小數").arg(decimals) : "S 只能輸入整數");
}
