/*
 * Brings goods into the shop as purchases and corrects them by a count. A Delivery gathers one
 * purchase in memory: add() appends lines, then store() takes a number, books the purchase and
 * inserts its rows. onShelf() tells restock() what has run low. Numbers are taken for the day of
 * the shop's clock, while `today` decides only whether a bill has been paid yet.
 */
#include "trade/sample/stock.h"
#include "core/numbers.h"
#include "trade/goods/serials.h"
#include "trade/goods/stock.h"
#include "trade/inventory/count.h"
#include "trade/inventory/purchase.h"
#include "trade/inventory/purchase_line.h"
#include "trade/invoice/invoice_book.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/sale.h"

namespace {
/// A purchase as the back office types it, at the standard costs of the goods.
struct Delivery {
    Shop &shop;
    const Row supplier;
    Row header = shop.store.blank("inp");
    Rows lines = {};

    Delivery(Shop &shop, const QString &code) : shop(shop), supplier(shop.store.find("sup", "supno", code)) {
        startPurchase(shop, header);
        header.take({{"supno", code}, {"taxmark", supplier["taxmark"]}});
        takeSupplier(shop, header);
    }

    void add(const QString &code, Decimal quantity) {
        const Row goods = shop.store.find("goods", "goodno", code);
        Row &line = lines.emplace_back(shop.store.blank("ipitem"));
        line.take({{"tradeqty", quantity}, {"saleprice", goods["scost"]}});
        setGoods(shop, header, line, goods);
    }

    /// Suppliers who give credit are paid after three weeks, the others at once.
    QDate dueDay() const { return shop.clock.today().addDays(supplier["paytype"].integer() == 1 ? 0 : 21); }

    // The total is read from the header after bookPurchase(), which already finds the number
    // there. A delivery of 1 March on credit is due on 22 March, so with a `today` of 20 March it
    // goes in without a paydate.
    QString store(QDate paidOn, QDate today) {
        const QString number = takeNumber(shop.store, shop.settings, Document::Purchase, shop.clock.today());
        header.set("tradeno", number);
        bookPurchase(shop, {}, header, lines);
        if (paidOn <= today)
            header.take({{"paydate", paidOn},
                         {"moneypay", header["tamount"]},
                         {"payrem", paidOn == shop.clock.today() ? "現金" : "匯款"}});
        shop.store.insert("inp", header);
        for (const Row &line : lines) shop.store.insert("ipitem", line);
        return number;
    }
    QString store(QDate today) { return store(dueDay(), today); }
};

// The first match wins: tea marked notaxmk still comes from S002, but 日用品 marked so come from
// S003.
QString supplierOf(const Row &goods) {
    const QString kind = goods["kindno"].text();
    if (kind == "茶與咖啡") return "S002";
    if (kind == "生鮮蔬果" || goods["notaxmk"].on()) return "S003";
    return kind == "日用品" ? "S004" : "S001";
}
}

void sample::receiveOpeningStock(Shop &shop) {
    Delivery delivery(shop, "S001");
    delivery.header.take({{"taxmark", int(TaxKind::Zero)}, {"remark", "期初庫存"}});
    for (const Row &goods : shop.store.read("SELECT * FROM goods WHERE quantity<>0 ORDER BY goodno"))
        delivery.add(goods["goodno"].text(), goods["quantity"].number());
    // The lines hold the quantities by now. Left in the records, 24 pieces would count once there
    // and once more through the purchase.
    shop.store.execute("UPDATE goods SET cost=scost, quantity=0");
    delivery.store(shop.clock.today(), shop.clock.today());
}

void sample::buyInvoiceBook(Shop &shop) {
    constexpr qint64 size = 10'000;
    // Skips a block of 10,000 for each row of recpseq: with two rows the book runs from 10020000
    // to 10029999.
    const qint64 first = 10'000'000 + size * shop.store.readValue("SELECT count(*) FROM recpseq").integer();
    InvoiceBooks(shop).buy({"ZZ", NumberRange::digits(first), NumberRange::digits(first + size - 1)});
}

// Goods with a pgoodno are counted through those other goods: 48 there, at 6 stock units each,
// make 8 here. The result can be a fraction, and the chain of pgoodno has to end somewhere.
Decimal sample::onShelf(const Shop &shop, const QString &code) {
    const Row goods = shop.store.readOne("SELECT pgoodno, pqty FROM goods WHERE goodno=?", {code});
    if (!goods["pgoodno"].isBlank())
        return onShelf(shop, goods["pgoodno"].text()) / stockUnitsIn(goods["pqty"]);
    return BookStock(shop, {}).quantity(shop.settings.text(Setting::pos_default_store), code);
}

void sample::restock(Shop &shop, const QString &supplier, const Rows &usual, QDate today) {
    Delivery delivery(shop, supplier);
    for (const Row &goods : usual) {
        if (supplierOf(goods) != supplier) continue;
        const Decimal full = goods["quantity"].number(),
                      missing = full - onShelf(shop, goods["goodno"].text());
        // Orders once a fifth is missing, rounded up to fives. Of 24, 4 missing are left alone (20
        // < 24), 5 bring 5 and 6 bring 10, so the shelf can end up fuller than usual.
        if (missing * 5 >= full) delivery.add(goods["goodno"].text(), (missing.whole() + 4) / 5 * 5);
    }
    if (!delivery.lines.empty()) delivery.store(today);
}

void sample::fillStoreroom(Shop &shop, QDate today) {
    Delivery delivery(shop, "S004");
    delivery.header.take({{"stno", "W02"}, {"remark", "備貨"}});
    for (const char *goods : {"G001", "G002", "G004", "G011"}) delivery.add(goods, 24);
    delivery.store(today);
}

void sample::receiveKettles(Shop &shop, QDate today) {
    const QStringList serials = serialsBetween("KT150001", "KT150012");
    Delivery delivery(shop, "S004");
    delivery.add("J001", int(serials.size()));
    Rows units;
    for (const QString &serial : serials)
        units.push_back({{"sno", serial}, {"goodno", "J001"}, {"supno", "S004"}});
    // The purchase is stored while the arguments are worked out, so it exists before its serials
    // are stored under its number.
    storeSerials(shop, byPurchase, delivery.store(today), {}, units);
}

void sample::countSnacks(Shop &shop) {
    Store &store = shop.store;
    const QString warehouse = shop.settings.text(Setting::pos_default_store);
    const QString number = takeNumber(store, shop.settings, Document::Stocktake, shop.clock.today());
    const QHash<QString, int> differences{{"B003", -1}, {"B007", -2}, {"B009", 1}};
    Row header = store.blank("sgoods");
    header.take({{"tradeno", number},
                 {"stno", warehouse},
                 {"datadate", shop.clock.today()},
                 {"salesno", shop.session.user},
                 {"remark", "零食區盤點"}});
    const BookStock books(shop, {});
    Rows lines;
    for (const Row &goods : store.read("SELECT goodno FROM goods WHERE kindno='零食' ORDER BY goodno")) {
        const QString code = goods["goodno"].text();
        Row &line = lines.emplace_back(books.line(warehouse, code, countCost(shop, code)));
        line.set("tradeno", number);
        // Goods without an entry differ by 0. With 1 on the books, B007 is counted as 0, not -1.
        line.set("factqty", std::max(line["baseqty"].number() + differences.value(code), Decimal()));
    }
    bookCount(shop, {}, header, lines);
    store.insert("sgoods", header);
    for (const Row &line : lines) store.insert("sgitem", line);
}
