/*
 * Plays whole sales with a member at the till and checks points, prepayments, invoices and
 * statements. A test sets its options and balances, calls openTill, then serve to choose the
 * member and scan in goods, and pay to settle the sale and read it back. Windows opened from the
 * till get their work through key, redeem or prepay, which queue it before touching the key.
 * Balances live in the store and carry over from sale to sale within a test, so the later figures
 * build on the earlier ones.
 */
#include "base/big5.h"
#include "customers/member.h"
#include "pos/sales_window.h"
#include "support/test_outside.h"
#include "trade/stored_sale/returns.h"
#include "trade/stored_sale/void.h"

namespace {
/// A002 costs this member 361 dollars. A hundred dollars earn one point, which pays one dollar.
struct MemberAtTill : MemberTest {
    TestCare care;
    // Empty until openTill; the helpers below use it without a check. Being the last member, it is
    // destroyed before the scanner's care and before the desk it was built on.
    std::unique_ptr<SalesWindow> till;

    /// The keys of the screen follow the settings as they are now.
    void openTill() {
        till = std::make_unique<SalesWindow>(desk);
        till->setModal(true);
        show(*till);
    }
    void serve(const QString &goods = "A002\r") {
        // Keys need the active window, and a closed dialog may have left the focus elsewhere, so
        // this waits for the till first.
        till->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(till.get()));
        press(*till, Qt::Key_C, Qt::AltModifier);
        // With empty goods the member is chosen and no sale line is entered, which is what a
        // prepayment needs.
        type(*till, "C0002\r" + goods);
    }
    /// A key of the sales screen, on whichever page it is.
    void touch(const char *name) {
        // The keys are spread over two pages. If the wanted one is hidden, more or else back turns
        // to the other page before the click.
        const auto shows = [this](const char *key) { return till->findChild<QWidget *>(key)->isVisible(); };
        if (!shows(name)) click(*till, shows("more") ? "more" : "back");
        click(*till, name);
    }
    /// Touches a key of the sales screen and works in the window that it opens.
    void key(const char *name, const std::function<void(QWidget &)> &work) {
        // Queued first, because the touch does not return until the opened window is done.
        inDialog(work);
        touch(name);
    }
    /// The rest is paid in cash. Gives the stored sale.
    Row pay(const std::function<void(QWidget &)> &before = {}) {
        key("Shape12", [&](QWidget &payment) {
            // Has to run before the cash is worked out, since points or prepayments entered here
            // count as tendered and lower the rest.
            if (before) before(payment);
            fill(payment, "Getkey4", (till->sale().total() - till->sale().tendered()).text());
            click(payment, "Scmdbtn13");
        });
        // Reads the newest sale by id, so a payment that stores nothing would give back the sale
        // before it.
        return shop.store.readOne("SELECT * FROM outp ORDER BY id DESC LIMIT 1");
    }
    static void redeem(QWidget &payment, const std::function<void(QWidget &)> &work) {
        inDialog(work);
        click(payment, "Scmdbtn3");
    }
    void prepay(const char *cash, const char *bonus, const std::function<void(QWidget &)> &more = {}) {
        key("Shape48", [&](QWidget &window) {
            fill(window, "cashpay", cash);
            fill(window, "subpay", bonus);
            // Runs after both amounts are in and before the Returns below, which walk through the
            // fields and store the prepayment.
            if (more) more(window);
            for (int field = 0; field < 3; ++field) press(window, Qt::Key_Return);
        });
    }
    void give(const char *points) {
        // Books the points without a document. They come as text so that 7.6 arrives as an exact
        // decimal.
        shop.store.write(
            [&] { addToBalance(shop.store, Balance::Points, "C0002", Decimal::from(QString(points))); });
    }
    void writeScript(const char *text, const QString &name = "set_point") {
        // Writing again under the same name replaces the script, and the till picks it up without
        // being reopened.
        writeFile(shop.folder.filePath("prg/" + name + ".js"), text);
    }
};
}

