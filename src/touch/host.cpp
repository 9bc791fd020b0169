/*
 * Builds a touch host with an empty sale made from blank outp and opitem rows, and opens the
 * program's own windows for units and combinations.
 */
#include "touch/host.h"
#include "trade/sale/new_sale.h"

namespace touch {
Host::Host(const Desk &desk, Options options)
    : desk(desk)
    , shop(desk.shop)
    , options(std::move(options))
    , sale(shop.store.blank("outp"), shop.store.blank("opitem"), SaleRules::from(shop.settings))
    , displays(shop) {}

void Host::beginSale(const SaleRules &rules) {
    startSale(shop, sale);
    // Starts again on the header that startSale left, now under the caller's rules.
    sale.start(sale.header(), rules);
    displays.clear();
}

QString Host::chooseUnit(const QString &goods) {
    return desk.open("lookpgood", {goods}).value_or(Value()).text();
}

void Host::enterCombination(const SaleLine &line) {
    desk.with(sale).open("bomadd", {line.code(), line.price(), line.quantity()});
}
}
