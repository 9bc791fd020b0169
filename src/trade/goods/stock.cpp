#include "trade/goods/stock.h"

Decimal stockUnitsIn(const Value &pqty) { return pqty.isBlank() ? Decimal(1) : pqty.number(); }

StockMove stockOf(const Settings &settings, const Row &line) {
    const Decimal own = line["tradeqty"].number().rounded(3);
    if (!settings.on(Setting::goods_unit_conv)) return {line["goodno"].text(), own};
    // Opening purchases and imported lines have no quantity in stock units.
    const Decimal quantity = line["wtradeqty"].number().rounded(3);
    return {line[line["goodno2"].isBlank() ? "goodno" : "goodno2"].text(),
            quantity.isZero() ? own : quantity};
}

std::optional<Movement> movementOf(const Settings &settings, Document document, const Row &header,
                                   const Row &line) {
    if (document == Document::Stocktake)
        return Movement{line["stno"].text(), line["goodno"].text(), line["tradeqty"].number().rounded(3)};
    const bool sale = document == Document::Sale;
    if (sale && (header["outmark"].integer() == 1 || header["stmark"].integer() == 1)) return {};
    const StockMove move = stockOf(settings, line);
    return Movement{header["stno"].text(), move.goods, sale ? -move.quantity : move.quantity};
}

void postStock(Store &store, const Settings &settings, Document document, const Row &header,
               std::span<const Row> lines, Posting posting) {
    for (const Row &line : lines)
        if (const auto moved = movementOf(settings, document, header, line))
            addToStock(store, moved->warehouse,
                       {moved->goods, posting == Posting::Apply ? moved->quantity : -moved->quantity});
}

void postStock(Store &store, const Settings &settings, Document document, const Row &header,
               Posting posting) {
    const Rows lines =
        store.read(QString("SELECT * FROM %1 WHERE tradeno=? ORDER BY id").arg(stockTables(document).lines),
                   {header["tradeno"]});
    postStock(store, settings, document, header, lines, posting);
}

StockTables stockTables(Document document) {
    switch (document) {
    case Document::Sale: return {"outp", "opitem", "tradedate"};
    case Document::Purchase: return {"inp", "ipitem", "tradedate"};
    case Document::Stocktake: return {"sgoods", "sgitem", "datadate"};
    default: throw std::invalid_argument("this kind of document moves no stock");
    }
}

void addToStock(Store &store, const QString &warehouse, const StockMove &move) {
    store.execute("UPDATE goods SET quantity=quantity+? WHERE goodno=?", {move.quantity, move.goods});
    if (store.execute("UPDATE dgoods SET quantity=quantity+? WHERE stno=? AND goodno=?",
                      {move.quantity, warehouse, move.goods}) == 0)
        store.insert("dgoods", {{"stno", warehouse}, {"goodno", move.goods}, {"quantity", move.quantity}});
}

Decimal stockInWarehouses(Store &store, const Value &goods) {
    return store.readValue("SELECT sum(quantity) FROM dgoods WHERE goodno = ?", {goods}).number();
}

QString counterWarehouse(Store &store, const Settings &settings) {
    const QString code = settings.text(Setting::pos_default_store);
    return store.find("stock", "stno", code) ? code : QString();
}
