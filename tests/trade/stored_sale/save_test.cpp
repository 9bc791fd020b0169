#include "core/change_log.h"
#include "support/station.h"
#include "support/test_cashier.h"
#include "trade/customers/prepayment.h"
#include "trade/goods/goods_code.h"
#include "trade/stored_sale/returns.h"
#include "trade/stored_sale/void.h"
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
    EXPECT_GE(of("prepay") + tenderedIn(sale) - of("retcash"), of("tamount"));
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

TEST(Save, StationsThatDieLeaveWholeSales) {
    // Each saves until it is killed. Quick deaths reach the middle of a save.
    if (Station::isThis()) {
        TestShop shop(Station::folder());
        TestCashier cashier(shop, quint32(QCoreApplication::applicationPid()));
        for (;;) {
            cashier.fill();
            cashier.pay();
            cashier.save();
        }
    }
    TestShop shop;
    TestCashier::stockUp(shop);
    const auto countSales = [&] { return shop.store.readValue("SELECT count(*) FROM outp").integer(); };
    QRandomGenerator random(1);
    for (int round = 0; round < 50; ++round) {
        std::array<std::unique_ptr<Station>, 4> stations;
        for (auto &station : stations) station = std::make_unique<Station>(shop.path);
        const qint64 before = countSales();
        QElapsedTimer patience;
        patience.start();
        while (countSales() < before + 4) {
            ASSERT_LT(patience.elapsed(), 30000) << stations[0]->readAll().toStdString();
            QThread::msleep(5);
        }
        QThread::usleep(random.bounded(20000));
    }
    const Rows sales = shop.store.read("SELECT * FROM outp");
    std::set<QString> invoices;
    size_t pages = 0;
    for (const Row &sale : sales) {
        expectSoundSale(shop.store, sale, {});
        for (const QString &number : sale["rem"].text().split('/', Qt::SkipEmptyParts))
            invoices.insert(number), ++pages;
    }
    EXPECT_EQ(invoices.size(), pages) << "an invoice number was issued twice";
    // No number is lost either.
    EXPECT_EQ(InvoiceBooks(shop).current()["nowcount2"].text().toULongLong(), pages);
    EXPECT_EQ(
        shop.store.readValue("SELECT count(*) FROM opitem WHERE tradeno NOT IN (SELECT tradeno FROM outp)")
            .integer(),
        0);
    expectStockAsDocumentsSay(shop.store);
}

TEST(Save, FailureLeavesThePaidSaleReadyForAnotherTry) {
    TestShop shop;
    TestCashier::stockUp(shop);
    TestCashier cashier(shop);
    cashier.scan("G1", 2);
    cashier.scan("G2");
    cashier.pay();
    cashier.save();

    cashier.scan("G1", 3);
    cashier.scan("G5");
    cashier.pay();
    const Row paid = cashier.sale.header();
    // The disk fills up in the middle.
    shop.store.read(
        "CREATE TRIGGER full BEFORE INSERT ON dgoods BEGIN SELECT raise(ABORT, 'disk full'); END");
    EXPECT_THROW(cashier.save(), StoreError);
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM outp").integer(), 1);
    EXPECT_EQ(cashier.sale.lineCount(), 2);
    for (int i = 0; i < paid.size(); ++i) EXPECT_EQ(cashier.sale.header().at(i), paid.at(i)) << paid.name(i);

    shop.store.read("DROP TRIGGER full");
    const StoredSale stored = cashier.save();
    EXPECT_EQ(stored.header["tradeno"].text(), "A00002");
    EXPECT_EQ(stored.header["recpno"].text(), "AB00000002");
    EXPECT_EQ(stored.header["rem"].text(), "/AB00000002");
    expectStockAsDocumentsSay(shop.store);
}

TEST(Save, PrepaymentsAreSpentOnce) {
    TestShop shop;
    TestCashier::stockUp(shop);
    shop.settings.set(Setting::pre_enabled, true);
    shop.settings.save();
    shop.add("ctm", {{"ctmno", "C1"}, {"prepay", 50}});
    TestShop other(shop.folder.path());
    TestCashier first(shop), second(other);
    for (TestCashier *cashier : {&first, &second}) { // both are at the payment
        cashier->sale.set("ctmno", "C1");
        cashier->scan("G0");
        cashier->sale.setTender(Tender::Other2, cashier->sale.total());
    }
    first.save();
    EXPECT_THROW(second.save(), Refusal);
    EXPECT_EQ(shop.store.find("ctm", "ctmno", "C1")["prepay"].number().text(), "12");
}

