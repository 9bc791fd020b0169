/*
 * Sells goods through a test cashier, reads the stored sale back as a SalePaper and checks how it
 * prints: on roll printers byte for byte, through a maker's library call by call, and on
 * preprinted forms by page text or form values. Settings choose the route, so a test makes them
 * before it sells or prints. The expected amounts rest on the prices that the fixture stocks and
 * on the cash that sell() takes.
 */
#include "base/big5.h"
#include "devices/drawer.h"
#include "devices/invoice_printer.h"
#include "devices/printers.h"
#include "receipts/form_invoice.h"
#include "receipts/invoice_paper.h"
#include "receipts/roll_invoice.h"
#include "support/output_of.h"
#include "support/stand_in_library.h"
#include "support/test_cashier.h"
#include "support/test_sales.h"
#include "support/test_terminal.h"
#include "trade/invoice/invoice_use.h"
#include <QPrinter>
#include <thread>

namespace {
struct PaperInvoice : testing::Test {
    TestShop shop;
    TestCashier cashier{shop};

    PaperInvoice() {
        TestCashier::stockUp(shop);
        shop.add("goods", {{"goodno", "FEE"}, {"goodname", "手續費"}, {"listprice", 100}});
        // The name holds an escape character, to show that goods cannot send commands to a
        // printer. The literal is split after \x1B because the "d" would otherwise be read as a
        // further hex digit.
        shop.add("goods", {{"goodno", "LONG"},
                           {"goodname", "A\x1B"
                                        "d高山金萱茶禮盒十二入精裝"},
                           {"listprice", 1234567}});
        shop.store.write([&] {
            shop.store.execute("UPDATE company SET titlename='好鄰居', idno='12345675', tel1='02-1', "
                               "addresss='1台北市大安區和平東路二段一號'");
        });
        shop.settings.set(Setting::tax_default_kind, '1');
        shop.session.user = "cashier";
    }
    /// Sells one of each and takes 2000 dollars, or what it costs.
    SalePaper sell(const QStringList &codes, const std::function<void(Sale &)> &change = {}) {
        Sale &sale = cashier.sale;
        startSale(shop, sale);
        for (const QString &code : codes) cashier.scan(code);
        // The change runs after the scans, so that it can edit lines, and before the tender,
        // because it may alter the total.
        if (change) change(sale);
        // FEE costs 100, so 2000 is taken and 1900 goes back; LONG costs 1234567 and is paid
        // exactly. A card amount set by the change stays beside the cash and raises the change
        // given.
        sale.setTender(Tender::Cash, std::max(Decimal(2000), sale.total()));
        sale.set("retcash", sale.tendered() - sale.total());
        stampPayment(shop, sale);
        // The paper comes from the stored sale, not from the one in memory, so what saving loses
        // would be missing in print too.
        return SalePaper::read(shop, cashier.save().header["tradeno"].text()).value();
    }
    void useForms(const char *linesPerPage) {
        shop.settings.set(Setting::inv_printer_three_part, true);
        shop.settings.set(Setting::inv_lines_per_page, linesPerPage);
    }
    /// The text of each sheet, without blanks.
    QStringList printedForms(const SalePaper &paper) {
        const QString folder = qEnvironmentVariable("PICTURES", shop.folder.filePath("papers"));
        shop.settings.set(Setting::inv_printer_name, "file:papers");
        // The setting keeps a fixed name that can be checked, while the file goes to the real
        // folder. The folder is captured by value because the function stays in the shop's devices
        // after this call returns.
        shop.devices.openPrinter = [folder](const QString &name, const QString &title) {
            EXPECT_EQ(name, "file:papers");
            return openPrinter("file:" + folder, title);
        };
        EXPECT_TRUE(printInvoice(shop, paper).ok());
        // The file bears the sale's recpno. Blanks are removed, so expected texts must be written
        // without them, and form feeds part the pages.
        return textOfPdf(folder + '/' + paper.sale["recpno"].text() + ".pdf")
            .remove(' ')
            .split('\f', Qt::SkipEmptyParts);
    }
    static QStringList fees(int count) { return QStringList(count, "FEE"); }
    // A roll line has 24 columns, and a Chinese character takes two of them, as it takes two bytes
    // in Big5.
    static QString line(const QString &text) { return big5::padded(text, 24); }

