/*
 * Pays sales in the payment window and checks what is stored, printed and sent to the drawer. The
 * fixture holds a sale that was started in a shop with sample data; a test adds lines with sell,
 * runs its steps through pay and reads the newest sale with stored. When pay fails, the sale and
 * the choices stay as checkout left them, and several tests go on from there to see what was kept
 * or taken back. To sell again after a stored sale, a test calls startSale first.
 */
#include "devices/printers.h"
#include "framework/widgets/key.h"
#include "pos/checkout.h"
#include "pos/printer_check.h"
#include "support/test_desk.h"
#include "trade/invoice/invoice_book.h"
#include "trade/sale/discounts.h"
#include "trade/sale/new_sale.h"
#include "trade/sample/sample.h"
#include "trade/stored_sale/held.h"
#include <QLineEdit>
#include <QPrinter>

namespace {
struct CheckoutTest : testing::Test, TestDesk {
    CheckoutTest() {
        loadSample(shop);
        shop.devices.openPrinter = openPrinter;
        // Invoices go to a folder of the test shop, where a test can also see that none was
        // printed.
        shop.settings.set(Setting::einv_printer, "file:" + shop.folder.filePath("papers"));
        shop.settings.set(Setting::pts_enabled, false);
        startSale(shop, sale);
        till.resize(1024, 768);
    }
    // Adds a line at the given price, whatever the goods record says, so that the sums in a test
    // don't depend on the sample data.
    void sell(const QString &code, Decimal price) {
        SaleLine line = sale.newLine(code, LineGoods(shop.store.find("goods", "goodno", code)));
        line.setPrice(price);
        sale.append(std::move(line));
    }
    /// The payment proposes the member's money by itself.
    void sellToMemberWithPrepaid(int balance) {
        shop.settings.set(Setting::pre_enabled, true);
        shop.settings.set(Setting::pre_offset_autofill, true);
        shop.add("ctm", {{"ctmno", "P1"}, {"prepay", balance}});
        sale.set("ctmno", "P1");
    }
    /// `steps` happen in the payment window. True when the sale was stored.
    bool pay(const std::function<void(QWidget &)> &steps) {
        // Without steps no payment window is expected: either quick cash pays without one, or
        // checkout refuses before it opens.
        if (steps) inDialog(steps);
        return checkout(desk.under(&till), sale, display, choices).has_value();
    }
    // The newest row by id, so a test that stores several sales sees the last of them.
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
        // The amounts run from 41 for cash to 49 for what is owed, so a tender stored in the wrong
        // field can't go unnoticed.
        int amount = 40;
        for (const auto &tender : tenders) {
            press(payment, tender.key, tender.modifiers);
            type(payment, QString::number(++amount));
        }
        press(payment, Qt::Key_F3);
    })) << shop.messages.last().toStdString();
    int amount = 40;
    for (const auto &tender : tenders) EXPECT_EQ(stored()[tender.field].number(), ++amount) << tender.field;
    // The nine amounts add up to 405, which is 25 more than the 380 due.
    EXPECT_EQ(stored()["retcash"].number(), Decimal(25));
    // The other eight tenders make 364, which leaves 16 to be paid in cash.
    EXPECT_EQ(stored()["muamt"].number(), Decimal(16)) << "cash due: 380 less all the others";
    // 380 less 49 owed and 46 discount.
    EXPECT_EQ(stored()["moneypay"].number(), Decimal(285)) << "without what is owed and the discount";
}

TEST_F(CheckoutTest, TheCarrierHasAKeyThatShowsIt) {
    // Stands in for the carrier window: it writes the carrier into the desk's sale and answers
    // nothing, as the payment reads it from the sale.
    windows.add("loveadd", [](const Desk &desk, const Values &) -> std::optional<Value> {
        desk.sale().set("carryid", "/ABC+123");
        return std::nullopt;
    });
    sell("A001", 100);
    ASSERT_TRUE(pay([](QWidget &payment) {
        press(payment, Qt::Key_6, Qt::AltModifier);
        EXPECT_EQ(payment.findChild<Key *>("Scmdbtn19")->text(), "/ABC+123");
        press(payment, Qt::Key_5, Qt::AltModifier);
    }));
    EXPECT_EQ(stored()["carryid"].text(), "/ABC+123");
}