TEST(Save, NothingIsBookedToACustomerWhoWasDeletedMeanwhile) {
    TestShop shop;
    TestCashier::stockUp(shop);
    TestCashier cashier(shop);
    cashier.scan("G1");
    cashier.sale.set("ctmno", "C1");
    cashier.sale.setTender(Tender::Account, cashier.sale.total());
    EXPECT_EQ(refusalOf([&] { cashier.save(); }), "S 客戶 C1 已不在檔內,不可簽帳");
    EXPECT_EQ(refusalOf([&] { takePrepayment(shop, {"C1", 1000, 0}); }), "S 客戶 C1 已不在檔內,請重新選擇");
    EXPECT_FALSE(shop.store.readOne("SELECT id FROM preout"));
}

TEST(Save, SellsAUnitOnceUntilItIsBack) {
    TestShop shop;
    TestCashier::stockUp(shop);
    for (Setting on : {Setting::goods_serial_enabled, Setting::goods_serial_at_pos})
        shop.settings.set(on, true);
    shop.add("pdsn", {{"sno", "SN1"}, {"goodno", "G1"}});
    const auto sell = [&](TestCashier &cashier) {
        cashier.scan("G1");
        cashier.sale.edit(0, [](SaleLine &line) { line.set("sno", "SN1"); });
        cashier.sale.set("ctmno", "C1");
    };
    const auto isFound = [&] { return bool(findCode(shop, "SN1").goods); };
    TestCashier first(shop), second(shop);
    sell(first), sell(second); // both tills have scanned it
    const QString sold = first.save(false).header["tradeno"].text();
    EXPECT_THROW(second.save(false), Refusal);
    EXPECT_EQ(shop.store.find("pdsn", "sno", "SN1")["otradeno"].text(), sold);
    EXPECT_FALSE(isFound());

    voidSale(shop, sold);
    EXPECT_TRUE(isFound());
    const QString again = second.save(false).header["tradeno"].text();
    EXPECT_FALSE(isFound());

    returnWholeSale(shop, {"01", "S1"}, wholeSaleToReturn(shop, again));
    EXPECT_EQ(shop.store.find("pdsn", "sno", "SN1")["otradeno"].text(), again);
    sellAgain(shop, second.sale, again);
    EXPECT_NO_THROW(second.save(false));
    EXPECT_FALSE(isFound());
}

TEST(Save, RefusesBeforeThePayment) {
    TestShop shop;
    TestCashier::stockUp(shop);
    TestCashier cashier(shop);
    const auto refusal = [&](bool invoice = true) {
        return saleRefusal(shop, cashier.sale, invoice).value_or("");
    };
    EXPECT_EQ(refusal(), "S 無消費明細,故不可結帳");
    cashier.scan("G1", 0);
    EXPECT_EQ(refusal(), "S 無消費明細,故不可結帳");
    cashier.scan("G1");
    EXPECT_EQ(refusal(), "");
    cashier.sale.append(cashier.sale.newLine({}, {}));
    EXPECT_EQ(refusal(), "") << "a line without a code, but without a price, too";
    cashier.sale.edit(2, [](SaleLine &line) {
        line.setPrice(30);
        line.goods.name = "小菜";
    });
    EXPECT_EQ(refusal(), "S 「小菜」沒有貨品代號,無法存檔");
    EXPECT_THROW(holdSale(shop, cashier.sale), Refusal);
    cashier.sale.remove(2);

    // The day of the payment counts, not the one on which the sale began.
    shop.clock.time = QDateTime(QDate(2026, 5, 1), QTime(0, 5));
    EXPECT_EQ(refusal(), "S 發票購買序號不屬於此銷貨月份,請檢查\n銷貨日期:115.05.01");
    EXPECT_EQ(refusal(false), "");
    InvoiceBooks(shop).buy({"CD", "90000001", "90000001"});
    EXPECT_EQ(refusal(), "");
    for (int line = 0; line < 7; ++line) cashier.scan("G1");
    EXPECT_EQ(refusal(), "S發票號碼已用完,請輸入另一組新的號碼") << "eight lines need two pages";

    const struct {
        Setting setting;
        const char *value, *refusal;
    } cases[] = {
        {Setting::inv_total_goods, "SUM", ""}, // one line, one page
        {Setting::tax_per_item, "1", "S 採發票總目列印,不可使用貨品稅金計算"},
        {Setting::tax_per_item, "0", ""},
        {Setting::einv_enabled, "1", ""},
        {Setting::einv_print_format, "1", "S 採用電子發票列印需設定輸出印表機,請檢查!"},
        {Setting::einv_printer, "TM-T88", ""},
        {Setting::inv_current_roll, "X", "S 發票購買序號設定有誤,請檢查<X>"},
        {Setting::einv_print_format, "0", "S 發票購買序號設定有誤,請檢查<X>"},
        {Setting::inv_printer_two_part, "0", "S 未設定發票的列印方式,請檢查前台設定"},
        {Setting::einv_enabled, "0", ""},
        {Setting::num_sales_mode, "1", "S 帳單單號未輸入"},
    };
    cashier.sale.set("tradeno", "");
    shop.settings.setNamed("cpyaeskey", QString(32, 'A'));
    for (const auto &c : cases) {
        shop.settings.set(c.setting, c.value);
        EXPECT_EQ(refusal(), c.refusal) << Settings::place(c.setting).name << "=" << c.value;
    }
}

