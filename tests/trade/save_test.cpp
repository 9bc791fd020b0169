#include "support/station.h"
#include "support/testcashier.h"
#include <QElapsedTimer>
#include <QThread>
#include <set>

namespace {
/// Stock as the documents tell it, by warehouse and goods.
std::map<std::pair<QString, QString>, Decimal> stockFromDocuments(Store &store) {
    std::map<std::pair<QString, QString>, Decimal> stock;
    for (const Row &line :
         store.read("SELECT stno, goodno, goodno2, wtradeqty FROM opitem JOIN outp USING (tradeno)")) {
        const QString code = line[line["goodno2"].isBlank() ? "goodno" : "goodno2"].text();
        stock[{line["stno"].text(), code}] -= line["wtradeqty"].number();
    }
    return stock;
}

void expectStockAsDocumentsSay(Store &store) {
    auto stock = stockFromDocuments(store);
    std::map<QString, Decimal> totals;
    for (const auto &[place, quantity] : stock) totals[place.second] += quantity;
    for (const Row &row : store.read("SELECT * FROM dgoods")) {
        const std::pair place{row["stno"].text(), row["goodno"].text()};
        EXPECT_EQ(row["quantity"].number(), stock[place]) << place.second.toStdString();
        stock.erase(place);
    }
    EXPECT_TRUE(stock.empty()) << "goods without stock in their warehouse";
    for (const Row &row : store.read("SELECT * FROM goods"))
        EXPECT_EQ(row["quantity"].number(), totals[row["goodno"].text()])
            << row["goodno"].text().toStdString();
}

void expectSoundSale(Store &store, const Row &sale, const SaleRules &rules) {
    const auto of = [&](const char *field) { return sale[field].number(); };
    SCOPED_TRACE(sale["tradeno"].text().toStdString());
    Decimal amount, discounts, shares;
    for (const Row &line : store.view("opitem_v", sale["tradeno"])) {
        EXPECT_EQ(line["ctmno"], sale["ctmno"]);
        EXPECT_EQ(line["tradedate"], sale["tradedate"]);
        amount += line["gamount"].number();
        shares += line["disprice"].number();
        if (line["goodno"].text() == "DISC") discounts -= line["gamount"].number();
    }
    EXPECT_EQ(of("amount"), amount);
    EXPECT_EQ(of("tamount"), of("amount") + of("tax"));
    Decimal tenders = of("prepay") - of("retcash");
    for (const char *field : tenderFields) tenders += of(field);
    EXPECT_GE(tenders, of("tamount"));
    EXPECT_EQ(shares, discounts);
    if (rules.eInvoice && sale["taxmark"].integer() == 2 && sale["idno"].isBlank()) {
        EXPECT_EQ(of("saleamo") + of("freeamo") + of("zeroamo"), of("amount"));
    }
}
}

TEST(Save, RandomSalesHoldsAndRecalls) {
    TestShop shop;
    shop.store.read("PRAGMA synchronous=OFF"); // nobody pulls the plug here
    TestCashier::stockUp(shop);
    shop.settings.set(Setting::goods_unit_conv, true);
    TestCashier cashier(shop);
    Sale &sale = cashier.sale;
    std::map<QString, SaleRules> stored;
    int refused = 0, recalled = 0;
    for (int i = 0; i < 400; ++i) {
        shop.settings.set(Setting::sys_amount_decimals, cashier.upTo(2));
        shop.settings.set(Setting::tax_per_item, cashier.upTo(1) == 1);
        shop.settings.set(Setting::einv_enabled, cashier.upTo(1) == 1);
        startSale(shop, sale);
        sale.setTaxKind(TaxKind(1 + cashier.upTo(2)));
        if (cashier.upTo(2) == 0) sale.set("idno", "12345675");
        cashier.fill();
        if (cashier.upTo(3) == 0) {
            holdSale(shop, sale);
            continue;
        }
        if (const Rows held = heldSales(shop.store); !held.empty() && cashier.upTo(3) == 0) {
            recallSale(shop, sale, held[size_t(cashier.upTo(int(held.size()) - 1))]["tradeno"].text());
            ++recalled;
        }
        if (saleRefusal(shop, sale, true)) {
            ++refused;
            continue;
        }
        cashier.pay();
        const SaleRules rules = sale.rules();
        stored[cashier.save().header["tradeno"].text()] = rules;
    }
    EXPECT_GT(recalled, 20);
    EXPECT_GT(stored.size(), 100u) << refused << " refused";
    const Rows sales = shop.store.read("SELECT * FROM outp");
    ASSERT_EQ(sales.size(), stored.size());
    for (const Row &row : sales) expectSoundSale(shop.store, row, stored[row["tradeno"].text()]);
    expectStockAsDocumentsSay(shop.store);
}
