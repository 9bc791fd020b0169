#include "devices/printers.h"
#include "framework/widgets/window_care.h"
#include "pos/checkout.h"
#include "support/test_desk.h"
#include "trade/discounts.h"
#include "trade/invoice_book.h"
#include "trade/new_sale.h"
#include "trade/sample.h"
#include <QPrinter>

namespace {
struct CheckoutTest : testing::Test, TestDesk {
    CheckoutTest() {
        loadSample(shop);
        shop.devices.openPrinter = openPrinter;
        shop.settings.set(Setting::einv_printer, "file:" + shop.folder.filePath("papers"));
        shop.settings.set(Setting::pts_enabled, false);
        startSale(shop, sale);
        till.resize(1024, 768);
    }
    void sell(const QString &code, Decimal price) {
        SaleLine line = sale.newLine(code, LineGoods(shop.store.find("goods", "goodno", code)));
        line.setPrice(price);
        sale.append(std::move(line));
    }
    /// `steps` happen in the payment window. True when the sale was stored.
    bool pay(const std::function<void(QWidget &)> &steps) {
        if (steps) inDialog(steps);
        return checkout(desk.under(&till), sale, display, choices).has_value();
    }
    Row stored() { return shop.store.readOne("SELECT * FROM outp ORDER BY id DESC LIMIT 1"); }

    Sale sale{shop.store.blank("outp"), shop.store.blank("opitem"), {}};
    CustomerDisplay display{shop};
    QWidget till;
    PaymentChoices choices;
};
}

TEST_F(CheckoutTest, EveryTenderHasItsKeyAndIsStored) {
    const struct {
        Qt::Key key;
        const char *field;
        Qt::KeyboardModifiers modifiers = {};
    } tenders[] = {
        {Qt::Key_F4, "cashpay"},  {Qt::Key_F5, "billpay"},  {Qt::Key_F6, "pcardpay"},
        {Qt::Key_F7, "crdpay"},   {Qt::Key_F8, "othpay3"},  {Qt::Key_F9, "discount"},
        {Qt::Key_F11, "othpay1"}, {Qt::Key_F12, "othpay2"}, {Qt::Key_4, "debtamt", Qt::AltModifier}};
    sell("A002", 380);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        int amount = 40;
        for (const auto &tender : tenders) {
            press(payment, tender.key, tender.modifiers);
            type(payment, QString::number(++amount));
        }
        press(payment, Qt::Key_F3);
    })) << shop.messages.last().toStdString();
    int amount = 40;
    for (const auto &tender : tenders) EXPECT_EQ(stored()[tender.field].number(), ++amount) << tender.field;
    EXPECT_EQ(stored()["retcash"].number(), Decimal(25));
    EXPECT_EQ(stored()["muamt"].number(), Decimal(16)) << "cash due: 380 less all the others";
    EXPECT_EQ(stored()["moneypay"].number(), Decimal(285)) << "without what is owed and the discount";
}

TEST_F(CheckoutTest, AWrongAmountIsReplaced) {
    sell("A002", 380);
    WindowCare care;
    qApp->installEventFilter(&care);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        type(payment, "4710088412345\r"); // the next article, scanned too early
        EXPECT_EQ(shop.messages.asked, QStringList()) << "a scan doesn't pay";
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 數量或金額太大,請重新輸入");
        type(payment, "300");
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 結帳金額小於應收總計");
        type(payment, "400");
        press(payment, Qt::Key_F3);
    }));
    EXPECT_EQ(stored()["cashpay"].number(), Decimal(400));
}

TEST_F(CheckoutTest, AShopWithoutCashTakesNoneByItsKeyEither) {
    shop.settings.set(Setting::pos_pay_off_enabled, true);
    shop.settings.set(Setting::pos_pay_off_cash, '1');
    sell("A002", 380);
    EXPECT_FALSE(pay([](QWidget &payment) {
        press(payment, Qt::Key_5, Qt::AltModifier);
        press(payment, Qt::Key_F10);
    }));
    EXPECT_EQ(shop.messages.last(), "S 不收現金,請選擇其它付款方式");
}

TEST_F(CheckoutTest, FoodWithoutTaxCanBeDiscounted) {
    sell("E001", 245);
    discountSale(shop, sale, 25);
    ASSERT_TRUE(pay([](QWidget &payment) { press(payment, Qt::Key_5, Qt::AltModifier); }))
        << shop.messages.last().toStdString();
    EXPECT_EQ(stored()["freeamo"].number(), Decimal(220));
}