TEST_F(MemberAtTill, PaysWithNoMorePointsThanThereAre) {
    give("7.6");
    shop.settings.set(Setting::pts_redeem_dollars, 10);
    openTill();
    serve();
    const Row sale = pay([&](QWidget &payment) {
        redeem(payment, [&](QWidget &window) {
            picture(window, "getusepoint");
            // Of 7.6 points the 7 whole ones can be used, each worth 10 dollars here.
            EXPECT_EQ(shown(window, "usable") + ' ' + shown(window, "usepoint") + ' ' +
                          shown(window, "worth"),
                      "7 7 70");
            type(window, "8\r");
            EXPECT_EQ(shop.messages.last(), "S 扣點點數大於可用點數,請重新輸入!");
            // After the refusal the key starts a new number: 5 replaces the 8, and the worth
            // becomes 50.
            click(window, "key5");
            EXPECT_EQ(shown(window, "worth"), "50");
            press(window, Qt::Key_Return);
        });
        redeem(payment, [&](QWidget &window) {
            EXPECT_EQ(shown(window, "usepoint"), "5") << "no new proposal";
            press(window, Qt::Key_Return);
        });
    });
    EXPECT_EQ(sale["othpay3"].number(), 50);
    EXPECT_EQ(sale["cashpay"].number(), 311);
    // 7.6 - 5 used + 3 earned on the sale = 5.6.
    EXPECT_EQ(balances(), "5.6 0");
}

TEST_F(MemberAtTill, PointsThatAreWorthNothingAreNotProposed) {
    give("48");
    shop.settings.set(Setting::pts_redeem_points, 10);
    openTill();
    serve();
    const Row sale = pay(
        [&](QWidget &payment) { redeem(payment, [&](QWidget &window) { press(window, Qt::Key_Return); }); });
    // Ten points make a dollar here, so 48 points pay 4 dollars. The proposal is 40, and the 8
    // that would buy nothing stay with the member.
    EXPECT_EQ(sale["usepoint"].number(), 40);
    EXPECT_EQ(sale["othpay3"].number(), 4);
}

TEST_F(MemberAtTill, AScanChangesNeitherPointsNorTheirWorth) {
    give("50");
    openTill();
    serve();
    const Row sale = pay([&](QWidget &payment) {
        redeem(payment, [&](QWidget &window) {
            // The window proposes 50 points; the digits of a barcode scanned into it must not be
            // taken as typed ones.
            scan(care, window, "00300");
            EXPECT_EQ(shown(window, "usepoint") + ' ' + shown(window, "worth"), "50 50");
            press(window, Qt::Key_Return);
        });
    });
    EXPECT_EQ(sale["othpay3"].number(), 50);
}

TEST_F(MemberAtTill, PointsPayOnlyWhatIsLeftAndComeBackWithTheirMoney) {
    give("500");
    shop.settings.set(Setting::pts_redeem_locked, true);
    openTill();
    serve();
    prepay("300", "0");
    const Row sale = pay([&](QWidget &payment) {
        // The prepayment covers 300 of 361, so 61 points are proposed although the member has 500.
        fill(payment, "Getkey15", "300");
        redeem(payment, [&](QWidget &window) {
            EXPECT_EQ(shown(window, "usepoint"), "61");
            type(window, "\r\r"); // their worth could be changed
        });
        // Clearing the money that the points paid must also release the points. pay then asks for
        // the 61 in cash, and the sale uses none.
        fill(payment, "Getkey1", "");
    });
    EXPECT_EQ(sale["usepoint"].number(), 0);
}

TEST_F(MemberAtTill, ADiscountKeepsItsPointsThroughACancelledPayment) {
    give("100");
    shop.settings.set(Setting::pts_redeem_mode, '2');
    // Makes the goods themselves cost 20 points. Of the 100 points 80 are then left for a
    // discount, which is why 81 is refused below.
    shop.store.write(
        [&] { shop.store.execute("UPDATE goods SET pointtype=3, pointqty=? WHERE goodno='A002'", {20}); });
    openTill();
    serve();
    key("Scmdbtn30", [&](QWidget &window) {
        picture(window, "dispoint");
        EXPECT_EQ(shown(window, "amount") + ' ' + shown(window, "bygoods"), "80 -20");
        type(window, "81\r");
        EXPECT_EQ(shop.messages.last(), "S 扣抵點數大於剩餘點數");
        fill(window, "amount", "80");
        press(window, Qt::Key_Return);
    });
    // Leaves the payment without paying; the discount must still be in the sale when it is paid
    // next.
    key("Shape12", [](QWidget &payment) { press(payment, Qt::Key_Escape); });
    EXPECT_EQ(pay()["tamount"].number(), 281);
    // 100 - 20 for the goods - 80 for the discount + 2 earned on 281 dollars = 2.
    EXPECT_EQ(balances(), "2 0");
}

