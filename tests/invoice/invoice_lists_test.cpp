/*
 * Checks the lists and papers made from stored invoices: the shift list, the window for voiding,
 * the monthly two-part list and the list of blank numbers. Each test stores sales, opens a window
 * by its name, and compares list columns or the words of the printed pages. The sums are chosen so
 * that rounding in the wrong place, a void sale counted in or a sale of another month would change
 * a figure. Day 16 in the expected papers is the clock's today, which sell() uses when no date is
 * given.
 */
#include "invoice_desk.h"
#include "receipts/form_invoice.h"
#include "support/test_cashier.h"
#include "trade/invoice/einvoice_files.h"

namespace {
struct InvoiceListsTest : InvoiceDesk {
    /// The pages that the window prints, with single blanks between their words.
    QStringList printed(QWidget &window) {
        click(window, "prtbtn");
        // The paper is looked up by the window's title and cut at its form feeds. Runs of blanks
        // and line breaks become one blank, so an expected line can be written without regard to
        // the layout of the columns.
        QStringList pages = takePaper(window.windowTitle()).split('\f', Qt::SkipEmptyParts);
        for (QString &page : pages) page = page.simplified();
        return pages;
    }
};
}

TEST_F(InvoiceListsTest, ListsTheInvoicesOfAShiftWithTheirTax) {
    shop.settings.set(Setting::tax_included_show_tax, true);
    // The net column is the total less the tax: 100 - 5 = 95 here, and 4,200,000 - 200,000 =
    // 4,000,000 for the next sale.
    sell("S1", "AB00000001", {{"schno", "早班"}, {"tamount", 100}});
    sell("S2", "AB00000002",
         {{"schno", "早班二"}, {"taxmark", 1}, {"amount", 4000000}, {"tax", 200000}, {"tamount", 4200000}});
    sell("S3", "AB00000003", {{"schno", "晚班"}});
    sell("S4", "AB00000004", {{"schno", "晚班"}, {"outmark", 1}});
    in("chkrecp", [&](QWidget &window) {
        // Part of a shift's name is enough: this finds 早班 and 早班二, but not 晚班.
        form(window).setValue("lcschno", "早班");
        click(window, "load");
        picture(window, "chkrecp");
        EXPECT_EQ(column(window, 5), "5|200,000");
        EXPECT_EQ(column(window, 6), "95|4,000,000");
        EXPECT_TRUE(holds(printed(window).value(0), "AB00000002 4,200,000 200,000 4,000,000"));

        // Emptied so that the check below proves that printing an empty list says nothing.
        shop.messages.asked.clear();
        // State 2 lists void invoices. The void one belongs to 晚班, so the list stays empty until
        // the shift is cleared.
        form(window).setValue("state", 2);
        click(window, "load");
        click(window, "prtbtn");
        EXPECT_EQ(column(window, 3), "");
        EXPECT_TRUE(shop.messages.asked.isEmpty());
        form(window).setValue("lcschno", "");
        click(window, "load");
        EXPECT_EQ(column(window, 3), "AB00000004");
    });
}

TEST_F(InvoiceListsTest, AnInvoiceIsListedAndVoidedByTheNumbersOfAllItsPages) {
    // The remark holds the numbers of all pages, while the invoice column holds the last. Numbers
    // in a row are shortened to the digits that change: 01~03, but 99~100 because the hundreds
    // change too. A slash at the end adds no page, a number inside a sentence is no page, and 108
    // and 111 stay apart because they don't follow each other.
    sell("S1", "AB00000003", {{"rem", "/AB00000001/AB00000002/AB00000003"}});
    sell("S2", "AB00000100", {{"rem", "AB00000099/AB00000100/"}});
    sell("S3", "AB00000101", {{"rem", "原發票AB00000090作廢重開"}});
    sell("S4", "AB00000111", {{"rem", "/AB00000108/AB00000111"}});
    const QString numbers = "AB00000001~03|AB00000099~100|AB00000101|AB00000108/AB00000111";
    in("chkrecp", [&](QWidget &window) {
        click(window, "load");
        picture(window, "chkrecp-pages");
        EXPECT_EQ(column(window, 3), numbers);
        EXPECT_TRUE(holds(printed(window).value(0), "S2 AB00000099~100 105 0 105"));
    });
    in("badrecp", [&](QWidget &window) {
        EXPECT_EQ(column(window, 1), numbers);
        grid(window).selectRow(0);
        // The answer must be in place before the click, which asks at once. What counts here is
        // that the question names the whole run of pages.
        shop.messages.answers = {Answer::No};
        click(window, "void");
        EXPECT_EQ(shop.messages.last(), "N是否作廢發票 AB00000001~03,金額 105?");
    });
}

