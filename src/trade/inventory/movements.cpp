#include "trade/inventory/movements.h"
#include "base/stopped.h"
#include "store/rows.h"
#include "store/slices.h"

namespace {

/// What movementOf() reads of a header h and its line l.
const char *fieldsOf(Document document) {
    switch (document) {
    case Document::Sale: return "h.stno, h.outmark, h.stmark, l.goodno, l.goodno2, l.tradeqty, l.wtradeqty";
    case Document::Purchase: return "h.stno, l.goodno, l.goodno2, l.tradeqty, l.wtradeqty";
    default: return "l.stno, l.goodno, l.tradeqty";
    }
}

class Reader {
public:
    Reader(Store &store, const Settings &settings, QDate lastDay)
        : m_store(store)
        , m_settings(settings)
        , m_lastDay(lastDay) {}

    bool readDocuments(Document document, const Going &going) {
        const StockTables tables = stockTables(document);
        const Slices slices{tables.headers, "h", m_lastDay.isValid() ? tables.date : "", {}, m_lastDay};
        return read(document, slices, "%2 h CROSS JOIN %3 l ON l.tradeno=h.tradeno WHERE {slice}", {}, going);
    }

    /// Reads the lines that have lost their header. Up to a given day only those of purchases count: a sale's
    /// line needs its header, and a count's line has no date of its own.
    bool readHeadless(Document document, const Going &going) {
        QString source = "%3 l LEFT JOIN %2 h ON h.tradeno=l.tradeno WHERE {slice} AND h.id IS NULL";
        const Slices slices{stockTables(document).lines, "l"};
        if (!m_lastDay.isValid()) return read(document, slices, source, {}, going);
        return document != Document::Purchase ||
               read(document, slices, source + " AND +l.tradedate <= ?", {m_lastDay}, going);
    }

    Stocks stocks;

private:
    bool read(Document document, const Slices &slices, const QString &source, const Values &values,
              const Going &going) {
        const StockTables tables = stockTables(document);
        const QString sql =
            ("SELECT %1 FROM " + source).arg(fieldsOf(document), tables.headers, tables.lines);
        const auto add = [&](const Row &row) {
            if (const auto moved = movementOf(m_settings, document, row, row))
                stocks[{moved->warehouse, moved->goods}] += moved->quantity;
        };
        return readInSlices(m_store, slices, sql, values, add, going);
    }

    Store &m_store;
    const Settings &m_settings;
    const QDate m_lastDay;
};

/// Writes only the rows that differ: most are right.
bool replaceWarehouseStock(Store &store, Stocks missing, const Going &going) {
    const auto correct = [&](const Row &row) {
        const auto found = missing.constFind({row["stno"].text(), row["goodno"].text()});
        if (found == missing.cend()) return store.remove("dgoods", row);
        if (*found != row["quantity"].number())
            store.execute("UPDATE dgoods SET quantity=? WHERE id=?", {*found, row["id"]});
        missing.erase(found);
    };
    if (!readInSlices(store, {"dgoods"}, "SELECT * FROM dgoods WHERE {slice}", {}, correct, going))
        return false;
    Rows added = rowsOf(missing);
    sortRows(added, {"stno", "goodno"});
    for (const Row &row : added) store.insert("dgoods", row);
    return true;
}

bool replaceTotals(Store &store, const Stocks &stocks, const Going &going) {
    QHash<QString, Decimal> totals;
    for (const auto &[place, quantity] : stocks.asKeyValueRange()) totals[place.second] += quantity;
    const auto correct = [&](const Row &goods) {
        const Decimal total = totals.value(goods["goodno"].text());
        if (total != goods["quantity"].number())
            store.execute("UPDATE goods SET quantity=? WHERE id=?", {total, goods["id"]});
    };
    return readInSlices(store, {"goods"}, "SELECT id, goodno, quantity FROM goods WHERE {slice}", {}, correct,
                        going);
}
}

std::optional<Stocks> stockByDocuments(Store &store, const Settings &settings, QDate lastDay,
                                       const Going &going) {
    Reader reader(store, settings, lastDay);
    const bool whole = reader.readDocuments(Document::Sale, stretch(going, 0, 0.8)) &&
                       reader.readDocuments(Document::Purchase, stretch(going, 0.8, 0.88)) &&
                       reader.readHeadless(Document::Purchase, stretch(going, 0.88, 0.92)) &&
                       reader.readDocuments(Document::Stocktake, stretch(going, 0.92, 0.98)) &&
                       reader.readHeadless(Document::Stocktake, stretch(going, 0.98, 1));
    return whole ? std::optional(std::move(reader.stocks)) : std::nullopt;
}

Rows rowsOf(const Stocks &stocks) {
    Rows rows;
    Row row = blankRow({"stno", "goodno", "quantity"});
    for (const auto &[place, quantity] : stocks.asKeyValueRange()) {
        row.set("stno", place.first);
        row.set("goodno", place.second);
        row.set("quantity", quantity);
        rows.push_back(row);
    }
    return rows;
}

bool rebuildStock(Store &store, const Settings &settings, const Going &going) try {
    store.write([&] {
        const auto stocks = stockByDocuments(store, settings, {}, stretch(going, 0, 0.8));
        if (!stocks || !replaceWarehouseStock(store, *stocks, stretch(going, 0.8, 0.9)) ||
            !replaceTotals(store, *stocks, stretch(going, 0.9, 1)))
            throw Stopped();
    });
    return true;
} catch (const Stopped &) {
    return false;
}