TEST_F(CheckoutTest, ACarrierBringsAnInvoiceWhereMostSalesGetNone) {
    windows.add("loveadd", [](const Desk &desk, const Values &) -> std::optional<Value> {
        desk.sale().set("carryid", "/ABC+123");
        return std::nullopt;
    });
    // With these two settings a sale starts out without an invoice. The carrier has to bring one,
    // and with it the tax kind that includes the tax.
    shop.settings.set(Setting::pos_noinvoice_tax, '0');
    shop.settings.set(Setting::pos_invoice_default, '1');
    // The first round pays at once. The second leaves the payment for more goods and pays
    // afterwards, so the invoice has to outlast the payment window.
    for (const bool addsGoods : {false, true}) {
        startSale(shop, sale);
        sale.setTaxKind(startingTaxKind(shop.settings));
        sell("A001", 100);
        const bool paid = pay([&](QWidget &payment) {
            press(payment, Qt::Key_6, Qt::AltModifier);
            addsGoods ? press(payment, Qt::Key_F10) : press(payment, Qt::Key_5, Qt::AltModifier);
        });
        ASSERT_EQ(paid, !addsGoods);
        if (addsGoods) {
            sell("A001", 20);
            // Pays in cash without opening a window, so no key can choose the invoice again. The
            // total is 100 + 20.
            choices.quickCash = true;
            ASSERT_TRUE(pay({}));
        }
        EXPECT_EQ(stored()["tamount"].number(), Decimal(addsGoods ? 120 : 100));
        EXPECT_FALSE(stored()["recpno"].isBlank());
        EXPECT_EQ(stored()["taxmark"].integer(), int(TaxKind::Included));
        // Otherwise quick cash and the print choice would carry over to another round.
        choices = {};
    }
}

TEST_F(CheckoutTest, AWrongAmountIsReplaced) {
    sell("A002", 380);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        for (const auto &[key, amount] : {std::pair{Qt::Key_F5, "1"}, {Qt::Key_F4, "378"}}) {
            // 10380 is 10000 more than what is due and is refused. The next typing must replace it
            // without anybody clearing the field.
            press(payment, key), type(payment, "10380"); // more than anybody hands over
            press(payment, Qt::Key_F3);
            EXPECT_EQ(shop.messages.last(), "S 數量或金額太大,請重新輸入");
            type(payment, amount);
        }
        // 1 in vouchers and 378 in cash make 379 of 380. The 400 typed next then replaces the 378.
        press(payment, Qt::Key_F3); // one dollar short
        EXPECT_EQ(shop.messages.last(), "S 結帳金額小於應收總計");
        type(payment, "400");
        press(payment, Qt::Key_F3);
    }));
    EXPECT_EQ(stored()["cashpay"].number(), Decimal(400));
}

TEST_F(CheckoutTest, TheCashKeyKeepsTheBanknoteThatWasTyped) {
    // The cash key leaves an amount that is enough, so 500 stays and gives 120 back. An amount
    // that is too small, such as 100, becomes the 380 that are due.
    for (const auto &[typed, cash, change] : {std::tuple{"500", 500, 120}, {"100", 380, 0}}) {
        startSale(shop, sale);
        sell("A002", 380);
        ASSERT_TRUE(pay([&](QWidget &payment) {
            press(payment, Qt::Key_F4), type(payment, typed);
            press(payment, Qt::Key_5, Qt::AltModifier);
        }));
        EXPECT_EQ(stored()["cashpay"].number(), Decimal(cash)) << typed;
        EXPECT_EQ(stored()["retcash"].number(), Decimal(change)) << typed;
    }
}

