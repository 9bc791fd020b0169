#pragma once
#include "exchange/transfer.h"
#include "support/office_tables.h"
#include "support/test_shop.h"

inline const QDate today(2026, 3, 16);

/// These columns of a result as one text: "A1 門市|A2 倉庫".
inline QString listed(const Rows &rows) {
    QStringList lines;
    for (const Row &row : rows) {
        QStringList cells;
        for (int i = 0; i < row.size(); ++i) cells << row.at(i).text();
        lines << cells.join(' ');
    }
    return lines.join('|');
}

/// A sale of today with one line for each of these goods.
inline void addSale(TestShop &shop, const QString &number, const QStringList &goods,
                    const Row &head = {{"tamount", 100}}) {
    Row sale = shop.store.blank("outp");
    sale.take({{"tradeno", number}, {"tradedate", today}});
    sale.take(head);
    shop.add("outp", sale);
    for (int i = 1; i <= goods.size(); ++i)
        shop.add("opitem", {{"tradeno", number},
                            {"tradedate", today},
                            {"goodno", goods[i - 1]},
                            {"pkno", i},
                            {"line_no", i},
                            {"tradeqty", 1}});
}

/// What the user is told about one kind of today's data; "" when there is nothing to tell. Questions are
/// answered with No where a test doesn't say otherwise.
inline QString moved(Transfer &transfer, int kind, Days days = {today, today}, const Ask &ask = {}) try {
    const QString told = transfer.move(dataKind(kind), days, {}, ask);
    return told.isEmpty() ? told : "S " + told;
} catch (const std::runtime_error &problem) {
    return problem.what();
}
inline bool yes(const QString &) { return true; }
