#pragma once
#include "support/test_cashier.h"

/// Goods, and what is sold of them at which price.
struct Sold {
    const char *goods;
    Decimal quantity, price;
};

/// Stores a sale without an invoice and gives its number. What the `header` doesn't pay is paid in cash.
inline QString sell(TestShop &shop, const std::vector<Sold> &lines, const Row &header = {}) {
    TestCashier cashier(shop);
    for (int i = 0; i < header.size(); ++i) cashier.sale.set(header.name(i), header.at(i));
    for (const Sold &line : lines) {
        cashier.scan(line.goods, line.quantity);
        cashier.sale.edit(cashier.sale.lineCount() - 1, [&](SaleLine &added) { added.setPrice(line.price); });
    }
    stampPayment(shop, cashier.sale);
    return cashier.save(false).header["tradeno"].text();
}

/// These fields of a row with blanks between them.
inline QString told(const Row &row, std::initializer_list<const char *> fields) {
    QStringList texts;
    for (const char *field : fields) texts << row[field].text();
    return texts.join(u' ');
}
/// Of each row, with commas between the rows.
inline QString told(const Rows &rows, std::initializer_list<const char *> fields) {
    QStringList texts;
    for (const Row &row : rows) texts << told(row, fields);
    return texts.join(", ");
}
