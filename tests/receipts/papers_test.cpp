/*
 * Prints one stored sale as e-invoice, receipt, slip, labels and a user's own layout, then reads
 * the output back and compares it with what should be on it. The fixture stores sale A00001
 * without lines; a test adds these with sell(), changes settings or the stored sale, and then
 * calls paper(), which reads the sale from the store at that moment. Printers named "file:" plus a
 * folder leave PDFs there, which pdftotext or zbarimg turn back into text. What goes to a numbered
 * port is taken from shop.devices instead.
 */
#include "base/big5.h"
#include "base/whole_file.h"
#include "devices/printers.h"
#include "framework/paper/layout_file.h"
#include "receipts/invoice_paper.h"
#include "receipts/receipt.h"
#include "support/output_of.h"
#include "support/test_outside.h"
#include "support/test_shop.h"
#include <QPrinter>

namespace {

// Holds the shop, its settings and the sale for each test. Members are initialised in the order
// they are declared, so shop has to stay above paperFolder, which takes its path from it.
struct PapersTest : testing::Test {
    TestShop shop;
    // These are the same 16 bytes that the constructor stores as hexadecimal text under cpyaeskey.
    // The two must stay equal, or the codes a test computes with this key would differ from those
    // printInvoice puts on the page.
    const QByteArray key = QByteArray::fromHex("0123456789ABCDEF0123456789ABCDEF");
    QString paperFolder = shop.folder.filePath("papers");

    PapersTest() {
        // Printing goes through the real openPrinter, so that a "file:" name yields a PDF; one
        // test below swaps this hook to send other names there too.
        shop.devices.openPrinter = openPrinter;
        Settings &settings = shop.settings;
        settings.set(Setting::einv_enabled, true);
        settings.set(Setting::einv_print_format, true);
        settings.set(Setting::einv_printer, "file:" + paperFolder);
        settings.set(Setting::inv_current_roll, "A00002");
        settings.setNamed("cpyaeskey", "0123456789ABCDEF0123456789abcdef"); // either case
        shop.add(
            "company",
            {{"titleno", "01"}, {"titlename", "好味道糕餅行"}, {"idno", "12345675"}, {"tel1", "02-1234"}});
        // Both books cover the sale's number 12345678, so the months have to tell them apart. The
        // sale of 5 March 2024 is in year 113 (2024 - 1911), month 03, which lies in 11303 to
        // 11304. The barcode test therefore expects 11304, although the current roll is set to the
        // other book.
        shop.add("recpseq", book("A00001", "11303", "11304"));
        shop.add("recpseq", book("A00002", "11305", "11306"));
        shop.add("goods", {{"goodno", "G1"}, {"goodname", "原味蜂蜜蛋糕"}});
        shop.add("goods", {{"goodno", "G2"}, {"goodname", "芋頭酥（六入禮盒）"}});
        shop.add("outp", {{"tradeno", "A00001"},
                          {"tradedate", QDate(2024, 3, 5)},
                          {"tradetime", "14:23"},
                          {"recpno", "AB12345678"},
                          {"chkcode", "1234"},
                          {"taxmark", 2},
                          {"taxrate", 5},
                          {"usepoint", 3},
                          {"addpoint", 15},
                          {"remark2", "外帶,不要塑膠袋"},
                          {"crdpay", 0},
                          {"othpay1", 20},
                          {"amount", 1500},
                          {"tamount", 1500},
                          {"saleamo", Decimal::from(u"1499.6")},
                          {"cashpay", 2000},
                          {"retcash", 500},
                          {"salesno", "01"}});
    }
    static Row book(const char *key, const char *first, const char *last) {
        return {{"tradeno", key},      {"titleno", "01"},     {"brecpmoth", first},  {"erecpmoth", last},
                {"rphead2", "AB"},     {"rphead3", "AB"},     {"init2", "12345000"}, {"final2", "12345999"},
                {"init3", "12345000"}, {"final3", "12345999"}};
    }
    // Stores one line of sale A00001, with the price both as saleprice and as tax2price. An empty
    // name leaves goodname2 empty, and the receipt then shows the name from the goods table.
    void sell(const char *goods, const QString &name, Decimal quantity, Decimal price) {
        // The counter outlives the fixture and runs on through all tests of a process. It keeps
        // line numbers unique and rising within a sale, but no test may count on a sale starting
        // at 1.
        static int key = 0;
        shop.add("opitem", {{"tradeno", "A00001"},
                            {"pkno", ++key},
                            {"goodno", goods},
                            {"goodname2", name},
                            {"tradeqty", quantity},
                            {"saleprice", price},
                            {"tax2price", price}});
    }
    SalePaper paper() { return SalePaper::read(shop, "A00001").value(); }
    /// The page as the printer's dots, read by a scanner.
    QByteArray scanned(const QString &file) {
        // The picture is overwritten at each call. With -singlefile just the first page is
        // converted, and no page number is added to the name, so the scanner finds page.png.
        const QString picture = paperFolder + "/page";
        outputOf("pdftoppm",
                 {"-r", "203", "-mono", "-png", "-singlefile", paperFolder + "/" + file, picture});
        // The binary option hands out the bytes of a code as they are, without guessing an
        // encoding, so callers can compare them with Big5 text.
        return outputOf("zbarimg", {"-q", "--raw", "-Sbinary", picture + ".png"});
    }
};
}