    // One FEE at 100 paid with 2000, without the seller's lines. Changing the price, the cash or
    // the cashier's name in the fixture changes these lines.
    const QStringList oneFee{line("20260316 10:00"),       line("統編:         人員:cashi"),
                             line("序:A00001     頁:1/1"), line("手續費"),
                             "$100*1              100T",   "合計:               $100",
                             "其它收款:             $0",   "應收:               $100",
                             "收現:              $2000",   "找零:              $1900"};
};
}

TEST_F(PaperInvoice, ReachesTheSerialPrintersByteForByte) {
    const TestTerminal printer;
    printer.connect(shop.devices);
    const SalePaper paper = sell({"FEE"});
    // Model 0 gets a line feed between lines. Model 1 gets none: each line is filled to 24
    // columns, so the next one begins by itself.
    const QString rpu = oneFee.join('\n') + "\n\x1B"
                                            "d\x16\x1Bo\f",
                  wp = oneFee.join("") + "\x1B\f";
    // Without the seller's details their space is kept: 96 blanks on model 1 are four lines of 24.
    // With them, the address breaks after 23 columns, since the next character needs two and only
    // one is left; a blank fills the line.
    const struct {
        char model;
        bool seller;
        QString sent;
    } cases[] = {
        {'0', false,
         "\x1B"
         "d\x04" +
             rpu},
        {'0', true, "好鄰居\n12345675\n1台北市大安區和平東路二段一號\n02-1\n" + rpu},
        {'1', false, QString(96, ' ') + wp},
        {'1', true,
         line("好鄰居") + line("12345675") + "1台北市大安區和平東路二 " + line("段一號") + line("02-1") + wp},
    };
    for (const auto &each : cases) {
        shop.settings.set(Setting::inv_printer_model, each.model);
        shop.settings.set(Setting::inv_print_store_info, each.seller);
        ASSERT_TRUE(printInvoice(shop, paper).ok());
        const QByteArray expected = "\x1B@" + big5::encode(each.sent);
        // Asks for just as many bytes as expected. Surplus output of one case would therefore show
        // up at the start of the next.
        EXPECT_EQ(printer.received(expected.size()), expected) << each.model << each.seller;
    }
}

TEST_F(PaperInvoice, HasAPageForEachNumberWhateverItsGoodsAreCalled) {
    // A page takes seven lines: 7 fit on one, 8 need a second, 14 fill two and 15 need a third.
    // Each page uses up an invoice number.
    for (const auto &[lines, pages] : {std::pair{7, 1}, {8, 2}, {14, 2}, {15, 3}}) {
        const SalePaper paper = sell(fees(lines));
        ASSERT_TRUE(printInvoice(shop, paper).ok());
        EXPECT_EQ(invoiceNumbersOf(paper.sale).size(), pages);
        const QByteArray sent = shop.devices.takeSent(1);
        // The form feed byte also occurs as the argument of the "d" command, so those are counted
        // and added to the one that ends each page.
        EXPECT_EQ(sent.count('\f'), pages + sent.count("\x1B"
                                                       "d\f"));
        EXPECT_EQ(sent.count(big5::encode(u"手續費")), lines);
        if (pages == 1) continue;
        EXPECT_TRUE(sent.contains(big5::encode(u"*續下頁*\n\x1B"
                                               "d\x0E\x1Bo\f\x1B"
                                               "d\x04"
                                               "20260316 10:00 機:")));
    }
}

