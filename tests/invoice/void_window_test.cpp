/*
 * Checks the window that voids an invoice, from choosing the sale to what is stored and said.
 * Sales are put into the store, one is selected in the list, and the answers or the dialog for the
 * reason are prepared before the click, because the click itself waits for them. After each
 * attempt the list shows whether the sale was voided: a voided one is gone and a refused one
 * stays.
 */
#include "invoice_desk.h"
#include "trade/stored_sale/void.h"

using VoidWindowTest = InvoiceDesk;

TEST_F(VoidWindowTest, VoidsTheChosenInvoiceOfTheDayOnce) {
    sell("S1", "AB00000001", {{"tamount", 180}, {"taxamount", 70}});                   // partly free of tax
    sell("S2", "AB00000002", {{"tamount", 258}, {"debtamt", 258}, {"moneypay", 200}}); // 200 collected since
    sell("S3", "");
    sell("S4", "AB00000004", {{"outmark", 1}});
    sell("S5", "AB00000005", {{"tradedate", QDate(2026, 3, 15)}});
    in("badrecp", [&](QWidget &window) {
        // S3 has no invoice, S4 is void already and S5 is of the day before, so two sales are
        // left.
        EXPECT_EQ(column(window, 0), "S1|S2");
        EXPECT_EQ(column(window, 2).section('|', 0, 0), "180");
        click(window, "void");
        EXPECT_EQ(shop.messages.last(), "S未選擇銷貨單據!");
        grid(window).selectRow(1);
        picture(window, "badrecp");
        // The first void is declined and must change nothing; the Yes answers serve the attempts
        // after it.
        shop.messages.answers = {Answer::No, Answer::Yes, Answer::Yes};
        click(window, "void");
        EXPECT_EQ(shop.messages.last(), "N是否作廢發票 AB00000002,金額 258?");
        EXPECT_EQ(column(window, 0), "S1|S2");
        click(window, "void");
        // Of the 258 dollars on credit 200 were paid since. These go back in cash, and the other
        // 58 are taken off the debt.
        EXPECT_EQ(shop.messages.last(), "S作廢成功!\n本次退還:現金 200、沖回簽帳 58");
        EXPECT_EQ(column(window, 0), "S1");

        grid(window).selectRow(0);
        // A second shop on the same data voids S1 while this window still lists it. The window
        // must therefore ask the store again before it voids.
        TestShop other(shop.path);
        voidSale(other, "S1");
        click(window, "void");
        EXPECT_EQ(shop.messages.last(), "S 此單據已經作廢,不可重複作廢");

        form(window).setValue("tradedate", QDate(2026, 3, 15));
        click(window, "find");
        EXPECT_EQ(column(window, 0), "S5");
        click(window, "void");
        EXPECT_EQ(shop.messages.last(), "S未選擇銷貨單據!") << "the one chosen before isn't in sight";
    });
}

TEST_F(VoidWindowTest, AnEInvoiceNeedsItsReason) {
    shop.settings.set(Setting::einv_enabled, true);
    shop.settings.set(Setting::einv_print_format, true);
    sell("S1", "AB00000001");
    in("badrecp", [&](QWidget &window) {
        grid(window).selectRow(0);
        inDialog([&](QWidget &note) {
            // Return with no reason typed is refused, and leaving with Escape after it keeps the
            // sale.
            type(note, "\r");
            EXPECT_EQ(shop.messages.last(), "S 列印電子發票須註明作廢原因!");
            press(note, Qt::Key_Escape);
        });
        click(window, "void");
        EXPECT_EQ(shop.messages.last(), "S 列印電子發票須註明作廢原因!");
        EXPECT_EQ(column(window, 0), "S1");

        inDialog([&](QWidget &note) {
            // Three hurdles follow in one dialog: an hour that doesn't exist, a void date before
            // the sale of the 16th, and then values that are accepted.
            form(note).setValue("btime", "25:00");
            picture(note, "badrecprem");
            type(note, "wrong id\r");
            EXPECT_TRUE(shop.messages.last().contains("作廢時間有誤"));
            form(note).setValue("btime", "9:45");
            form(note).setValue("brecpdate", QDate(2026, 3, 15));
            type(note, "\r\r");
            EXPECT_EQ(shop.messages.last(), "S 作廢日期不可早於發票日期,請檢查");
            form(note).setValue("brecpdate", QDate(2026, 3, 16));
            type(note, "\r\r\r");
        });
        click(window, "void");
    });
    // A sale of February belongs to the period before the current one, which brings a question of
    // its own. No keeps the sale.
    sell("S0", "AB00000000", {{"tradedate", QDate(2026, 2, 28)}});
    in("badrecp", [&](QWidget &window) {
        form(window).setValue("tradedate", QDate(2026, 2, 28));
        click(window, "find");
        grid(window).selectRow(0);
        shop.messages.answers = {Answer::No};
        click(window, "void");
        EXPECT_TRUE(shop.messages.last().contains("11501~11502")) << "its period may have been declared";
        EXPECT_EQ(column(window, 0), "S0");
    });
    const Row sale = shop.store.find("outp", "tradeno", "S1");
    // The time typed as 9:45 is stored with two digits for the hour.
    EXPECT_EQ(sale["brecpdate"].text() + ' ' + sale["btime"].text() + ' ' + sale["badrem"].text(),
              "2026-03-16 09:45 wrong id");
}