TEST(Save, AnExchangeTakesNoInvoiceOverNothing) {
    TestShop shop;
    TestCashier::stockUp(shop);
    TestCashier cashier(shop);
    for (const bool eInvoice : {false, true})
        for (const int taken : {1, 2, 3}) {
            shop.settings.set(Setting::einv_enabled, eInvoice);
            startSale(shop, cashier.sale);
            cashier.scan("G1", taken), cashier.scan("G1", -2);
            if (eInvoice && taken == 1) continue; // an e-invoice shop takes such goods back by a return
            EXPECT_EQ(saleRefusal(shop, cashier.sale, true), std::nullopt);
            EXPECT_EQ(cashier.save().header["recpno"].isBlank(), taken <= 2) << taken;
        }
}

TEST(Save, RefusesAnEInvoiceThatNoFileCanHold) {
    TestShop shop;
    TestCashier::stockUp(shop);
    TestCashier cashier(shop);
    for (int line = 0; line < 999; ++line) cashier.scan("G1");
    shop.settings.set(Setting::einv_enabled, true);
    EXPECT_FALSE(saleRefusal(shop, cashier.sale, true));
    cashier.sale.set("idno", "123"); // as it stands in the customer's record
    EXPECT_EQ(saleRefusal(shop, cashier.sale, true), "S 買方統編的位數不符,請按「統編」更正");
    cashier.sale.set("idno", "12345675");
    cashier.scan("G1");
    EXPECT_EQ(saleRefusal(shop, cashier.sale, true), "S 電子發票的明細不可超過 999 筆,請分次結帳");
    EXPECT_FALSE(saleRefusal(shop, cashier.sale, false));

    shop.settings.set(Setting::tax_rate, "");
    startSale(shop, cashier.sale);
    cashier.scan("G1");
    EXPECT_TRUE(saleRefusal(shop, cashier.sale, true).value_or("").contains("「稅率」"));
    const QString held = holdSale(shop, cashier.sale);
    shop.settings.set(Setting::tax_rate, "5");
    recallSale(shop, cashier.sale, held);
    EXPECT_FALSE(saleRefusal(shop, cashier.sale, true));
}

TEST(SaveLog, TellsTheStepsInOrderUnderTheStoredNumber) {
    TestShop shop;
    TestCashier::stockUp(shop);
    shop.settings.set(Setting::log_change_log, true);
    TestCashier slow(shop), quick(shop); // both see A00001
    quick.scan("G1");
    quick.save();
    const size_t before = shop.log.entries().size();
    EXPECT_THROW(slow.save(), Refusal);
    slow.scan("G1");
    slow.save();

    const Rows entries = shop.log.entries();
    QStringList steps;
    for (size_t i = before; i < entries.size(); ++i) {
        steps << entries[i]["okmark"].text().remove("存檔進行中_");
        EXPECT_EQ(entries[i]["tradeno"].text(), i == before ? "A00001" : "A00002");
    }
    EXPECT_EQ(steps.join(' '), "存檔開始 存檔開始 0 1 2 2.0 2.1 2.2 2.3 2.4 2.5 3 4 COMMIT");
}
