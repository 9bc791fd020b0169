/*
 * Turns settings into the counting rules of a sale, a goods record into what its line keeps of it,
 * and a line into its share of the totals. SaleLine::sums() brings these together: the rules give
 * rounding and tax method, the goods give class and levy, and the row gives quantity and price.
 * Sums can be added and taken off again, so totals can follow a single line.
 */
#include "trade/sale/sale_line.h"
#include "core/settings.h"
#include "trade/goods/stock.h"

SaleRules SaleRules::from(const Settings &settings) {
    return {.quantityDecimals = settings.number(Setting::sys_qty_decimals),
            .priceDecimals = settings.number(Setting::sys_price_decimals),
            .amountDecimals = settings.number(Setting::sys_amount_decimals),
            .taxPerItem = settings.on(Setting::tax_per_item),
            .eInvoice = settings.on(Setting::einv_enabled),
            .netPriceDecimals = settings.number(Setting::tax_backcalc_decimals)};
}

SaleSums &SaleSums::operator+=(const SaleSums &other) {
    quantity += other.quantity;
    amount += other.amount;
    taxable += other.taxable;
    zeroRated += other.zeroRated;
    levy += other.levy;
    return *this;
}

// Has to mirror += field by field, or totals would drift when a line's sums are taken off.
SaleSums &SaleSums::operator-=(const SaleSums &other) {
    quantity -= other.quantity;
    amount -= other.amount;
    taxable -= other.taxable;
    zeroRated -= other.zeroRated;
    levy -= other.levy;
    return *this;
}

LineGoods::LineGoods(const Row &goods) {
    if (!goods) return;
    name = goods["goodname"].text();
    unit = goods["unit"].text();
    taxFree = goods["notaxmk"].on();
    zeroRated = goods["zmark"].on();
    levy = goods["stax"].number();
    levyUntaxed = goods["staxmk"].on() && !goods["shmark"].on();
    stockUnits = stockUnitsIn(goods["pqty"]);
}

Decimal lineAmount(const Row &line, int decimals) {
    return Decimal::ratio(line["tradeqty"].number(), line["saleprice"].number(), 1, decimals);
}

Decimal lineAmount(const Settings &settings, const Row &line) {
    return lineAmount(line, settings.number(Setting::sys_amount_decimals));
}

Decimal SaleLine::levy() const { return isAttached() ? Decimal() : goods.levy; }

Decimal SaleLine::amount(const SaleRules &rules) const { return lineAmount(m_row, rules.amountDecimals); }

bool SaleLine::hasOwnClass(const SaleRules &rules) const {
    return rules.taxByClass() && price() < 0 && !m_row["dtype"].isBlank();
}

QString SaleLine::taxClass(const SaleRules &rules) const {
    if (hasOwnClass(rules)) return m_row["dtype"].text();
    // Zero-rated wins when a goods record has both marks.
    return goods.zeroRated ? taxClass::zeroRated : goods.taxFree ? taxClass::exempt : taxClass::taxable;
}

SaleSums SaleLine::sums(const SaleRules &rules) const {
    // Two taxable units at 100 with an untaxed levy of 10 give amount 200, taxable 200 and levy
    // 20, so taxed() is 180. An exempt line counts only in quantity and amount.
    SaleSums sums{quantity(), amount(rules), 0, 0, 0};
    const QString own = taxClass(rules);
    if (own == taxClass::zeroRated) sums.zeroRated = sums.amount;
    if (own == taxClass::taxable) sums.taxable = sums.amount;
    if (goods.levyUntaxed && !hasOwnClass(rules))
        sums.levy = Decimal::ratio(quantity(), levy(), 1, rules.amountDecimals);
    return sums;
}

void SaleLine::setQuantity(Decimal quantity) {
    set("tradeqty", quantity);
    set("wtradeqty", quantity * goods.stockUnits);
}