TEST_F(CheckoutTest, AShopWithoutCashTakesNoneByItsKeyEither) {
    shop.settings.set(Setting::pos_pay_off_enabled, true);
    shop.settings.set(Setting::pos_pay_off_cash, '1');
    sell("A002", 380);
    EXPECT_FALSE(pay([](QWidget &payment) {
        // The key is refused with a message and the payment stays open, so F10 is needed to leave
        // it.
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
    // The discount comes off the amount without tax as well: 245 - 25 = 220.
    EXPECT_EQ(stored()["freeamo"].number(), Decimal(220));
}

TEST_F(CheckoutTest, BanknotesAreAddedToCents) {
    shop.settings.set(Setting::sys_amount_decimals, "2");
    startSale(shop, sale);
    sell("A002", Decimal::from(u"115.08"));
    ASSERT_TRUE(pay([](QWidget &payment) {
        type(payment, "15.08");
        // 15.08 + 100 = 115.08, so the cents must survive the banknote key.
        QTest::mouseClick(payment.findChild<QWidget *>("add100"), Qt::LeftButton);
        press(payment, Qt::Key_F3);
    })) << shop.messages.last().toStdString();
    EXPECT_EQ(stored()["cashpay"].number(), Decimal::from(u"115.08"));
}

TEST_F(CheckoutTest, ABanknoteIsAddedToWhatWasTooLittle) {
    sell("A003", 45);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        const auto addHundred = [&] {
            QTest::mouseClick(payment.findChild<QWidget *>("add100"), Qt::LeftButton);
        };
        type(payment, "40");
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 結帳金額小於應收總計");
        // The refusal leaves the 40 open to be replaced by typing, but a banknote adds to it: 40 +
        // 100 = 140.
        addHundred();
        EXPECT_EQ(payment.findChild<QLineEdit *>("Getkey4")->text(), "140");
        // After F4 the same key starts from nothing, so 100 is stored and not 240.
        press(payment, Qt::Key_F4); // to enter the amount anew
        addHundred();
        press(payment, Qt::Key_F3);
    }));
    EXPECT_EQ(stored()["cashpay"].number(), 100);
}

TEST_F(CheckoutTest, ATouchedAmountIsTypedAnewButBanknotesAddToIt) {
    const TestCare care;
    sell("A002", 380);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        auto &cash = *payment.findChild<QLineEdit *>("Getkey4");
        type(payment, "300");
        // A click marks the amount to be replaced by the next typing. The banknote key must still
        // add to it, 300 + 100 = 400, while the 500 typed further down takes its place.
        QTest::mouseClick(&cash, Qt::LeftButton);
        QTest::mouseClick(payment.findChild<QWidget *>("add100"), Qt::LeftButton);
        EXPECT_EQ(cash.text(), "400");
        press(payment, Qt::Key_F4);
        QTest::mouseClick(&cash, Qt::LeftButton);
        type(payment, "500");
        press(payment, Qt::Key_F3);
    }));
    EXPECT_EQ(stored()["cashpay"].number(), 500);
}

TEST_F(CheckoutTest, TheServiceChargeCountsAsALineOfTheInvoice) {
    shop.settings.set(Setting::einv_print_format, false);
    shop.settings.set(Setting::inv_printer_two_part, true);
    shop.settings.set(Setting::pos_service_charge_pct, "10");
    // The numbers bought here don't reach for a second page. The seven lines fit on one, but the
    // service charge makes eight, so the sale is refused before the payment opens.
    InvoiceBooks(shop).buy({"YY", "1", "1"});
    for (int line = 0; line < 7; ++line) sell("A001", 35); // one page
    shop.settings.set(Setting::pos_service_charge, true);
    EXPECT_FALSE(pay({}));
    EXPECT_EQ(shop.messages.asked, QStringList("S發票號碼已用完,請輸入另一組新的號碼"));
    // The charge was added for the attempt and is taken out again when it fails, or the next
    // attempt would add another one.
    EXPECT_EQ(sale.lineCount(), 7);

    shop.settings.set(Setting::pos_service_charge_goods, "");
    EXPECT_FALSE(pay({}));
    EXPECT_EQ(shop.messages.last(), "W服務費的貨品代號未設定，請確認!");
}