TEST_F(InvoiceListsTest, TheTwoPartListHasAPageForEachTrack) {
    QString pages;
    // Gives the eleven numbers 10 to 20 to one void sale, enough for the list of void numbers to
    // go on to the second page.
    for (int number = 10; number <= 20; ++number) pages += QString("/AB000000%1").arg(number);
    sell("S1", "AB00000003", {{"rem", "/AB00000001/AB00000002/AB00000003"}});
    sell("S2", "AB00000004", {{"amount", 310}, {"tamount", 310}, {"saleamo", 210}, {"freeamo", 100}});
    sell("S3", "AB00000020", {{"rem", pages}, {"outmark", 1}});
    // This sale has another tax mark and is left out: the line of the 16th ends at number 20 and
    // its sum has no room for these 105 dollars.
    sell("S4", "AB00000021", {{"taxmark", 1}});
    sell("S5", "CD00000001", {{"outmark", 1}});
    sell("S6", "CD00000002", {{"tradedate", QDate(2026, 3, 31)}});
    sell("S7", "CD00000003", {{"tradedate", QDate(2026, 4, 1)}});
    in("precplista", [&](QWidget &window) {
        picture(window, "precplista");
        const QStringList paper = printed(window);
        ASSERT_EQ(paper.size(), 2);
        EXPECT_TRUE(holds(paper[0], "115 年 3 月 字軌 AB"));
        // The day adds S1 and S2: 105 + 310 = 415 in total, 105 + 210 = 315 taxed, 100 free, and a
        // tax of 5 + 10 = 15. The void S3 widens the range to number 20 without adding money.
        EXPECT_TRUE(holds(paper[0], "16 AB00000001 AB00000020 415 315 100 15 AB00000010,"));
        // A line break inside the list of void numbers has become a blank in printed(), so the
        // blanks are taken out before comparing.
        EXPECT_TRUE(holds(QString(paper[1]).remove(' '), "AB00000019,AB00000020,CD00000001"));
        EXPECT_TRUE(holds(paper[1], "31 CD00000002 CD00000002 105 105 0 5"));
        // The month is both tracks together: 415 + 105 = 520, 315 + 105 = 420, and a tax of 15 + 5
        // = 20. The sale of the first of April isn't in it.
        EXPECT_TRUE(holds(paper[1], "520 420 100 20"));

        form(window).setValue("cmonthno", 2);
        click(window, "prtbtn");
        EXPECT_EQ(shop.messages.last(), "S 查無資料");
        form(window).setValue("cmonthno", 13);
        click(window, "prtbtn");
        EXPECT_EQ(shop.messages.last(), "S 輸入查詢月份不正確,請檢查");
    });
}

TEST_F(InvoiceListsTest, TheTwoPartListShowsItsOwnDecimalsButRoundsTaxAsTheShopDoes) {
    sell("S1", "AB00000001",
         {{"amount", 100}, {"tamount", 100}, {"saleamo", 100}, {"idno", "04595257"}}); // a tax of 4.76
    // Each case gives the switch for the list's own decimals, the shop's decimals and the expected
    // figures. The tax is 100 - 100 / 1.05 = 4.76. It becomes 5 with no decimals and 4.8 with one,
    // and the list's two decimals then merely show it as 5.00 or 4.80.
    const struct {
        char own;
        const char *shops, *line;
    } cases[] = {{'0', "0", "100 100 0 5"},
                 {'1', "0", "100.00 100.00 0.00 5.00"},
                 {'1', "1", "100.00 100.00 0.00 4.80"}};
    shop.settings.set(Setting::sys_amount_decimals_custom, "2");
    for (const auto &c : cases) {
        shop.settings.set(Setting::sys_amount_decimals_custom_on, c.own);
        shop.settings.set(Setting::sys_amount_decimals, c.shops);
        in("precplista", [&](QWidget &window) {
            const QString page = printed(window).value(0);
            // The 17 that starts the next day's line closes the match, so a tax of 5 can't pass
            // for 5.00.
            EXPECT_TRUE(holds(page, QString("AB00000001 AB00000001 ") + c.line + " 17"));
            EXPECT_TRUE(holds(page, QString("本月總計 ") + c.line));
        });
    }
}

TEST_F(InvoiceListsTest, TheTaxOfManySmallSalesIsRoundedInTheirSum) {
    // Each sale has a tax of 0.48, which would round to 0 on its own. Even numbers fall on the
    // first and odd ones on the second, ten sales a day: 100 dollars give 4.76, so 5, and the
    // month's 200 give 9.52, so 10.
    for (int i = 10; i < 30; ++i)
        sell(qPrintable(QString("S%1").arg(i)), qPrintable(QString("AB000000%1").arg(i)),
             {{"amount", 10}, {"tamount", 10}, {"saleamo", 10}, {"tradedate", QDate(2026, 3, 1 + i % 2)}});
    in("precplista", [&](QWidget &window) {
        const QString page = printed(window).value(0);
        for (const char *text : {"AB00000028 100 100 0 5", "AB00000029 100 100 0 5", "本月總計 200 200 0 10"})
            EXPECT_TRUE(holds(page, text)) << text << page.toStdString();
    });
}