TEST_F(MemberAtTill, PointsAreTypedOnlyWhereTheShopWantsIt) {
    openTill();
    const QString walkIn = till->sale().customer();
    // Gives the customer of an unnamed sale a balance in the store, so that the window's 0 shows
    // that it is passed over.
    shop.store.write([&] { addToBalance(shop.store, Balance::Points, walkIn, 500); });
    touch("Shape46");
    EXPECT_EQ(shop.messages.last(), "S 加點不為自行輸入，故無法使用本功能");
    // Takes effect in the open till: the same key that was just refused now opens its window.
    shop.settings.set(Setting::pts_earn_mode, '0');
    key("Shape46", [&](QWidget &window) {
        EXPECT_EQ(balances(qPrintable(walkIn)) + ", " + shown(window, "pointqty"), "500 0, 0")
            << "they are nobody's";
        press(window, Qt::Key_Escape);
    });
    serve();
    // The second entry replaces the first. The result is 30, neither 40 nor 33, so the sale earns
    // nothing on top of what was typed.
    for (const char *typed : {"10\r", "30\r"})
        key("Shape46", [&](QWidget &window) {
            picture(window, "getwzpoint");
            type(window, typed);
        });
    pay();
    EXPECT_EQ(balances(), "30 0");
}

TEST_F(MemberAtTill, TheShopsOwnScriptIsBookedOnceOrNotAtAll) {
    // Lets the shop's own script work out the points; the member also gets a referrer, whom the
    // last script rewards.
    shop.settings.set(Setting::pts_earn_basis, '2');
    shop.store.write([&] { shop.store.execute("UPDATE ctm SET rctmno='C0003' WHERE ctmno='C0002'"); });
    openTill();
    // No script at all, one that breaks after its entries and one whose result is not a number.
    // The missing script must come first, since a written file stays. Each sale is stored without
    // points, and the adjustment pushed before the failure is not booked either.
    const char *const failing[] = {nullptr, "adjustments.push({addpoint: 9}); sale.addpoint = 5; oops();",
                                   "adjustments.push({addpoint: 9}); sale.addpoint = 'many';"};
    for (const char *script : failing) {
        if (script) writeScript(script);
        shop.messages.asked.clear();
        serve();
        EXPECT_EQ(pay()["addpoint"].number(), 0);
        EXPECT_TRUE(holds(shop.messages.last(), "本筆交易不計點數"));
    }
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM outp").integer(), 3);
    EXPECT_EQ(balances(), "0 0");

    writeScript("sale.addpoint = nAmount / 10; adjustments.push({ctmno: cRctmno, addpoint: lines.length});");
    serve();
    const Row sale = pay();
    // 361 / 10 gives the member 36.1 points, and the single sale line gives the referrer 1.
    EXPECT_EQ(balances() + ' ' + balances("C0003"), "36.1 0 1 0");
    EXPECT_TRUE(holds(shop.store.readOne("SELECT * FROM adpoint")["remark"].text(), sale["tradeno"].text()));
}

TEST_F(MemberAtTill, PaysInAdvanceAndGetsAReceipt) {
    openTill();
    // No customer is chosen yet, so the key answers with a message instead of a window.
    touch("Shape48");
    EXPECT_EQ(shop.messages.last(), "S請選擇客戶代號後方可新增預收!");
    serve("");
    key("Shape48", [&](QWidget &window) {
        inDialog([](QWidget &pad) {
            // The pad must hold the focus before it is used. 1, 0 and 00 then make 1000, which
            // Return puts into the cash field; with the bonus of 200 the window shows 1,200.
            ASSERT_TRUE(QTest::qWaitFor([&] { return pad.isAncestorOf(QApplication::focusWidget()); }));
            for (const char *key : {"key1", "key0", "key00"}) click(pad, key);
            picture(pad, "priceadd3");
            press(pad, Qt::Key_Return);
        });
        click(window, "cashpay_pick");
        fill(window, "subpay", "200");
        picture(window, "getpremoney");
        EXPECT_EQ(shown(window, "preamt"), "1,200");
        for (int field = 0; field < 3; ++field) press(window, Qt::Key_Return);
    });
    EXPECT_EQ(balances(), "0 1200");
    EXPECT_TRUE(holds(takePapers(), "林美惠 預收金額 1,000 贈送金額 200 合計預收 1,200 預收餘額 1,200"));
}