TEST_F(CheckoutTest, ASaleThatIsOpenAgainIsDiscountedWithoutItsServiceCharge) {
    shop.settings.set(Setting::pos_service_charge, true);
    shop.settings.set(Setting::pos_service_charge_pct, "10");
    shop.settings.set(Setting::num_sales_mode, '1');
    const auto payInCash = [](QWidget &payment) { press(payment, Qt::Key_5, Qt::AltModifier); };
    sell("A002", 1000);
    sale.set("tradeno", "X1");
    EXPECT_FALSE(pay([&](QWidget &payment) {
        // Takes the number while the payment is open, so the sale can't be stored and comes back
        // with its lines.
        shop.add("outp", {{"tradeno", "X1"}}); // another till is faster
        payInCash(payment);
    }));
    // The discount must apply to the goods alone: 90 percent of 1000 is 900, and the new charge of
    // 90 makes 990. With the old charge still inside it would be 1100 that is discounted.
    discountSaleTo(shop, sale, 90);
    sale.set("tradeno", "X2");
    ASSERT_TRUE(pay(payInCash));
    EXPECT_EQ(stored()["tamount"].number(), 990);

    startSale(shop, sale);
    sellAgain(shop, sale, "X2");
    discountSaleTo(shop, sale, 50);
    // The stored sale is taken up again without its charge, so half of 900 is left and not half of
    // 990.
    EXPECT_EQ(sale.amount(), 450);
}

TEST_F(CheckoutTest, OnlyThePaperThatFailedIsPrintedAgain) {
    for (const auto &[enabled, port, copies] :
         {std::tuple{Setting::prt_receipt1_enabled, Setting::prt_receipt1_port, Setting::prt_receipt1_copies},
          {Setting::prt_receipt2_enabled, Setting::prt_receipt2_port, Setting::prt_receipt2_copies}}) {
        shop.settings.set(enabled, true);
        // The first receipt goes to port 1, which is dead, and the second to port 2, which works.
        shop.settings.set(port, enabled == Setting::prt_receipt1_enabled ? 1 : 2);
        shop.settings.set(copies, 1);
    }
    shop.devices.deadPorts = {1};
    shop.messages.answers = {Answer::Retry, Answer::Cancel};
    sell("A001", 35);
    ASSERT_TRUE(pay([](QWidget &payment) { press(payment, Qt::Key_5, Qt::AltModifier); }));
    // Both answers are used up: the first failure was tried again, and the second one given up.
    // Port 2 was opened once, so the retry didn't repeat its paper.
    EXPECT_TRUE(shop.messages.answers.empty());
    EXPECT_EQ(shop.devices.opened[2], 1);
    EXPECT_EQ(stored()["prtmark"].integer(), 1) << "the invoice";

    // A 1 at a function's place denies it, so this account is denied the lot and checkout ends
    // without a window.
    shop.session.deniedFunctions = QString(29, '1');
    startSale(shop, sale);
    sell("A001", 35);
    EXPECT_FALSE(pay({})) << "an account that may not take payments";
}

TEST_F(CheckoutTest, ADonatedInvoiceHasANumberButNoPaper) {
    sell("A001", 35);
    sale.set("donamark", 1);
    sale.set("loveid", "919");
    // The donation was entered before the payment. The sale still takes a number from the book,
    // but the folder for the papers stays empty.
    ASSERT_TRUE(pay([](QWidget &payment) { press(payment, Qt::Key_5, Qt::AltModifier); }));
    EXPECT_FALSE(stored()["recpno"].isBlank());
    EXPECT_TRUE(QDir(shop.folder.filePath("papers")).isEmpty());
}