TEST_F(PaperInvoice, ShowsLevyTaxAndCardOnTheRoll) {
    for (Setting on :
         {Setting::tax_per_item, Setting::inv_two_part_amount, Setting::inv_two_part_print_tax_free})
        shop.settings.set(on, true);
    const auto paid = [](Sale &sale) {
        sale.setTaxKind(TaxKind::Added);
        // Edits the first line, so G1 must stay first in the list of codes sold.
        sale.edit(0, [](SaleLine &line) { line.set("okind", "折15"); });
        sale.setTender(Tender::Card, 50);
        sale.set("crdno", "4111-1111-1111-1234");
    };
    // Taxable, tax-free, zero-rated, and with a levy of 3.
    EXPECT_EQ(rollPages(shop, sell({"G1", "G2", "G3", "G5"}, paid)).at(0).mid(3).join('\n'),
              "卡號末四碼:1234\n"
              "折商品G1\n$71*1                71T\n"
              "商品G2\n$107*1              107*\n"
              "商品G3\n$142*1              142T\n"
              "商品G5\n$210*1              210T\n"
              "合計:               $530\n"
              "健康捐:               $3\n"
              "總計:               $533\n"
              "發票金額:           $281\n"
              "應稅:    $281稅額:   $14\n"
              "免稅:    $252\n"
              "其它收款:            $50\n"
              "應收:               $497\n"
              "收現:              $2000\n"
              "找零:              $1503");
}

TEST_F(PaperInvoice, PrintsLargeNumbersWholeAndNamesAsText) {
    shop.settings.set(Setting::sys_price_decimals, "4");
    shop.settings.set(Setting::sys_qty_decimals, "3");
    ASSERT_TRUE(printInvoice(shop, sell({"LONG"})).ok());
    // The escape character has become a blank and the name is cut at the line's width. Price and
    // quantity take 19 columns, too many to leave room for the amount, which moves whole to a line
    // of its own.
    EXPECT_TRUE(
        big5::decode(shop.devices.takeSent(1))
            .contains("A d高山金萱茶禮盒十二入 \n$1234567.0000*1.000     \n                1234567T\n"));
}

TEST_F(PaperInvoice, OneLineCanStandForTheSale) {
    // Nine fees would need two pages of seven; as one line of G0 at 900 they fit on page 1/1.
    shop.settings.set(Setting::inv_total_goods, "G0");
    const SalePaper paper = sell(fees(9));
    EXPECT_EQ(rollPages(shop, paper).at(0).mid(2, 3),
              QStringList({"序:A00001     頁:1/1", "商品G0", "$900*1             900TX"}));
    // With "00" as the lines per page the form still has eight lines, the first of which holds the
    // total.
    useForms("00");
    const FormInvoice form(shop, paper);
    ASSERT_EQ(form.lines.size(), 8u);
    EXPECT_EQ(form.lines[0]["goodname2"].text() + form.lines[0]["saleprice"].text(), "商品G0900");
}

TEST_F(PaperInvoice, AndTheDrawerGoThroughTheMakersLibrary) {
    shop.settings.set(Setting::inv_printer_model, '2');
    shop.settings.set(Setting::inv_printer_port, 3);
    shop.settings.set(Setting::drawer_enabled, true);
    EXPECT_TRUE(roll::refusal(shop));
    // Both attempts must fail, yet the user is told once.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(openDrawer(shop, DrawerFor::Sale).state, DeviceResult::Failed);
    EXPECT_EQ(shop.messages.asked.size(), 1) << "a missing library is told once";

    shop.devices.openLibrary = [](const QString &) { return standInLibrary(); };
    // The result is dropped on purpose: the comparison below begins with the calls made by
    // printing, and the refusal check in between adds none.
    standInCalls();
    EXPECT_FALSE(roll::refusal(shop));
    ASSERT_TRUE(printInvoice(shop, sell({"FEE"})).ok());
    ASSERT_TRUE(openDrawer(shop, DrawerFor::Sale).ok());
    QString expected = "WPOpenPort 3 9600,N,8,1\n";
    // Four blank lines stand where the seller would be, then come the ten of the sale. The printer
    // is on port 3 as set, the drawer on port 1, and each port is closed before the next is
    // opened.
    for (const QString &text : QStringList(4, line("")) + oneFee) expected += "P20Prn 3 0 1 " + text + '\n';
    EXPECT_EQ(standInCalls(),
              expected + "P20CutFom 3 0\nWPClosePort 3\nWPOpenPort 1 9600,N,8,1\nP20Open 1\nWPClosePort 1\n");
}

