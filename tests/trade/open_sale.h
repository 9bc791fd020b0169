#pragma once
#include "support/test_shop.h"
#include "trade/sale/sale.h"

/// A shop with some goods and a sale that has just begun: tax on top, 5 %, whole dollars.
struct OpenSale : testing::Test {
    TestShop shop;
    std::unique_ptr<Sale> sale;

    OpenSale() {
        for (Setting setting :
             {Setting::sys_qty_decimals, Setting::sys_price_decimals, Setting::sys_amount_decimals})
            shop.settings.set(setting, "0");
        shop.settings.set(Setting::pos_discount_goods, "OFF");
    }

    void goods(const char *code, int price, std::initializer_list<std::pair<const char *, Value>> more = {}) {
        Row row = shop.store.blank("goods");
        row.set("goodno", code);
        row.set("goodname", QString("品") + code);
        row.set("listprice", price);
        for (const auto &[field, value] : more) row.set(field, value);
        shop.store.write([&] { shop.store.insert("goods", row); });
    }

    /// Takes the settings as they are now.
    Sale &open(TaxKind kind = TaxKind::Added) {
        Row header = shop.store.blank("outp");
        header.set("taxmark", int(kind));
        header.set("taxrate", 5);
        sale = std::make_unique<Sale>(header, shop.store.blank("opitem"), SaleRules::from(shop.settings));
        return *sale;
    }

    /// "A 2x100 B 1x35贈品": what stands in the sale.
    QString lines() const {
        QStringList lines;
        for (const SaleLine &line : sale->lines())
            lines << QString("%1 %2x%3%4")
                         .arg(line.code(), line.quantity().text(), line.price().text(), line.kindText());
        return lines.join(' ');
    }
};