TEST_F(CheckoutTest, ABarredCashierNeitherOpensTheDrawerNorSavesTheInvoice) {
    shop.settings.set(Setting::drawer_enabled, true);
    shop.settings.set(Setting::drawer_via_printer, '0');
    shop.settings.set(Setting::drawer_port, 2);
    // Starts with nothing denied and then sets just the places of the drawer and of printing
    // invoices, so that the payment itself remains allowed.
    shop.session.deniedFunctions = QString(29, '0');
    for (const Guarded denied : {Guarded::Drawer, Guarded::PrintInvoice})
        shop.session.deniedFunctions[int(denied)] = u'1';
    sell("A001", 35);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        for (const Qt::Key key : {Qt::Key_1, Qt::Key_3}) press(payment, key, Qt::AltModifier);
        // Each of the two keys was answered with a message, and nothing went to the port of the
        // drawer. The sale can still be paid and gets its invoice number.
        EXPECT_EQ(shop.messages.asked.size(), 2);
        EXPECT_EQ(shop.devices.takeSent(2), "");
        press(payment, Qt::Key_5, Qt::AltModifier);
    }));
    EXPECT_FALSE(stored()["recpno"].isBlank());
}

TEST_F(CheckoutTest, ADrawerThatStaysShutIsToldAfterThePapers) {
    shop.settings.set(Setting::drawer_enabled, true);
    shop.settings.set(Setting::drawer_via_printer, '0');
    shop.devices.deadPorts = {1};
    // Counts the messages at the moment the printer is opened. It starts at -1, so a printer that
    // was never opened can't pass for one that had no message before it.
    int papers = -1;
    shop.devices.openPrinter = [&](const QString &printer, const QString &title) {
        papers = int(shop.messages.asked.size());
        // The paper is still printed, so the payment runs to its end as usual.
        return openPrinter(printer, title);
    };
    sell("A001", 35);
    ASSERT_TRUE(pay([](QWidget &payment) { press(payment, Qt::Key_5, Qt::AltModifier); }));
    EXPECT_EQ(papers, 0) << "nobody had to answer before the invoice";
    EXPECT_TRUE(shop.messages.last().startsWith("W錢櫃無法開啟")) << shop.messages.last().toStdString();
}

TEST_F(CheckoutTest, PrepaidMoneyIsTakenFirstAndComesBack) {
    sellToMemberWithPrepaid(30);
    sell("A001", 35);
    // The window proposes the whole balance of 30 as it opens. Leaving it with F10 must give the
    // money and the points back, or they would count in a sale that nobody paid.
    EXPECT_FALSE(pay([&](QWidget &payment) {
        EXPECT_EQ(sale.tender(Tender::Other2), Decimal(30));
        sale.set("usepoint", 5);
        press(payment, Qt::Key_F10);
    }));
    EXPECT_EQ(sale.tendered(), Decimal());
    EXPECT_EQ(sale["usepoint"].number(), Decimal());
    ASSERT_TRUE(pay([&](QWidget &payment) {
        press(payment, Qt::Key_F12);
        // 31 is more than the balance, but less than the 35 due, and the shortage is told first.
        // With 10 in cash the sum is enough, and then the balance is what is refused.
        type(payment, "31");
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 結帳金額小於應收總計");
        press(payment, Qt::Key_F4);
        type(payment, "10");
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 沖銷之預收金額大於此客戶預收餘額,請檢查!");
        press(payment, Qt::Key_F12);
        // 25 and the 10 in cash make 35, and 30 - 25 leaves 5 with the customer.
        type(payment, "25\r");
    }));
    EXPECT_EQ(shop.store.find("ctm", "ctmno", "P1")["prepay"].number(), Decimal(5));
}

TEST_F(CheckoutTest, PrepaidMoneyIsProposedOnlyInThePayment) {
    sellToMemberWithPrepaid(3000);
    sell("A002", 380);
    shop.settings.set(Setting::pos_pay_off_enabled, true);
    // The proposal is switched on, but prepaid money is barred as a way to pay, so nothing may be
    // filled in.
    shop.settings.set(Setting::pos_pay_off_other2, '1');
    EXPECT_FALSE(pay([&](QWidget &payment) {
        EXPECT_EQ(sale.tendered(), 0) << "a way to pay that the shop has switched off";
        press(payment, Qt::Key_F10);
    }));
    shop.settings.set(Setting::pos_pay_off_enabled, false);

    // Quick cash opens no payment, so the member's money must stay untouched although the proposal
    // would now be allowed.
    choices.quickCash = true;
    ASSERT_TRUE(pay({}));
    EXPECT_EQ(stored()["cashpay"].number(), 380);
    EXPECT_EQ(stored()["othpay2"].number(), 0);
}