// The last two arguments are the decimals of quantities and prices: 0 and 2 give 1:10.00. In the
// left code both amounts are 1500 as eight hexadecimal digits, 000005DC, and the zeros after them
// are the missing buyer's number.
TEST_F(PapersTest, codesOfAnInvoiceHoldWhatTheMinistryWants) {
    // Seven lines are more than the codes take: the first goes into the left one and the next four
    // into the right one. Hence 5:7 in the left code, five lines held out of seven.
    for (int i = 1; i <= 7; ++i) sell("G1", "蛋糕", i, 10);
    const InvoiceCodes codes = invoiceCodes(paper(), key, 0, 2);
    EXPECT_EQ(codes.barcode, "11304AB123456781234");
    // openssl enc -aes-128-cbc -K 0123... -iv 0EDF25C93A28D7B5FF5E45DA42F8A1B8 -base64
    EXPECT_EQ(codes.left, "AB1234567811303051234000005DC000005DC0000000012345675bLYI0pOJSEfTByuslOJW2w==:****"
                          "******:5:7:0:蛋糕:1:10.00");
    EXPECT_EQ(codes.right, "**:蛋糕:2:10.00:蛋糕:3:10.00:蛋糕:4:10.00:蛋糕:5:10.00");
}

TEST_F(PapersTest, aLineWithoutQuantityLeavesItsPlaceInTheCodesEmpty) {
    // This line is left out of both counts, which say 2:2, yet the next line does not move up into
    // its place: the left code ends after its header and the right one starts with the second
    // line.
    sell("G1", "蛋糕", 0, 10);
    sell("G2", "芋頭酥", 1, 10);
    // A colon separates the fields of the codes, so the one in this name has to come out as a
    // full-width colon. One decimal for quantities gives 1.5 here and 1.0 above.
    sell("G2", "A:B", Decimal::from(u"1.5"), 10);
    const InvoiceCodes codes = invoiceCodes(paper(), QByteArray(16, 'k'), 1, 0);
    EXPECT_TRUE(codes.left.endsWith(":**********:2:2:0"));
    EXPECT_EQ(codes.right, "**:芋頭酥:1.0:10:A：B:1.5:10");
}