TEST_F(MemberAtTill, ThePrepaymentsInvoiceShowsTheCashOnRollAndForm) {
    // The settings are changed in the course of this test while one till stays open, and each
    // prepayment follows those in force at that moment.
    Settings &settings = shop.settings;
    settings.set(Setting::einv_enabled, false);
    settings.set(Setting::inv_printer_two_part, true);
    settings.set(Setting::inv_printer_model, '0');
    settings.set(Setting::inv_print_store_info, false);
    settings.set(Setting::pre_invoice_item_name, "合計續儲值");
    settings.set(Setting::drawer_enabled, true);
    settings.set(Setting::drawer_via_printer, '0');
    settings.set(Setting::drawer_port, 2);
    openTill();
    serve("");
    prepay("1234567", "200", [](QWidget &window) {
        fill(window, "ctmidno", "12345675");
        click(window, "receipt");
        picture(window, "getpremoney-invoice");
    });
    // Port 1 gets the invoice and port 2 the drawer's signal. Taking the bytes empties the port,
    // so each check sees its own prepayment. The text is Big5 and shows the cash alone, not the
    // bonus of 200.
    const QByteArray roll = shop.devices.takeSent(1);
    EXPECT_TRUE(holds(big5::decode(roll).simplified(),
                      "20260316 10:00 統編:12345675 人員:S01 序:R00001 頁:1/1 "
                      "合計續儲值 $1234567*1 1234567TX 合計: $1234567"));
    EXPECT_EQ(roll.count('\f'), 1) << "no word ends a page";
    EXPECT_FALSE(shop.devices.takeSent(2).isEmpty()) << "the drawer";
    EXPECT_EQ(takePapers(), "");

    prepay("10", "0", [](QWidget &window) { click(window, "invoice"); });
    EXPECT_EQ(shop.devices.takeSent(1) + shop.devices.takeSent(2), QByteArray());
    EXPECT_FALSE(takePapers().contains("ZZ"));

    // Switches from the roll to the form, which at this connection comes out as paper and not on
    // the port.
    settings.set(Setting::inv_printer_two_part, false);
    settings.set(Setting::inv_printer_three_part, true);
    settings.set(Setting::inv_std_connection, '0');
    settings.set(Setting::pre_invoice_item_name, QString(20, u'0'));
    settings.set(Setting::inv_total_goods, "A002");
    prepay("1000", "234", [](QWidget &window) { click(window, "receipt"); });
    const QString form = takePapers();
    const Row last = shop.store.readOne("SELECT * FROM preout ORDER BY id DESC");
    // Checked first, because looking for an empty number on the form would prove nothing.
    ASSERT_EQ(last["recpno"].text().size(), 10);
    for (const QString &part : {last["recpno"].text(), QString("預收款"), QString("1,000")})
        EXPECT_TRUE(holds(form, part));
    EXPECT_FALSE(form.contains("234"));

    settings.set(Setting::inv_std_connection, '1');
    // Drops the two leading characters of the number and subtracts the counter; JavaScript turns
    // both into numbers, and the script writes how far the number is ahead.
    writeScript("port.write(values.crecpno.slice(2) - values.cnowcount2 + ' ahead');", "udf_recppr3");
    prepay("10", "0", [](QWidget &window) { click(window, "receipt"); });
    EXPECT_EQ(shop.devices.takeSent(1), "1 ahead") << "a form knows the counter as it was before its number";

    const auto lastNumber = [&] {
        return shop.store.readValue("SELECT recpno FROM preout ORDER BY id DESC").text();
    };
    // Throws away what earlier prepayments sent to the drawer, so the check after the next one
    // stands for itself.
    shop.devices.takeSent(2);
    // Paying back 10 dollars gives no number and prints nothing, yet the drawer has to open. The
    // same holds below with electronic invoices switched on.
    prepay("-10", "0", [](QWidget &window) { click(window, "receipt"); });
    EXPECT_EQ(lastNumber() + shop.devices.takeSent(1), "") << "money that is handed back is no sale";
    EXPECT_FALSE(shop.devices.takeSent(2).isEmpty());
    settings.set(Setting::einv_enabled, true);
    prepay("10", "0", [](QWidget &window) { click(window, "receipt"); });
    EXPECT_EQ(lastNumber() + shop.devices.takeSent(1), "") << "no file could report it";
    EXPECT_FALSE(shop.devices.takeSent(2).isEmpty());
    EXPECT_EQ(shop.messages.asked, QStringList());
}