TEST_F(CheckoutTest, OnlyMoneyGivesChange) {
    shop.settings.set(Setting::pre_enabled, true);
    shop.add("ctm", {{"ctmno", "P1"}, {"prepay", 20000}});
    sale.set("ctmno", "P1");
    sell("A001", 35);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        // More than the 35 due is refused, although the customer has it, since prepaid money isn't
        // paid out as change.
        press(payment, Qt::Key_F12), type(payment, "20000\r");
        EXPECT_EQ(shop.messages.last(), "S 沖銷預收不可大於應收總計");
        type(payment, "30");
        // 30 prepaid and 6 owed make 36 of 35, so the two are also limited together. With 5 they
        // cover the sale exactly.
        press(payment, Qt::Key_4, Qt::AltModifier), type(payment, "6\r");
        EXPECT_EQ(shop.messages.last(), "S 簽帳金額、沖銷預收合計不可大於應收總計");
        type(payment, "5");
        // Nothing is due any more, so the whole voucher comes back as change.
        press(payment, Qt::Key_F5), type(payment, "100\r");
    }));
    EXPECT_EQ(stored()["retcash"].number(), 100) << "of a voucher";
}

TEST_F(CheckoutTest, PointsAreTypedOnlyWhereBothSettingsAllowIt) {
    shop.settings.set(Setting::pts_enabled, true);
    // One sale serves the eight rounds, as each of them leaves the payment with F10 and stores
    // nothing.
    sell("A001", 35);
    for (const bool typed : {false, true})
        for (const bool switched : {false, true})
            for (const bool off : {false, true}) {
                // Despite its name, this setting has to be on for points to be typed.
                shop.settings.set(Setting::pts_redeem_locked, typed);
                shop.settings.set(Setting::pos_pay_off_enabled, switched);
                shop.settings.set(Setting::pos_pay_off_other3, off);
                pay([&](QWidget &payment) {
                    // The switch for this way to pay counts only while the switches as a whole are
                    // enabled. The field is open in three of the eight rounds.
                    EXPECT_EQ(payment.findChild<QLineEdit *>("Getkey1")->isEnabled(),
                              typed && !(switched && off));
                    press(payment, Qt::Key_F10);
                });
            }
}

