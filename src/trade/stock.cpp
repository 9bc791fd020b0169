/*
 * Finds which goods a document's line moves and by how much, and adds that to the total in goods
 * and to the warehouse's row in dgoods.
 */
#include "trade/stock.h"

StockMove stockOf(const Settings &settings, const Row &line) {
    const bool other = settings.on(Setting::goods_unit_conv) && !line["goodno2"].isBlank();
    // Returns and lines of other programs have no quantity in stock units.
    const Decimal quantity = line["wtradeqty"].number().rounded(3);
    return {line[other ? "goodno2" : "goodno"].text(),
            quantity.isZero() ? line["tradeqty"].number() : quantity};
}

void addToStock(Store &store, const QString &warehouse, const StockMove &move) {
    store.execute("UPDATE goods SET quantity=quantity+? WHERE goodno=?", {move.quantity, move.goods});
    // No row updated means that the warehouse has no record of these goods yet, so one begins with
    // this quantity.
    if (store.execute("UPDATE dgoods SET quantity=quantity+? WHERE stno=? AND goodno=?",
                      {move.quantity, warehouse, move.goods}) == 0)
        store.insert("dgoods", {{"stno", warehouse}, {"goodno", move.goods}, {"quantity", move.quantity}});
}
