/*
 * Builds sales in memory from the goods of a test shop and stores them. stockUp() comes first,
 * since scan() reads the goods from the store. The constructor starts a sale, fill() or scan() and
 * discount() add lines, pay() covers the total, and save() stores the sale and starts the next one
 * in the same object. The draws come from a seeded generator, so equal seeds give equal sequences
 * of numbers.
 */
#pragma once
#include "support/test_shop.h"
#include "trade/invoice/invoice_book.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/held.h"
#include "trade/stored_sale/save.h"
#include <QRandomGenerator>

/// A shop with ten goods of every tax kind, an invoice book, and somebody who sells at random.
struct TestCashier {
    // Has to stand before the sale, whose initializer already takes its blank rows through it.
    TestShop &shop;
    Sale sale{shop.store.blank("outp"), shop.store.blank("opitem"), {}};
    QRandomGenerator random;

    explicit TestCashier(TestShop &shop, quint32 seed = 1) : shop(shop), random(seed) {
        startSale(shop, sale);
    }

    /// Goods G0 to G9; G8 and G9 are sold out of the stock of G0.
    static void stockUp(TestShop &shop) {
        for (int i = 0; i < 10; ++i) {
            const QString code = QString("G%1").arg(i);
            // G4 carries both notaxmk and zmark; G5 has staxmk with a stax of 3. G8 and G9 point
            // at G0 with a pqty of 250000 and 500000 units.
            shop.add("goods", {{"goodno", code},
                               {"goodname", "商品" + code},
                               {"listprice", Decimal::fromUnits(3550000 * (i + 1))},
                               {"cost", 20},
                               {"scost", 15},
                               {"notaxmk", i == 2 || i == 4},
                               {"zmark", i == 3 || i == 4},
                               {"staxmk", i == 5},
                               {"stax", i == 5 ? 3 : 0},
                               {"pgoodno", i >= 8 ? "G0" : ""},
                               {"pqty", i >= 8 ? Decimal::fromUnits(250000 * (i - 7)) : Decimal()}});
        }
        shop.add("goods", {{"goodno", "DISC"}, {"goodname", "折扣"}});
        shop.add("company", {{"titleno", "01"}});
        InvoiceBooks(shop).buy({"AB", "1", "99999999"});
        shop.settings.set(Setting::pos_default_store, "S1");
        shop.settings.set(Setting::pos_discount_goods, "DISC");
        shop.settings.set(Setting::goods_unit_conv, true);
        shop.settings.set(Setting::tax_rate, "5");
        shop.settings.set(Setting::inv_printer_two_part, true);
        shop.settings.set(Setting::num_sales_prefix, "A");
        shop.settings.save();
    }

    // bounded() leaves its bound out, so upTo(2) gives 0, 1 or 2.
    int upTo(int highest) { return random.bounded(highest + 1); }

    void scan(const QString &code, Decimal quantity = 1) {
        const Row goods = shop.store.find("goods", "goodno", code);
        SaleLine line = sale.newLine(code, LineGoods(goods));
        line.set("goodno2", goods["pgoodno"]);
        line.setPrice(goods["listprice"].number());
        line.setQuantity(quantity);
        sale.append(line);
    }
    void discount(int dollars) {
        SaleLine line = sale.newLine("DISC", {});
        line.setPrice(-dollars);
        sale.append(line);
    }
    // Begins with one G1, so the sale has a line even when upTo(11) draws 0. A drawn quantity may
    // be 0 too.
    void fill() {
        scan("G1");
        for (int lines = upTo(11); lines > 0; --lines) {
            scan(QString("G%1").arg(upTo(9)), Decimal::fromUnits(qint64(upTo(4000)) * 100));
            if (upTo(9) == 0) discount(upTo(60));
        }
    }
    void pay() {
        // Read once the lines are complete. With a total of 350, the card pays 175 in one case of
        // three, and the cash is 351 to 851 either way, so there is change to give.
        const Decimal total = sale["tamount"].number();
        sale.setTender(Tender::Card, upTo(2) ? Decimal() : Decimal(total.whole() / 2));
        sale.setTender(Tender::Cash, Decimal(total.whole() + 1 + upTo(500)));
        sale.set("retcash", sale.tendered() - total);
        stampPayment(shop, sale);
    }
    StoredSale save(bool invoice = true) {
        const StoredSale stored = saveSale(shop, sale, invoice);
        startSale(shop, sale);
        return stored;
    }
};
