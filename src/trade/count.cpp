#include "trade/count.h"

BookStock::BookStock(const Shop &shop, const Row &edited) : m_store(shop.store) {
    if (!edited) return;
    for (const Row &line :
         m_store.read("SELECT stno, goodno, tradeqty FROM sgitem WHERE tradeno=?", {edited["tradeno"]})) {
        const Movement moved = *movementOf(shop.settings, Document::Stocktake, edited, line);
        m_own[{moved.warehouse, moved.goods}] += moved.quantity;
    }
}

Decimal BookStock::quantity(const QString &warehouse, const QString &goods) const {
    static const QString sql = "SELECT quantity FROM dgoods WHERE stno=? AND goodno=?";
    return m_store.readValue(sql, {warehouse, goods}).number() - m_own.value({warehouse, goods});
}

Row BookStock::line(const QString &warehouse, const QString &goods, Decimal cost) const {
    const Decimal book = quantity(warehouse, goods);
    Row line = m_store.blank("sgitem");
    line.set("goodno", goods);
    line.set("stno", warehouse);
    line.set("baseqty", book);
    line.set("factqty", book);
    line.set("cost", cost);
    return line;
}

Rows BookStock::lines(const QString &warehouse) const {
    Rows lines;
    for (const Row &held :
         m_store.read("SELECT stno, goodno, cost FROM dgoods LEFT JOIN goods USING (goodno) "
                      "WHERE ? IN ('', stno) ORDER BY goodno, stno",
                      {warehouse}))
        lines.push_back(line(held["stno"].text(), held["goodno"].text(), held["cost"].number()));
    return lines;
}

QStringList BookStock::countedSince(const Stocks &before, const Rows &lines) const {
    const Stocks now = movedByCounts(m_store);
    QStringList goods;
    for (const Row &line : lines) {
        const std::pair place{line["stno"].text(), line["goodno"].text()};
        if (now.value(place) != before.value(place) &&
            quantity(place.first, place.second) != line["baseqty"].number())
            goods << place.second;
    }
    goods.removeDuplicates();
    return goods;
}

void compareCount(Row &line) { line.set("tradeqty", line["factqty"].number() - line["baseqty"].number()); }

Decimal countCost(const Shop &shop, const QString &goods) {
    const Row costs = shop.store.readOne("SELECT cost, scost FROM goods WHERE goodno=?", {goods});
    return costs ? costs[shop.settings.on(Setting::stock_count_cost_rule) ? "cost" : "scost"].number() : 0;
}

void numberNewLines(Row &header, std::span<Row> lines) {
    qint64 last = header["imaxno"].integer();
    for (Row &line : lines)
        if (line["pkno"].isBlank()) line.set("pkno", ++last);
    header.set("imaxno", last);
}

void renumberLines(Row &header, Rows &lines) {
    for (Row &line : lines) line.set("pkno", 0);
    header.set("imaxno", 0);
    numberNewLines(header, lines);
}

Stocks movedByCounts(Store &store) {
    Stocks moved;
    for (const Row &each : store.read("SELECT stno, goodno, sum(tradeqty) AS [quantity:amount] FROM sgitem "
                                      "WHERE tradeqty <> 0 GROUP BY stno, goodno"))
        moved[{each["stno"].text(), each["goodno"].text()}] = each["quantity"].number();
    return moved;
}

void bookCount(Shop &shop, const Row &stored, Row &header, Rows &lines) {
    std::erase_if(lines, [](const Row &line) { return line["goodno"].isBlank(); });
    numberNewLines(header, lines);
    for (Row &line : lines) compareCount(line);
    if (stored) takeBackCount(shop, stored);
    postStock(shop.store, shop.settings, Document::Stocktake, header, lines, Posting::Apply);
}

void takeBackCount(Shop &shop, const Row &stored) {
    postStock(shop.store, shop.settings, Document::Stocktake, stored, Posting::TakeBack);
}
