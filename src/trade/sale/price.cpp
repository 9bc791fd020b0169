/*
 * Finds the price of one unit. A running promotion decides alone, without the customer's terms;
 * otherwise the configured mode chooses between the dealer price, the goods' percentage of it and
 * the customer's percentage of it.
 */
#include "trade/sale/price.h"
#include "trade/sale/new_sale.h"

namespace {
/// A blank percentage in a record means 100.
Decimal percentOf(const Value &value) { return value.isBlank() ? Decimal(100) : value.number(); }

// Level 3 reads listprice3; a level outside 1 to 5 uses the plain list price.
Decimal dealerPrice(const Row &goods, int level) {
    if (level < 1 || level > 5) return goods["listprice"].number();
    return goods["listprice" + std::to_string(level)].number();
}

/// A promotion needs a last day; without a first one it has always begun.
bool isPromoted(const Row &goods, QDate day) {
    const QDate first = goods["bpdate"].date(), last = goods["epdate"].date();
    return !goods["promprice"].isBlank() && last.isValid() && day <= last &&
           !(first.isValid() && day < first);
}
}

PriceTerms::PriceTerms(const Row &customer) {
    if (!customer) return;
    dealerLevel = int(customer["outside"].integer());
    percent = percentOf(customer["discrate"]);
}

Decimal priceOf(const Shop &shop, const Row &goods, const PriceTerms &terms) {
    const Settings &settings = shop.settings;
    if (isPromoted(goods, presentBusinessDay(shop))) return goods["promprice"].number();
    const int decimals = settings.number(Setting::sys_price_decimals);
    const auto discounted = [&](Decimal percent) {
        // A dealer price of 200 at 90 percent gives 180.
        return Decimal::ratio(dealerPrice(goods, terms.dealerLevel), percent, 100, decimals);
    };
    Decimal price;
    switch (settings.number(Setting::price_default_mode)) {
    case 1: price = dealerPrice(goods, terms.dealerLevel); break;
    case 2: price = discounted(percentOf(goods["discrate"])); break;
    case 3: price = discounted(terms.percent); break;
    }
    // Also catches a mode other than 1 to 3, which leaves the price at zero, and a dealer price
    // that was never filled in.
    return price.isZero() ? goods["listprice"].number() : price;
}