TEST_F(PapersTest, thePrintedProofScans) {
    // 49 characters in each of three names make the codes long, to show that they still scan at
    // the printer's resolution.
    const QString longName = QString("高山金萱茶禮盒").repeated(7);
    for (const QString &name : {QString("原味蜂蜜蛋糕"), QString("A1 酥"), longName, longName, longName})
        sell("G1", name, 2, 36);
    // The right code holds goods alone, so it is computed once for both buyers. The left one
    // includes the buyer's number and is computed again in the loop.
    const InvoiceCodes codes = invoiceCodes(paper(), key, 0, 0);
    int printed = 0;
    for (const char *buyer : {"", "87654321"}) {
        // The mark is cleared so that the check at the end of each pass sees the mark that this
        // very print has set.
        shop.store.write([&] { shop.store.execute("UPDATE outp SET prtmark = 0, idno = ?", {buyer}); });
        const DeviceResult result = printInvoice(shop, paper());
        ASSERT_TRUE(result.ok()) << result.problem.toStdString();
        // Both passes print the same invoice number, so the second PDF gets -2 added to its name
        // rather than replacing the first.
        const QByteArray read = scanned(++printed == 1 ? "AB12345678.pdf" : "AB12345678-2.pdf");
        EXPECT_TRUE(read.contains(big5::encode(codes.right)));
        EXPECT_TRUE(read.contains(codes.barcode.toLatin1()));
        EXPECT_TRUE(read.contains(big5::encode(invoiceCodes(paper(), key, 0, 0).left)));
        EXPECT_EQ(shop.store.readValue("SELECT prtmark FROM outp").integer(), 1);
    }
}

// 8 x 2.95 is 23.60, and 5 % tax on top is 1.18, which makes 24.78. With the price or amount
// decimals at 0 these sums could not be seen to add up.
TEST_F(PapersTest, detailsOfAnInvoiceAddUp) {
    shop.settings.set(Setting::einv_print_details, true);
    shop.settings.set(Setting::sys_price_decimals, "2");
    shop.settings.set(Setting::sys_amount_decimals, "2");
    sell("G1", "蛋糕", 8, Decimal::from(u"2.95"));
    shop.store.write([&] {
        shop.store.execute("UPDATE outp SET taxmark = ?, tax3 = ?, tamount = ?",
                           {1, Decimal::from(u"1.18"), Decimal::from(u"24.78")});
    });
    ASSERT_TRUE(printInvoice(shop, paper()).ok());
    // The details are in the second file. pdftotext pads its columns with spaces, which
    // simplified() shrinks to one so that the phrases below can match.
    const QByteArray page = outputOf("pdftotext", {"-layout", paperFolder + "/AB12345678-2.pdf", "-"});
    const QString text = QString::fromUtf8(page).simplified();
    EXPECT_TRUE(text.contains("8 x 2.95 23.60")) << text.toStdString();
    EXPECT_TRUE(text.contains("稅額 1.18 總計 24.78")) << text.toStdString();
}

// Rounding each price / 1.05 by itself gives 429 + 62 + 81 = 572, one more than the total of 571.
// The expected amounts fit rounded running totals instead: 428.57, 490.48 and 571.43 become 429,
// 490 and 571, and the steps between them are 429, 61 and 81.
TEST_F(PapersTest, whatABusinessBoughtAddsUpWithoutItsTax) {
    for (const int price : {450, 65, 85}) sell("G1", "拼圖", 1, price);
    shop.store.write([&] {
        shop.store.execute("UPDATE outp SET taxmark = ?, taxrate = ?, idno = '87654321'",
                           {int(TaxKind::Included), 5});
    });
    ASSERT_TRUE(printInvoice(shop, paper()).ok());
    const QString page =
        QString::fromUtf8(outputOf("pdftotext", {"-layout", paperFolder + "/AB12345678.pdf", "-"}));
    QStringList amounts;
    static const QRegularExpression amount("(\\d+) TX");
    for (const auto &found : amount.globalMatch(page)) amounts << found.captured(1);
    EXPECT_EQ(amounts.join('+'), "429+61+81") << "= 571, as 600 / 1.05";
}