TEST_F(CheckoutTest, QuickCashTakesWhatIsStillDue) {
    sell("A002", 380);
    ASSERT_TRUE(pay([&](QWidget &payment) {
        // A discount of 381 is more than the sale. The refused amount is then replaced by 30.
        press(payment, Qt::Key_F9), type(payment, "381");
        press(payment, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S 現金折讓不可大於應收總計");
        type(payment, "30");
        // The Enter after the amount leads on to the card number, which is cut to its last four
        // digits as soon as it is typed, before the sale is stored.
        press(payment, Qt::Key_F7), type(payment, "300\r4111 1111 1111 1234");
        EXPECT_EQ(sale["crdno"].text(), "1234") << "a sale that is held now keeps no more";
        press(payment, Qt::Key_5, Qt::AltModifier);
    }));
    // 380 less 30 discount and 300 by card.
    EXPECT_EQ(stored()["cashpay"].number(), 50);
    EXPECT_EQ(stored()["retcash"].number(), 0);
    EXPECT_EQ(stored()["crdno"].text(), "1234");
}

TEST_F(CheckoutTest, AShopWithoutCardsTakesNoCardNumber) {
    shop.settings.set(Setting::pos_pay_off_enabled, true);
    shop.settings.set(Setting::pos_pay_off_card, '1');
    sell("A002", 380);
    pay([](QWidget &payment) {
        // The field for the card number is locked as well, so no number can get into the sale
        // without a card payment.
        EXPECT_FALSE(payment.findChild<QLineEdit *>("Getkey7")->isEnabled());
        press(payment, Qt::Key_F10);
    });
}

TEST_F(CheckoutTest, TheTaxKindComesAndGoesWithThePrintChoice) {
    shop.settings.set(Setting::pos_noinvoice_tax, '0');
    sell("A002", 380);
    shop.store.write([&] {
        // Makes the database refuse the sale, so that the payment fails at the very end, after the
        // print choice has changed the tax kind.
        shop.store.execute("CREATE TRIGGER broken BEFORE INSERT ON outp BEGIN SELECT RAISE(ABORT, 'x'); END");
    });
    EXPECT_FALSE(pay([](QWidget &payment) {
        press(payment, Qt::Key_3, Qt::AltModifier);
        press(payment, Qt::Key_5, Qt::AltModifier);
    }));
    shop.store.write([&] { shop.store.execute("DROP TRIGGER broken"); });
    EXPECT_FALSE(pay([&](QWidget &payment) {
        // The failed attempt must not reset the choice: the sale is still open without an invoice
        // when the payment comes back.
        EXPECT_EQ(sale.taxKind(), TaxKind::Zero) << "still without an invoice";
        press(payment, Qt::Key_F10);
    }));
    // Leaving with F10 took the choice back, so this payment gives an invoice again and counts the
    // 380 as taxed.
    ASSERT_TRUE(pay([](QWidget &payment) { press(payment, Qt::Key_5, Qt::AltModifier); }));
    EXPECT_EQ(stored()["saleamo"].number(), 380);
    EXPECT_FALSE(stored()["recpno"].isBlank());
}

TEST_F(CheckoutTest, NothingIsTakenForAPrinterThatCannotPrint) {
    addPrinterCheckWindows(windows);
    shop.settings.set(Setting::einv_enabled, false);
    for (Setting on : {Setting::inv_printer_two_part, Setting::inv_printer_check, Setting::drawer_enabled})
        shop.settings.set(on, true);
    shop.settings.set(Setting::drawer_port, 2);
    // Remembers the number that is due, to see later that the failed attempts didn't use it up.
    const QString next = InvoiceBooks(shop).next(InvoiceKind::Roll);
    sell("A002", 380);

    shop.settings.set(Setting::inv_printer_model, '2');
    // This printer model is refused before the payment opens, so there are no steps to run.
    EXPECT_FALSE(pay({}));
    EXPECT_TRUE(shop.messages.last().contains("Wp.Dll"));

    shop.settings.set(Setting::inv_printer_model, '0');
    EXPECT_FALSE(pay([](QWidget &payment) {
        type(payment, "500");
        // F3 asks the printer on port 1, which doesn't answer yet. The window with the hints opens
        // on that key, so its steps come first.
        inDialog([](QWidget &hints) {
            picture(hints, "errorhint");
            press(hints, Qt::Key_Return);
        });
        QTest::keyClick(payment.windowHandle(), Qt::Key_F3);
    }));
    EXPECT_EQ(shop.devices.takeSent(2), "") << "the drawer stays shut";

    // From here on port 1 answers. F3 alone is enough, because the 500 typed in the failed attempt
    // are still in the sale, as the change of 120 on the paper shows.
    shop.devices.answers[1] = "\x16";
    ASSERT_TRUE(pay([](QWidget &payment) { press(payment, Qt::Key_F3); }));
    EXPECT_EQ(stored()["recpno"].text(), next);
    EXPECT_NE(shop.devices.takeSent(2), "");
    // The string is split because a hexadecimal escape takes in as many digits as follow, and the
    // d would be read as one of them.
    EXPECT_TRUE(shop.devices.takeSent(1).endsWith("$120\n\x1B"
                                                  "d\x16\x1Bo\f"));
}