TEST_F(CheckoutTest, BanknotesAreAddedToCents) {
    shop.settings.set(Setting::sys_amount_decimals, "2");
    startSale(shop, sale);
    sell("A002", Decimal::from(u"115.08"));
    ASSERT_TRUE(pay([](QWidget &payment) {
        type(payment, "15.08");
        QTest::mouseClick(payment.findChild<QWidget *>("add100"), Qt::LeftButton);
        press(payment, Qt::Key_F3);
    })) << shop.messages.last().toStdString();
    EXPECT_EQ(stored()["cashpay"].number(), Decimal::from(u"115.08"));
}

TEST_F(CheckoutTest, TheServiceChargeCountsAsALineOfTheInvoice) {
    shop.settings.set(Setting::einv_print_format, false);
    shop.settings.set(Setting::inv_printer_two_part, true);
    shop.settings.set(Setting::pos_service_charge_pct, "10");
    InvoiceBooks(shop).buy({"YY", "1", "1"});
    for (int line = 0; line < 7; ++line) sell("A001", 35); // one page
    shop.settings.set(Setting::pos_service_charge, true);
    EXPECT_FALSE(pay({}));
    EXPECT_EQ(shop.messages.asked, QStringList("S發票號碼已用完,請輸入另一組新的號碼"));
    EXPECT_EQ(sale.lineCount(), 7);

    shop.settings.set(Setting::pos_service_charge_goods, "");
    EXPECT_FALSE(pay({}));
    EXPECT_EQ(shop.messages.last(), "W服務費的貨品代號未設定，請確認!");
}

TEST_F(CheckoutTest, OnlyThePaperThatFailedIsPrintedAgain) {
    for (const auto &[enabled, port, copies] :
         {std::tuple{Setting::prt_receipt1_enabled, Setting::prt_receipt1_port, Setting::prt_receipt1_copies},
          {Setting::prt_receipt2_enabled, Setting::prt_receipt2_port, Setting::prt_receipt2_copies}}) {
        shop.settings.set(enabled, true);
        shop.settings.set(port, enabled == Setting::prt_receipt1_enabled ? 1 : 2);
        shop.settings.set(copies, 1);
    }
    shop.devices.deadPorts = {1};
    shop.messages.answers = {Answer::Retry, Answer::Cancel};
    sell("A001", 35);
    ASSERT_TRUE(pay([](QWidget &payment) { press(payment, Qt::Key_5, Qt::AltModifier); }));
    EXPECT_TRUE(shop.messages.answers.empty());
    EXPECT_EQ(shop.devices.opened[2], 1);
    EXPECT_EQ(stored()["prtmark"].integer(), 1) << "the invoice";

    shop.session.deniedFunctions = QString(29, '1');
    startSale(shop, sale);
    sell("A001", 35);
    EXPECT_FALSE(pay({})) << "an account that may not take payments";
}

TEST_F(CheckoutTest, PrepaidMoneyIsTakenFirstAndComesBack) {
    shop.settings.set(Setting::pre_enabled, true);
    shop.settings.set(Setting::pre_offset_autofill, true);
    shop.add("ctm", {{"ctmno", "P1"}, {"prepay", 30}});
    sale.set("ctmno", "P1");
    sell("A001", 35);
    EXPECT_FALSE(pay([&](QWidget &payment) {
        EXPECT_EQ(sale.tender(Tender::Other2), Decimal(30));
        sale.set("usepoint", 5);
        press(payment, Qt::Key_F10);
    }));
    EXPECT_EQ(sale.tendered(), Decimal());
    EXPECT_EQ(sale["usepoint"].number(), Decimal());
    ASSERT_TRUE(pay([&](QWidget &payment) {
        press(payment, Qt::Key_F12);
        type(payment, "31");
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 結帳金額小於應收總計");
        press(payment, Qt::Key_F4);
        type(payment, "10");
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 沖銷之預收金額大於此客戶預收餘額,請檢查!");
        press(payment, Qt::Key_F12);
        type(payment, "25\r");
    }));
    EXPECT_EQ(shop.store.find("ctm", "ctmno", "P1")["prepay"].number(), Decimal(5));
}