TEST_F(PapersTest, aProofThatCannotBePrintedIsToldAndNotMarked) {
    // The first pair fixes the type of the list, and the bare braces after it are converted to
    // that type.
    for (const auto &[setting, value] : {std::pair{"printer", "nosuchprinter"}, {"key", "12"}}) {
        if (QString(setting) == "printer")
            shop.settings.set(Setting::einv_printer, value);
        else
            shop.settings.setNamed("cpyaeskey", value);
        const DeviceResult result = printInvoice(shop, paper());
        EXPECT_EQ(result.state, DeviceResult::Failed);
        EXPECT_TRUE(result.problem.contains("AB12345678"));
    }
    EXPECT_EQ(shop.store.readValue("SELECT prtmark FROM outp").integer(), 0);
}

// Lines are ordered by goods and then by price, not as they were sold. When merging is on, lines
// of the same goods and price become one: 1 + 1.5 of G2 at 50 give 2.5 = 125, while the one sold
// at 5 stays apart.
TEST_F(PapersTest, receiptMergesEqualLinesInTheOrderOfGoods) {
    sell("G2", "", 1, 50);
    sell("G1", "", 1, 36);
    sell("G2", "", Decimal::from(u"1.5"), 50);
    sell("G2", "", 1, 5);
    const auto shown = [](const Rows &lines) {
        QStringList texts;
        for (const Row &line : lines)
            texts << line["line_no"].text() + line["goodname"].text().left(2) + line["tradeqty"].text() +
                         "=" + line["gamount"].text();
        return texts.join(u' ').toStdString();
    };
    EXPECT_EQ(shown(receiptLines(paper(), true, 0)), "1原味1=36 2芋頭1=5 3芋頭2.5=125");
    EXPECT_EQ(shown(receiptLines(paper(), false, 0)), "1原味1=36 2芋頭1=5 3芋頭1=50 4芋頭1.5=75");

    // Amounts are rounded per line before they are added: 1.5 x 35 is 52.5, so 53, and twice that
    // is 106. Multiplying the merged quantity would give 3 x 35 = 105. At 35 this line also sorts
    // before the earlier one at 36.
    for (int weighing = 0; weighing < 2; ++weighing) sell("G1", "", Decimal::from(u"1.5"), 35);
    EXPECT_TRUE(QByteArray::fromStdString(shown(receiptLines(paper(), true, 0))).startsWith("1原味3=106"))
        << "each weighing is 53";
}

// A part of a unit needs a label of its own, so 2.5 makes three, while the returned line of -1
// adds none and does not lower the count.
TEST_F(PapersTest, everyUnitSoldGetsALabel) {
    sell("G1", "", Decimal::from(u"2.5"), 36);
    sell("G1", "", -1, 36);
    QStringList marks;
    for (const Row &label : itemLabels(paper())) marks << label["lotno"].text();
    EXPECT_EQ(marks.join(u' ').toStdString(), "1/3 2/3 3/3");
}