TEST_F(PaperInvoice, ThePrinterIsAskedWhetherItIsReady) {
    const TestTerminal printer;
    printer.connect(shop.devices);
    EXPECT_TRUE(roll::isReady(shop)) << "and not asked";
    shop.settings.set(Setting::inv_printer_check, true);
    // The code is the decimal value of a byte that must occur in the answer: 18 is \x12 and 118 is
    // \x76. With 18 a lone \x16 is not enough, while "00" accepts it. No answer means not ready.
    const struct {
        const char *code, *answer;
        bool ready;
    } cases[] = {{"00", "\x16", true},
                 {"18", "\x12\x16", true},
                 {"18", "\x16", false},
                 {"00", "", false},
                 {"118", "\x76", true}};
    for (const auto &each : cases) {
        shop.settings.set(Setting::inv_printer_check_code, each.code);
        // The printer answers from a second thread because isReady waits in this one. The thread
        // is joined at the end of each round, so "each" outlives it and the next case starts with
        // no reader left over.
        const std::jthread device([&] {
            EXPECT_EQ(printer.received(5), "\x1B@\x10\x04\x01");
            printer.send(each.answer);
        });
        EXPECT_EQ(roll::isReady(shop), each.ready) << each.code;
    }
}

TEST_F(PaperInvoice, OnFormsEachPageBearsItsNumber) {
    useForms("05");
    shop.settings.set(Setting::tax_included_show_tax, true);
    // Seven fees at five a page leave two for the second form. At a rate of 10 the 700 splits into
    // 636 and 64, since 700 / 1.1 is 636.36.
    SalePaper paper = sell(fees(7), [](Sale &sale) { sale.set("taxrate", 10), sale.setListsTax(true); });
    const QStringList pages = printedForms(paper);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_TRUE(pages[0].contains("AB00000001") && pages[0].count("手續費") == 5 &&
                !pages[0].contains("總計"));
    for (const char *text :
         {"AB00000002", "---以下空白---", "銷售額合計636", "營業稅64", "總計700", "柒佰圓整"})
        EXPECT_TRUE(pages[1].contains(text)) << text << pages[1].toStdString();

    // Changes only the paper in hand, not the stored sale. A zero-rated sale gets no form, and
    // that counts as not wanted rather than as failed.
    paper.sale.set("taxmark", int(TaxKind::Zero));
    EXPECT_EQ(printInvoice(shop, paper).state, DeviceResult::NotWanted);
}

TEST_F(PaperInvoice, OnFormsABusinessFindsTheTaxThatItDeducts) {
    useForms("08");
    shop.settings.set(Setting::tax_backcalc_decimals, 2);
    // Tax is taken out only if there is both a buyer's number and a rate. Then 400 / 1.05 is
    // 380.95, so 381 and 19. Four items of 95 would give 380; rounding the running sum (95, 190,
    // 286, 381) puts the missing dollar on the third.
    const struct {
        const char *rate, *buyer, *amounts, *items;
    } cases[] = {{"5", "", "400+0", "100 100, 100 100, 100 100, 100 100"},
                 {"0", "10000015", "400+0", "100 100, 100 100, 100 100, 100 100"},
                 {"5", "10000015", "381+19", "95.24 95, 95.24 95, 95.24 96, 95.24 95"}};
    for (const auto &[rate, buyer, amounts, items] : cases) {
        shop.settings.set(Setting::tax_rate, rate);
        const SalePaper paper = sell(fees(4), [&](Sale &sale) { sale.set("idno", buyer); });
        const FormInvoice form(shop, paper);
        EXPECT_EQ(form.values["namount"].text() + '+' + form.values["ntax"].text(), amounts) << buyer;
        EXPECT_EQ(told({form.lines.begin(), form.lines.begin() + 4}, {"saleprice", "gamount"}), items);
    }
}

TEST_F(PaperInvoice, OnFormsItemsWithALevyAddUpToTheNetAmount) {
    useForms("08");
    shop.settings.set(Setting::tax_per_item, true);
    shop.settings.set(Setting::sys_price_decimals, 2);
    shop.add("goods", {{"goodno", "WINE"}, {"listprice", 1000}, {"staxmk", 1}, {"stax", 300}});
    const FormInvoice form(shop, sell({"FEE", "WINE"}, [&](Sale &sale) { sale.set("idno", "10000015"); }));
    // The levy of 300 bears no tax: 800 / 1.05 gives 762, and with the levy 1062, which leaves 38
    // of the 1100. The unit price is still 1000 / 1.05, or 952.38, but the amount is 967, so that
    // 95 + 967 meets the net sum.
    EXPECT_EQ(form.values["namount"].text() + '+' + form.values["ntax"].text(), "1062+38");
    EXPECT_EQ(told({form.lines.begin(), form.lines.begin() + 2}, {"saleprice", "gamount"}),
              "95.24 95, 952.38 967");
}