TEST_F(MemberAtTill, TheStatementsExplainEveryPointAndDollar) {
    shop.settings.set(Setting::pts_earn_points, 10);
    openTill();
    serve();
    pay(); // earns 30
    serve();
    pay([](QWidget &payment) { // spends 20 and earns 30
        redeem(payment, [](QWidget &window) { type(window, "20\r"); });
    });
    // Each sale earns 30, ten points for every full hundred of 361 or 341 dollars: 30 - 20 + 30 =
    // 40.
    EXPECT_EQ(balances(), "40 0");

    shop.settings.set(Setting::pts_redeem_mode, '2');
    // Opened anew because the changed mode of redeeming affects the keys of the screen.
    openTill();
    serve();
    key("Scmdbtn30", [](QWidget &window) { type(window, "25\r"); });
    prepay("1000", "100");
    const auto offset = [](const char *amount) {
        return [=](QWidget &payment) { fill(payment, "Getkey15", amount); };
    };
    pay(offset("300")); // spends 25 and earns 30
    // Points: 40 - 25 + 30 = 45. Prepaid: 1000 + 100 - 300 = 800.
    EXPECT_EQ(balances(), "45 800");

    serve();
    key("Scmdbtn30", [](QWidget &window) { type(window, "5\r"); });
    const Row voided = pay(offset("200"));
    shop.settings.set(Setting::einv_enabled, false); // a sale with an invoice can only be voided
    serve();
    const Row returned = pay(offset("361"));
    // The two sales bring 45 - 5 + 30 + 30 = 100 points and leave 800 - 200 - 361 = 239 dollars.
    EXPECT_EQ(balances(), "100 239");
    voidSale(shop, voided["tradeno"].text());
    const Row refund = wholeSaleToReturn(shop, returned["tradeno"].text());
    const QString back = returnWholeSale(shop, {"S01", returned["stno"].text()}, refund)["tradeno"].text();
    // Voiding undoes both sides of its sale: 100 + 5 - 30 = 75 points and 200 dollars back. The
    // return gives back its 361 dollars, 239 + 200 + 361 = 800, but takes no points.
    EXPECT_EQ(balances(), "75 800") << "the points of a returned sale stay";
    EXPECT_EQ(shop.messages.asked, QStringList());
    till.reset();

    // Throws away what was printed during the sales, so that the reports are read alone.
    takePapers();
    const QString points = report("ppointio", {{"lcctmno", "C0002"}}),
                  prepaid = report("ppreoutio", {{"lcctmno", "C0002"}});
    // Four sales are left without the voided one: 4 x 30 = 120 earned and 20 + 25 = 45 spent,
    // which leaves the 75 of the balance.
    EXPECT_TRUE(holds(points, "30 0 75 總計 4 筆 120 45"));
    // The records are the prepayment, two sales and the return. The returned 361 cancel out, so
    // 1,100 - 300 gives the stored 800.
    EXPECT_TRUE(holds(prepaid, back + " 0 0 0 361 800 總計 4 筆 1,000 100 1,100 -300"));
    EXPECT_FALSE((points + prepaid).contains(voided["tradeno"].text()));

    // Recomputing both balances from the documents must reproduce the customer rows exactly, which
    // shows that the step-by-step bookings and the documents agree.
    const Rows before = shop.store.read("SELECT * FROM ctm");
    for (const char *recompute : {"chkctmpoint", "chkpreout"})
        in(recompute, [](QWidget &window) { type(window, "\r\r"); });
    EXPECT_EQ(shop.messages.asked, QStringList({"S檢核完畢!", "S存檔完畢!"}));
    EXPECT_TRUE(shop.store.read("SELECT * FROM ctm") == before);
}