TEST_F(PapersTest, aReceiptPrinterThatFailsDoesNotStopTheOthers) {
    sell("G1", "原味蜂蜜蛋糕", 2, 36);
    sell("G2", "芋頭酥（六入禮盒）", 12, 119);
    // The control character must not reach the port, where a printer could take it for the start
    // of a command. The expected bytes have a space in its place.
    shop.store.write([&] { // as no keyboard types it
        shop.store.execute("UPDATE goods SET goodname=goodname || char(27) || 'p' WHERE goodno='G2'");
    });
    Settings &settings = shop.settings;
    settings.setNamed("title", "好味道糕餅行");
    settings.set(Setting::prt_receipt1_enabled, true);
    settings.set(Setting::prt_receipt1_name, "nosuchprinter");
    settings.set(Setting::prt_receipt1_copies, 1);
    settings.set(Setting::prt_receipt2_enabled, true);
    settings.set(Setting::prt_receipt2_port, 2);
    settings.set(Setting::prt_receipt2_copies, 2);
    settings.set(Setting::prt_receipt3_enabled, true);
    settings.set(Setting::prt_receipt3_name, "file:" + paperFolder);
    settings.set(Setting::prt_receipt3_copies, 2);
    settings.set(Setting::prt_receipt4_enabled, true);
    settings.set(Setting::prt_receipt4_name, "file:" + paperFolder);
    // Enabled with no copies prints nothing: the folder below holds two receipts, both from the
    // third printer.
    settings.set(Setting::prt_receipt4_copies, 0);
    settings.set(Setting::pts_enabled, true);
    settings.set(Setting::label_printer_enabled, true);
    settings.set(Setting::label_printer_name, "file:" + paperFolder);

    // Port 2 prints by this script, which throws if costs were handed to it, since the session may
    // not see them. The line with index 1 is G2, because lines come in the order of goods. The
    // array is sent as raw bytes and the text as Big5.
    writeFile(shop.folder.filePath("prg/RptSet2.js"),
              "if ('cost' in lines[1] || 'gcost' in lines[1] || 'profit' in values) throw 'costs';\n"
              "port.write([27, 200]);\n"
              "port.write(`${lines[1].goodname} ${values.ncount}/${values.ncopynum}@${values.nportno};`);");
    settings.set(Setting::rights_enabled, true);
    shop.session.seesCost = false;
    const DeviceResult result = printReceipts(shop, paper());
    EXPECT_EQ(result.state, DeviceResult::Failed);
    // One failing printer makes the whole result Failed, but it is told in a single line that
    // names it.
    EXPECT_EQ(result.problem.count(u'\n'), 0) << result.problem.toStdString();
    EXPECT_TRUE(result.problem.startsWith("結帳單1"));
    const QByteArray line = "\x1b\xc8" + big5::encode(u"芋頭酥（六入禮盒） p ");
    EXPECT_EQ(shop.devices.takeSent(2), line + "1/2@2;" + line + "2/2@2;");
    EXPECT_EQ(QDir(paperFolder).entryList({"*.pdf"}).join(u' ').toStdString(),
              "商品標籤.pdf 結帳單 A00001-2.pdf 結帳單 A00001.pdf");
    settings.set(Setting::prt_slip_format, true);
    // Any printer name now leads to the folder, so the first receipt's unknown printer works as
    // well and the result turns to Done.
    shop.devices.openPrinter = [this](const QString &, const QString &title) {
        return openPrinter("file:" + paperFolder, title);
    };
    EXPECT_EQ(printReceipts(shop, paper()).state, DeviceResult::Done);
    EXPECT_TRUE(outputOf("pdftotext", {paperFolder + "/銷貨單 A00001.pdf", "-"}).contains("***以下空白***"));
    const QString text = textOfPdf(paperFolder + "/結帳單 A00001.pdf");
    EXPECT_TRUE(text.contains("1,500")) << text.toStdString();
}

TEST_F(PapersTest, onlyAMembersReceiptNamesPoints) {
    sell("G1", "原味蜂蜜蛋糕", 2, 36);
    Settings &settings = shop.settings;
    settings.set(Setting::pts_enabled, true);
    settings.set(Setting::ctm_walkin_code, "C1");
    settings.set(Setting::prt_receipt1_enabled, true);
    settings.set(Setting::prt_receipt1_copies, 1);
    for (const char *customer : {"C1", "C2"}) {
        // Compared as a string_view because two char pointers would compare addresses, not text.
        const bool named = customer == std::string_view("C2");
        shop.add("ctm", {{"ctmno", customer}, {"pointqty", 1778}});
        shop.store.write([&] { shop.store.execute("UPDATE outp SET ctmno = ?", {customer}); });
        // A folder for each customer keeps the file name the same; in a shared one the second
        // receipt would get -2 in its name.
        const QString folder = paperFolder + '/' + customer;
        settings.set(Setting::prt_receipt1_name, "file:" + folder);
        ASSERT_TRUE(printReceipts(shop, paper()).ok());
        const QString printed = outputOf("pdftotext", {folder + "/結帳單 A00001.pdf", "-"});
        EXPECT_EQ(printed.contains("1778"), named) << customer;
        EXPECT_EQ(printed.contains("本次加點"), named) << customer;
    }
}