TEST_F(PaperInvoice, OnFormsABusinessNumberHasNoOthersNameBesideIt) {
    useForms("08");
    shop.add("ctm", {{"ctmno", "C1"}, {"ctmname", "大同公司"}, {"ctmidno", "10000015"}});
    // The customer's name appears when the sale has no number or has that customer's own. Another
    // number blanks it, although the sale still points to C1.
    for (const auto &[buyer, name] :
         {std::pair{"", "大同公司"}, {"10000015", "大同公司"}, {"12345675", ""}}) {
        const SalePaper paper =
            sell({"FEE"}, [&](Sale &sale) { sale.set("ctmno", "C1"), sale.set("idno", buyer); });
        EXPECT_EQ(FormInvoice(shop, paper).values["cctmname"].text(), name) << buyer;
    }
}

TEST_F(PaperInvoice, OnFormsAFullPageNeverRunsOntoTheNextForm) {
    useForms("35");
    // One line more than a form holds: the 36th goes to the second form with its own number and
    // the total.
    const QStringList pages = printedForms(sell(fees(36)));
    ASSERT_EQ(pages.size(), 2);
    EXPECT_EQ(pages[0].count("手續費"), 35);
    EXPECT_TRUE(pages[1].contains("AB00000002") && pages[1].contains("總計3,600")) << pages[1].toStdString();
}

TEST_F(PaperInvoice, OnFormsTheListedTaxIsThatOfTheEInvoice) {
    useForms("08");
    shop.add("goods", {{"goodno", "RICE"}, {"listprice", 600}, {"notaxmk", 1}});
    shop.settings.set(Setting::einv_enabled, true);
    shop.settings.set(Setting::tax_included_show_tax, true);
    const SalePaper paper =
        sell({"FEE", "RICE"}, [](Sale &sale) { sale.set("idno", "10000015"), sale.setListsTax(true); });
    const FormInvoice form(shop, paper);
    // Only FEE is taxed: 100 / 1.05 is 95, which leaves 5. RICE stays at 600, so the net amount is
    // 695; dividing the whole 700 would give 667.
    EXPECT_EQ(paper.sale["tax3"].number(), 5);
    EXPECT_EQ(form.values["namount"].text() + '+' + form.values["ntax"].text(), "695+5");
    EXPECT_EQ(told({form.lines.begin(), form.lines.begin() + 2}, {"gamount"}), "95, 600");
}

TEST_F(PaperInvoice, OnFormsAtASerialPortAScriptPrints) {
    useForms("02");
    shop.settings.set(Setting::inv_std_connection, '1');
    const SalePaper paper = sell({"FEE", "LONG", "FEE"});
    ASSERT_TRUE(printInvoice(shop, paper).ok());
    // The first two bytes are dropped so that the first page starts with its number. At two lines
    // a page the third item goes to a second form, whose total covers all three: 100 + 1234567 +
    // 100.
    const QStringList pages = big5::decode(shop.devices.takeSent(1).mid(2)).split('\f', Qt::SkipEmptyParts);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_TRUE(pages[0].startsWith("AB00000001") && pages[1].startsWith("AB00000002"));
    EXPECT_TRUE(
        pages[0].contains("手續費              1   100    100\r\nA d高山金萱茶    1 1234567 1234567\r\n"))
        << pages[0].toStdString();
    EXPECT_TRUE(pages[1].contains("總計:" + QString("1234767").rightJustified(29)));

    // The same paper is printed again on a port that fails. The message names the first invoice
    // number, so the user knows which form is lacking.
    shop.devices.deadPorts = {1};
    EXPECT_EQ(printInvoice(shop, paper).problem, "發票 AB00000002：port 1 is dead");
}