TEST_F(InvoiceListsTest, TheTwoPartListKeepsBooksWithUnusedNumbersBetweenThemApart) {
    InvoiceBooks books(shop);
    books.buy({"AB", "100", "149"}), books.buy({"AB", "150", "199"});
    sell("S1", "AB00000149"), sell("S2", "AB00000150");
    in("precplista", [&](QWidget &window) {
        // The two numbers come from different books but follow each other, so one line covers them
        // with 2 x 105 = 210.
        EXPECT_TRUE(holds(printed(window).value(0), "16 AB00000149 AB00000150 210"));
        // On the 17th the numbers 101 and 152 are sold from different books with unused ones
        // between them. One range would claim those as used, so each number gets its own line.
        sell("S3", "AB00000152", {{"tradedate", QDate(2026, 3, 17)}});
        sell("S4", "AB00000101", {{"tradedate", QDate(2026, 3, 17)}});
        const QStringList paper = printed(window);
        ASSERT_EQ(paper.size(), 2);
        EXPECT_TRUE(holds(paper[0], "17 AB00000101 AB00000101 105"));
        EXPECT_TRUE(holds(paper[1], "17 AB00000152 AB00000152 105"));
    });
}

TEST_F(InvoiceListsTest, EveryPaperAndListNamesTheTaxOfTheDayOfTheSale) {
    shop.add("goods", {{"goodno", "TX"}, {"listprice", 1140}});
    shop.add("goods", {{"goodno", "TN"}, {"listprice", 245}, {"notaxmk", 1}});
    shop.add("goods", {{"goodno", "TZ"}, {"listprice", 100}, {"zmark", 1}});
    shop.settings.set(Setting::inv_printer_two_part, true);
    shop.settings.set(Setting::tax_included_show_tax, true);
    shop.settings.set(Setting::tax_default_kind, '1');
    shop.settings.set(Setting::tax_rate, "5");
    InvoiceBooks(shop).buy({"AB", "10000000", "10000049"});
    const auto use = [&](bool eInvoice, bool taxPerItem) {
        shop.settings.set(Setting::einv_enabled, eInvoice);
        shop.settings.set(Setting::tax_per_item, taxPerItem);
    };
    // The three goods cost 1140 + 245 + 100 = 1485. With neither setting on, the tax is taken from
    // the whole: 1485 / 21 = 70.7, so 71. With either one on, only the 1140 are taxed: 1140 / 21 =
    // 54.3, so 54.
    const struct {
        bool eInvoice, taxPerItem;
        int taxable, tax;
    } cases[] = {
        {false, false, 1485, 71}, {false, true, 1140, 54}, {true, false, 1140, 54}, {true, true, 1140, 54}};
    for (const auto &c : cases) {
        SCOPED_TRACE(QString("%1 %2").arg(c.eInvoice).arg(c.taxPerItem).toStdString());
        use(c.eInvoice, c.taxPerItem);
        TestCashier cashier(shop);
        for (const char *goods : {"TX", "TN", "TZ"}) cashier.scan(goods);
        cashier.sale.set("idno", "04595257");
        cashier.sale.setListsTax(true);
        cashier.pay();
        const QString number = cashier.save().header["tradeno"].text();

        // Both settings are turned round after the sale is saved. In the first and last case,
        // papers that went by today's settings would show the other tax.
        use(!c.eInvoice, !c.taxPerItem);
        const SalePaper paper = SalePaper::read(shop, number).value();
        EXPECT_EQ(FormInvoice(shop, paper).values["ntax"].number(), c.tax);
        EXPECT_EQ(ReportedAmounts(paper.sale).tax, c.eInvoice ? c.tax : 0);
        in("chkrecp", [&](QWidget &window) {
            click(window, "load");
            EXPECT_EQ(column(window, 5), QString::number(c.tax));
        });
        in("precplista", [&](QWidget &window) {
            // The total is followed by the taxed part, the rest and the tax, such as 1,485 1,140
            // 345 54. %L1 puts in the comma between the thousands.
            EXPECT_TRUE(
                holds(printed(window).value(0),
                      QString("本月總計 1,485 %L1 %2 %3").arg(c.taxable).arg(1485 - c.taxable).arg(c.tax)));
        });
        // The lists add up every sale of the period, so this one must go before the next case is
        // counted.
        shop.store.write([&] { shop.store.execute("DELETE FROM outp"); });
    }
}

TEST_F(InvoiceListsTest, PrintsTheBlankRanges) {
    InvoiceBooks(shop).buy({"AB", "1", "50"});
    sell("S1", "AB00000007");
    // Puts the counter at 9 although only number 7 has a sale. Numbers 10 to 50 are plainly
    // unused, while 1 to 6 and 8 to 9 lie below the counter and are marked as having no sale.
    shop.store.write([&] { shop.store.execute("UPDATE recpseq SET nowcount2='00000009'"); });
    in("pblankrecp", [&](QWidget &window) {
        EXPECT_TRUE(holds(printed(window).value(0),
                          "000001 AB 00000010 00000050 000001 AB 00000001 00000006 查無單據 "
                          "000001 AB 00000008 00000009 查無單據"))
            << "what a sale that is gone may have issued stands apart";
    });
}