// A sale read from the store prints its own total, 1,500. The same sale built with SalePaper::of
// counts as open and shows the 10 % still to be added, 1,650.
TEST_F(PapersTest, onlyAnOpenSaleShowsAServiceChargeStillToCome) {
    sell("G1", "", 1, 1500);
    Settings &settings = shop.settings;
    settings.set(Setting::pos_slip_service_charge, true);
    settings.set(Setting::pos_service_charge, true);
    settings.set(Setting::pos_service_charge_pct, 10);
    settings.set(Setting::pos_service_charge_goods, "SVC");
    settings.set(Setting::prt_receipt1_enabled, true);
    settings.set(Setting::prt_receipt1_port, 1);
    settings.set(Setting::prt_receipt1_copies, 1);
    const auto total = [&](const SalePaper &paper) {
        EXPECT_TRUE(printReceipts(shop, paper).ok());
        const QString receipt = big5::decode(shop.devices.takeSent(1));
        return receipt.section("總計", 1).section("\r\n", 0, 0).trimmed().toStdString();
    };
    const SalePaper stored = paper();
    EXPECT_EQ(total(stored), "1,500");
    EXPECT_EQ(total(SalePaper::of(shop, stored.sale, stored.lines)), "1,650");

    // Tax on top, for the charge and the goods that are taxed: 5 % of 650.
    settings.set(Setting::tax_per_item, true);
    Row sale = stored.sale;
    sale.set("taxmark", 1);
    shop.add("goods", {{"goodno", "RICE"}, {"notaxmk", 1}});
    shop.add("goods", {{"goodno", "WINE"}, {"staxmk", 1}, {"stax", 100}}); // in a meal it costs nothing
    // Three copies of the stored line keep its quantity of 1. The goods come to 1500 and the
    // charge to 150; tax is due on 500 + 150, and 32.5 rounds to 33, so the total is 1,683. RICE
    // is free of tax, and WINE at price 0 adds none despite its own rate.
    Rows lines(3, stored.lines[0]);
    lines[0].set("saleprice", 500);
    lines[1].take({{"goodno", "RICE"}, {"saleprice", 1000}});
    lines[2].take({{"goodno", "WINE"}, {"saleprice", 0}, {"okind", "附"}});
    EXPECT_EQ(total(SalePaper::of(shop, sale, lines)), "1,683");
}

TEST_F(PapersTest, aLayoutPrintsCostsOnlyForWhoSeesThem) {
    writeWholeFile(ownLayout(shop, "own"),
                   ReportLayout::listSource({{"品名", "goodno", 40}, {"成本", "cost", 40}}, {}));
    shop.settings.set(Setting::rights_enabled, true);
    for (const bool sees : {true, false}) {
        shop.session.seesCost = sees;
        const QString title = sees ? "owner" : "cashier";
        // The row carries the cost in both passes, so it is the printing that has to leave it out.
        // The title becomes the name of the PDF, and finding G1 shows that the cashier's page is
        // not simply blank.
        printLayout(shop, "file:" + paperFolder, title, "own", {{{"goodno", "G1"}, {"cost", 731}}}, {});
        const QString printed = outputOf("pdftotext", {paperFolder + '/' + title + ".pdf", "-"});
        EXPECT_TRUE(printed.contains("G1"));
        EXPECT_EQ(printed.contains("731"), sees);
    }
}
