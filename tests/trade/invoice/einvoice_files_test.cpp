/*
 * Checks the XML messages that report issued and cancelled invoices, and the CSV list of invoice
 * numbers that stayed blank in a period. A fixture points the export paths for all three at one
 * folder; sell() replaces the stored sale, message() exports it and reads the file back, and
 * texts() picks out single elements. The tests go from exact bytes, through what fields of a sale
 * change and what is refused, to a simulated month in which issued, cancelled and blank numbers
 * together must equal the numbers bought. Marks in the outp row record what was exported, so
 * refusal tests look at both the folder and the marks.
 */
#include "support/test_cashier.h"
#include "support/test_outside.h"
#include "trade/invoice/blank_numbers.h"
#include "trade/invoice/einvoice_files.h"
#include "trade/stored_sale/void.h"
#include <QProcess>
#include <QXmlStreamReader>
#include <set>

namespace {
// Each test gets its own shop and export folder. The shop must stay declared before the folder,
// because members are built in that order and the folder's path is taken from the shop.
struct EInvoiceFilesTest : testing::Test {
    TestShop shop;
    const QDir out{shop.folder.filePath("Upload 發票")};
    // Keeps rising through repeated sell() calls, so pkno soon differs from a line's place in the
    // sale. The files are still expected to number their lines from 001.
    int lines = 0;

    EInvoiceFilesTest() {
        // The folder has to exist before an export: a path to a folder that isn't there is
        // refused, as a later test expects.
        out.mkpath(".");
        for (Setting folder : {Setting::einv_issue_export_path, Setting::einv_void_export_path,
                               Setting::einv_blank_export_path})
            shop.settings.set(folder, out.path());
        // With no decimals the files show 2, 100 and 210. Tests that depend on other decimals set
        // them again.
        shop.settings.set(Setting::sys_qty_decimals, "0");
        shop.settings.set(Setting::sys_price_decimals, "0");
        shop.settings.set(Setting::sys_amount_decimals, "0");
        shop.add("company", {{"titleno", "00"},
                             {"idno", "04595257"},
                             {"titlename", "好味餅店"},
                             {"addresss", "台北市"},
                             {"tel1", "02-1234"}});
        // The angle brackets and the ampersand make the XML output prove its escaping.
        shop.add("goods", {{"goodno", "A"}, {"goodname", "鳳梨酥 <R&D>"}});
    }

    /// Stores 2 x 100 with tax on top as the only sale, with some fields changed.
    void sell(const Row &changes = {}) {
        Row sale = shop.store.blank("outp");
        sale.take({{"tradeno", "S1"},
                   {"recpno", "AB12345678"},
                   {"tradedate", QDate(2026, 3, 5)},
                   {"tradetime", "09:30"},
                   {"chkcode", "0042"},
                   {"taxmark", 1},
                   {"saleamo", 200},
                   {"tax3", 10},
                   {"tamount", 210},
                   {"brecpdate", QDate(2026, 3, 6)},
                   {"btime", "18:05"}});
        // Applied after the defaults, so a case names only the fields it is about and can
        // overwrite any of them.
        sale.take(changes);
        // Clears the earlier sale with its lines and books in the same write that stores the new
        // one. Otherwise S1 and its invoice number would be there twice after a second call.
        shop.store.write([&] {
            for (const char *table : {"outp", "opitem", "recpseq"})
                shop.store.execute(QString("DELETE FROM ") + table);
            shop.store.insert("outp", sale);
        });
        // The range holds AB12345678, and the default period 11503 to 11504 is March and April
        // 2026, which covers the sale's date. Without such a book the export is refused.
        book("own", "AB", 12345600, 12345699);
        addLine();
    }
    void addLine(const char *taxClass = "") {
        shop.add("opitem", {{"tradeno", "S1"},
                            {"pkno", ++lines},
                            {"goodno", "A"},
                            {"tradeqty", 2},
                            {"saleprice", 100},
                            {"dtype", taxClass}});
    }
    QByteArray read(const QString &name) { return contentOf(out.filePath(name)); }
    // Exports the sale S1 and returns the file it should have written. The name is fixed to
    // AB12345678, so a test that changes recpno can only use this to provoke a refusal.
    QByteArray message(InvoiceMessage kind = InvoiceMessage::Issue) {
        recptranxml(shop, "S1", kind);
        return read(kind == InvoiceMessage::Issue ? "C0401_v31_AB12345678.xml" : "C0501_v31_AB12345678.xml");
    }
    /// The texts of these elements, in the order of the file.
    static QString texts(const QByteArray &file, const QString &names) {
        // readElementText moves past the whole element, so names nested inside a match aren't
        // reported separately. A container such as the Amount around the totals has no text of its
        // own and yields an empty entry, which is why some expected strings end in a bar.
        QStringList found;
        QXmlStreamReader xml(file);
        while (!xml.atEnd())
            if (xml.readNext() == QXmlStreamReader::StartElement && names.split(' ').contains(xml.name()))
                found << xml.readElementText(QXmlStreamReader::SkipChildElements);
        EXPECT_FALSE(xml.hasError());
        return found.join('|');
    }
    // True if any sale carries either mark, the one for the issue message or the one for the
    // cancellation.
    bool marked() { return bool(shop.store.readOne("SELECT id FROM outp WHERE transmk=1 OR btransmk=1")); }

    // Stores a book whose two ranges are the same; only the counter of the second can be chosen.
    // The first month is the end minus one, 11504 giving 11503, which holds because periods end in
    // even months and so never start in the year before.
    void book(const char *key, const char *track, int first, int last, const char *end = "11504",
              int counter = 0) {
        shop.add("recpseq", {{"tradeno", key},
                             {"brecpmoth", QString::number(atoi(end) - 1)},
                             {"erecpmoth", end},
                             {"rphead3", track},
                             {"init3", NumberRange::digits(first)},
                             {"final3", NumberRange::digits(last)},
                             {"rphead2", track},
                             {"init2", NumberRange::digits(first)},
                             {"final2", NumberRange::digits(last)},
                             {"nowcount2", NumberRange::digits(counter)}});
    }
};
// texts() answers in the order of the file, not of this list. The two agree here, so the last of
// the five values is the total and the four before it are its parts.
const QString totals = "SalesAmount FreeTaxSalesAmount ZeroTaxSalesAmount TaxAmount TotalAmount";
}

// Compares whole files, so a moved, missing or additional empty element fails as well. The only
// line shows 210 as its amount although 2 x 100 is 200: with taxmark 1 the tax of 10 is added to
// it.
TEST_F(EInvoiceFilesTest, BothMessagesToTheByte) {
    sell({{"idno", "12345675"}, {"badrem", "打錯"}});
    // The byte order mark is joined on after the conversion to std::string, so its three bytes are
    // compared as they are. The second argument fills all three places that name the message code.
    const auto start = [](const char *root, const char *code) {
        return "\xEF\xBB\xBF" + QString("<?xml version=\"1.0\" encoding=\"UTF-8\"?><%1 "
                                        "xmlns=\"urn:GEINV:eInvoiceMessage:%2:3.1\" "
                                        "xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\" "
                                        "xsi:schemaLocation=\"urn:GEINV:eInvoiceMessage:%2:3.1 %2.xsd\">")
                                    .arg(root, code)
                                    .toStdString();
    };
    // These empty elements close both the seller and the buyer, and must be written even without
    // content.
    const std::string rest = "<FacsimileNumber></FacsimileNumber><EmailAddress></EmailAddress>"
                             "<CustomerNumber></CustomerNumber><RoleRemark></RoleRemark>";
    EXPECT_EQ(message().toStdString(),
              start("Invoice", "C0401") +
                  "<Main><InvoiceNumber>AB12345678</InvoiceNumber><InvoiceDate>20260305</InvoiceDate>"
                  "<InvoiceTime>09:30:00</InvoiceTime><Seller><Identifier>04595257</"
                  "Identifier><Name>好味餅店</Name>"
                  "<Address>台北市</Address><PersonInCharge></PersonInCharge><TelephoneNumber>02-1234</"
                  "TelephoneNumber>" +
                  rest +
                  "</Seller><Buyer><Identifier>12345675</Identifier><Name>12345675</Name><Address></Address>"
                  "<PersonInCharge></PersonInCharge><TelephoneNumber></TelephoneNumber>" +
                  rest +
                  "</Buyer><InvoiceType>07</InvoiceType><DonateMark>0</DonateMark><CarrierType></CarrierType>"
                  "<CarrierId1></CarrierId1><CarrierId2></CarrierId2><PrintMark>N</PrintMark>"
                  "<RandomNumber>0042</RandomNumber></Main><Details><ProductItem>"
                  "<Description>鳳梨酥 "
                  "&lt;R&amp;D&gt;</Description><Quantity>2</Quantity><UnitPrice>100</UnitPrice>"
                  "<Amount>210</Amount><SequenceNumber>001</SequenceNumber></ProductItem></Details><Amount>"
                  "<SalesAmount>200</SalesAmount><FreeTaxSalesAmount>0</FreeTaxSalesAmount>"
                  "<ZeroTaxSalesAmount>0</ZeroTaxSalesAmount><TaxType>9</TaxType><TaxRate>0.05</TaxRate>"
                  "<TaxAmount>10</TaxAmount><TotalAmount>210</TotalAmount></Amount></Invoice>");
    EXPECT_EQ(message(InvoiceMessage::Cancel).toStdString(),
              start("CancelInvoice", "C0501") +
                  "<CancelInvoiceNumber>AB12345678</CancelInvoiceNumber><InvoiceDate>20260305</InvoiceDate>"
                  "<BuyerId>12345675</BuyerId><SellerId>04595257</SellerId><CancelDate>20260306</CancelDate>"
                  "<CancelTime>18:05:00</CancelTime><CancelReason>打錯</CancelReason><Remark></Remark></"
                  "CancelInvoice>");
    // Asks for both marks on one row, since the cancellation must not clear what the issue message
    // had set.
    EXPECT_TRUE(shop.store.readOne("SELECT id FROM outp WHERE transmk=1 AND btransmk=1"));
}

TEST_F(EInvoiceFilesTest, WhatTheSaleChangesInItsMessages) {
    // The line break in the name has to come out as a space. The customer's tax number decides
    // below whether this name may be used: a sale bearing a different number shows that number as
    // the buyer's name.
    shop.add("ctm", {{"ctmno", "C1"}, {"ctmname", "王\n小明"}, {"ctmidno", "12345675"}});
    // NPOBAN is left out of the file when nothing is donated, so such cases have four values
    // rather than five. An empty value between bars means the element is there without text.
    const QString delivery = "DonateMark CarrierType CarrierId2 PrintMark NPOBAN";
    const auto half = [](int dollars) { return Decimal(dollars) + Decimal::from(u"0.5"); };
    // Totals are rounded to whole dollars and must still add up. Parts of 10.5, 20.5 and 0.5 with
    // a total of 31.5 become 11, 20 and 1 for 32, the tax-free part giving way since 21 would make
    // 33. A tax of -1 beside 100 tax-free is reported as 99 and no tax. A printed invoice drops
    // both carrier and donation, and a reason of 21 characters is cut to 20.
    const struct {
        Row sale;
        QString elements, expected;
        InvoiceMessage kind = InvoiceMessage::Issue;
    } cases[] = {
        {{}, "Identifier Name", "04595257|好味餅店|0000000000|0042"},
        {{{"ctmno", "C1"}}, "Name", "好味餅店|王 小明"},
        {{{"ctmno", "C1"}, {"idno", "12345675"}}, "Name", "好味餅店|王 小明"},
        {{{"ctmno", "C1"}, {"idno", "04595257"}}, "Name", "好味餅店|04595257"},
        {{{"carryid", "/ABC+123"}, {"loveid", "919"}}, delivery, "0|3J0002|/ABC+123|N"},
        {{{"carryid", "AB123456789"}}, "CarrierType", "CQ0001"},
        {{{"loveid", "0919"}, {"donamark", 1}}, delivery, "1|||N|0919"},
        {{{"carryid", "/ABC+123"}, {"loveid", "919"}, {"donamark", 1}, {"prtmark", 1}}, delivery, "0|||Y"},
        {{{"taxrate", 10}}, "TaxRate", "0.10"},
        {{{"saleamo", half(10)}, {"freeamo", half(20)}, {"tax3", half(0)}, {"tamount", half(31)}},
         totals,
         "11|20|0|1|32"},
        {{{"tradedate", QDate(2026, 4, 30)}}, "InvoiceDate", "20260430"},
        {{{"saleamo", 0}, {"freeamo", 100}, {"tax3", -1}, {"tamount", 99}}, totals, "0|99|0|0|99"},
        {{}, "BuyerId CancelReason", "0000000000|作廢", InvoiceMessage::Cancel},
        {{{"badrem", QString(20, u'錯') + "了"}}, "CancelReason", QString(20, u'錯'), InvoiceMessage::Cancel},
    };
    for (const auto &c : cases) {
        sell(c.sale);
        // Removes the files of the case before, so that message() can't read an old one and the
        // export doesn't meet a file that a different sale has left under the same number.
        for (const QString &name : out.entryList(QDir::Files)) QFile::remove(out.filePath(name));
        EXPECT_EQ(texts(message(c.kind), c.elements), c.expected);
    }

    // Only the line without a tax class takes the tax on top: with taxmark 1 it shows 210.0, while
    // the TN and TZ lines stay at 200.0. With taxmark 2 nothing is added. The empty last value is
    // the Amount element around the totals.
    for (const auto &[kind, expected] :
         {std::pair{1, "210.0|001|200.0|002|200.0|003|"}, {2, "200.0|001|200.0|002|200.0|003|"}}) {
        shop.settings.set(Setting::sys_amount_decimals, "1");
        sell({{"taxmark", kind}});
        addLine("TN");
        addLine("TZ");
        EXPECT_EQ(texts(message(), "Amount SequenceNumber"), expected);
    }
}

TEST_F(EInvoiceFilesTest, WhatWouldBeRefusedLeavesNoFileAndNoMark) {
    // Gives the text of the refusal, or an empty string if the export went through. On a refusal
    // it also checks that the folder is empty and no mark is set, so it can't be used in a test
    // that has already exported something.
    const auto refusal = [&](InvoiceMessage kind = InvoiceMessage::Issue) -> QString {
        try {
            message(kind);
        } catch (const std::runtime_error &problem) {
            EXPECT_TRUE(out.isEmpty() && !marked()) << problem.what();
            return problem.what();
        }
        return {};
    };
    // Each case spoils one thing in a sale that would otherwise pass. The first number has the
    // usual ten characters, so its length alone wouldn't give it away. An empty random code means
    // a paper invoice, which gets neither message.
    const struct {
        Row sale;
        const char *why;
        InvoiceMessage kind = InvoiceMessage::Issue;
    } cases[] = {
        {{{"recpno", "../1234567"}}, "S發票號碼格式不符"},
        {{{"chkcode", ""}}, "S是紙本發票,不用轉檔"},
        {{{"chkcode", "12A4"}}, "S隨機碼格式不符"},
        {{{"idno", "1234567"}}, "S客戶統編格式不符"},
        {{{"tradetime", "9:30"}}, "S交易時間格式不符"},
        {{{"tax3", -10}, {"tamount", -210}}, "S稅額為負數"},
        {{{"chkcode", ""}}, "S是紙本發票,不用轉檔", InvoiceMessage::Cancel},
        {{{"brecpdate", QDate()}}, "S作廢日期未輸入", InvoiceMessage::Cancel},
        {{{"btime", ""}}, "S作廢時間未輸入", InvoiceMessage::Cancel},
    };
    for (const auto &c : cases) {
        sell(c.sale);
        EXPECT_EQ(refusal(c.kind), c.why);
    }

    sell();
    shop.settings.set(Setting::einv_issue_export_path, "");
    EXPECT_TRUE(refusal().contains("未設定轉檔路徑"));
    shop.settings.set(Setting::einv_issue_export_path, out.filePath("none"));
    EXPECT_TRUE(refusal().contains(out.filePath("none")));
    // One line from sell() and 999 more make 1000, one above what the three-digit sequence number
    // can hold. The export path still names the folder that doesn't exist, so this refusal has to
    // come before the path matters.
    shop.store.write([&] {
        for (int line = 1; line < 1000; ++line) addLine();
    });
    EXPECT_EQ(refusal(), "S貨品明細超過 999 筆");
    shop.store.write([&] { shop.store.execute("UPDATE company SET idno=''"); });
    EXPECT_EQ(refusal(InvoiceMessage::Cancel), "S公司統一編號未輸入");
}

TEST_F(EInvoiceFilesTest, OnlyTheShopsOwnInvoicesAreReportedAndEachNumberOnce) {
    sell();
    const QByteArray first = message();
    EXPECT_EQ(message(), first) << "the same sale may be written again";
    // Stores a different sale under the same number, told apart by its random code. The file of
    // the first must stay as it was and the new sale unmarked.
    sell({{"chkcode", "9999"}});
    EXPECT_TRUE(refusalOf([&] { message(); }).contains("另一筆銷貨"));
    EXPECT_EQ(read("C0401_v31_AB12345678.xml"), first);
    EXPECT_FALSE(marked());
    // The random code is 0042 again and the sale is marked as exported, so its file may be
    // replaced although the time has changed.
    sell({{"tradetime", "10:15"}, {"transmk", 1}});
    EXPECT_TRUE(message().contains("10:15:00")) << "and so may one that was repaired";

    // The book ends at 12345699, so this number is the first one outside it. The next sale has a
    // number from the book but is dated one day after the book's two months.
    sell({{"recpno", "AB12345700"}});
    EXPECT_EQ(refusalOf([&] { message(); }), "S發票號碼不在本店的發票本內");
    sell({{"tradedate", QDate(2026, 5, 1)}});
    EXPECT_EQ(refusalOf([&] { message(); }), "S發票號碼不在本店的發票本內");
}

TEST_F(EInvoiceFilesTest, AFileKeepsTheDecimalsThatTheShopHadWhenItSold) {
    // Prices with the tax included keep the tax from being added to the line's amount, so the
    // stored amount shows unchanged.
    sell({{"taxmark", 2}});
    // The shop is set to no decimals, yet the stored ones must appear in full. 0.35 x 35.5 is
    // 12.425, and the file has to give the 12.43 kept with the line.
    shop.store.write([&] {
        shop.store.execute("UPDATE opitem SET tradeqty=?, saleprice=?, gamount=?",
                           {Decimal::from(u"0.35"), Decimal::from(u"35.5"), Decimal::from(u"12.43")});
    });
    EXPECT_EQ(texts(message(), "Quantity UnitPrice Amount"), "0.35|35.5|12.43|");
}

// The AB books of the period join into 0 to 159, in whatever order they were stored. Numbers 1 to
// 5 are on sales, one of them voided, and 10 is on a prepayment, which leaves 0, 6 to 9 and 11 to
// 159. Number 20 stays blank because its sale is three years old, and the book for 11506 doesn't
// count.
TEST_F(EInvoiceFilesTest, BlankNumbersAreWhatNoDocumentOfThePeriodBears) {
    book("1", "AB", 100, 149);
    book("2", "AB", 0, 49, "11504", 12);
    book("3", "CD", 0, 1);
    book("4", "AB", 50, 99);
    book("5", "AB", 140, 159); // overlaps the first
    book("6", "AB", 200, 249, "11506");
    const QDate april(2026, 4, 30);
    shop.add("outp", {{"tradeno", "1"},
                      {"tradedate", april},
                      {"recpno", "AB00000003"},
                      {"rem", "/AB00000001/AB00000002/AB00000003"}});
    shop.add("outp", {{"tradeno", "2"},
                      {"tradedate", april},
                      {"recpno", "AB00000005"},
                      {"rem", "AB00000004/AB00000005/"},
                      {"outmark", 1}});
    shop.add("outp", {{"tradeno", "3"}, {"tradedate", april.addYears(-3)}, {"recpno", "AB00000020"}});
    shop.add("outp", {{"tradeno", "4"}, {"tradedate", april}, {"recpno", "CD00000001"}});
    shop.add("preout", {{"cashino", "P"}, {"datadate", QDate(2026, 3, 1)}, {"recpno", "AB00000010"}});

    // The period is accepted with a space in front. Book 2 has its counter at 12, so unused
    // numbers up to there were passed over; 0 remains in the list but isn't among the six.
    const BlankNumbers blank = findBlankNumbers(shop.store, " 11504").value();
    EXPECT_EQ(blank.passedCount(), 6) << "6 to 9, 11 and 12";
    // The third range starts at 11, which lies in book 2.
    EXPECT_EQ(blank.ranges.at(2).book, "2");
    // Without the passed numbers the second row starts at 13, right after the counter, instead of
    // at 6. The export that follows replaces this file under the same name.
    exportBlankNumbers(shop, blank.withoutPassed());
    EXPECT_TRUE(read("E0402__11504.csv").contains("00002,04595257,11504,AB,00000013,00000159"));
    exportBlankNumbers(shop, blank);
    EXPECT_EQ(read("E0402__11504.csv").toStdString(), "line_no,bridno,monthno,rphead,bno,eno,rtype\r\n"
                                                      "00001,04595257,11504,AB,00000000,00000000,07\r\n"
                                                      "00002,04595257,11504,AB,00000006,00000009,07\r\n"
                                                      "00003,04595257,11504,AB,00000011,00000159,07\r\n"
                                                      "00004,04595257,11504,CD,00000000,00000000,07\r\n");
    // No book was stored for this period, which is refused rather than answered with an empty
    // list.
    EXPECT_THROW(findBlankNumbers(shop.store, "11502"), Refusal);
}

/// With EINVOICE_SCHEMAS naming the folder of the tax authority's schemas, xmllint checks every file as well.
TEST_F(EInvoiceFilesTest, AMonthOfSalesAccountsForEveryNumber) {
    TestCashier::stockUp(shop);
    // Only the two ranges bought below may exist, as the final comparison counts every number of
    // every book.
    shop.store.write([&] { shop.store.execute("DELETE FROM recpseq"); });
    shop.settings.set(Setting::einv_enabled, true);
    shop.settings.set(Setting::einv_print_format, true);
    shop.settings.set(Setting::einv_printer, "proof");
    shop.settings.setNamed("cpyaeskey", QString(32, u'A'));
    InvoiceBooks books(shop);
    books.buy({"AB", "10000000", "10000099"});
    TestCashier cashier(shop);
    // Five sales a day for 31 days, at 9 to 13 o'clock, make 155. The first book has only 100
    // numbers, so a second one is bought on the way.
    for (int sold = 0; sold < 31 * 5;) {
        if (sold == 90) books.buy({"CD", "20000050", "20000149"});
        shop.clock.time = QDateTime(QDate(2026, 3, 1 + sold / 5), QTime(9 + sold % 5, 0));
        // Decimals and tax handling change between sales, so the totals have to add up under every
        // mixture the cashier comes to.
        shop.settings.set(Setting::sys_amount_decimals, cashier.upTo(2));
        shop.settings.set(Setting::tax_per_item, cashier.upTo(1) == 1);
        Sale &sale = cashier.sale;
        startSale(shop, sale);
        sale.setTaxKind(TaxKind(1 + cashier.upTo(2)));
        // Of four sales in a row one stays plain, one has a buyer's number, one a carrier and one
        // a donation.
        if (sold % 4 == 1) sale.set("idno", "12345675");
        if (sold % 4 == 2) sale.set("carryid", "/ABC+123");
        if (sold % 4 == 3) sale.set("loveid", "919"), sale.set("donamark", 1);
        // Goes on filling until the sale would be accepted, since payment and saving follow
        // without another check.
        do cashier.fill();
        while (saleRefusal(shop, sale, true));
        cashier.pay();
        const QString number = cashier.save().header["tradeno"].text();
        // Voids every seventh sale, 22 in all. The reasons are 1 to 24 characters long, so some
        // exceed the 20 that a message keeps.
        if (++sold % 7 == 0) voidSale(shop, number, {{}, QString(sold % 25, u'誤')});
    }

    // A multiset, because a plain set would hide a number that was reported twice.
    std::multiset<QString> told;
    for (const Row &sale : salesWithInvoice(shop.store, {}, shop.clock.today(), InvoiceState::Any)) {
        const QString number = sale["recpno"].text();
        recptranxml(shop, sale["tradeno"].text(), InvoiceMessage::Issue);
        const QByteArray issued = read("C0401_v31_" + number + ".xml");
        std::vector<qint64> sums;
        for (const QString &sum : texts(issued, totals).split('|')) sums.push_back(sum.toLongLong());
        ASSERT_EQ(sums.size(), 5u);
        // Holds in whole dollars for every sale, whatever decimals were set when it was made; the
        // total itself must be the sale's amount rounded.
        EXPECT_EQ(sums[0] + sums[1] + sums[2] + sums[3], sums[4]) << number.toStdString();
        EXPECT_EQ(sums[4], sale["tamount"].number().rounded(0));
        // A voided sale gets both files, but its number is entered once, as read from the
        // cancellation.
        if (sale["outmark"].on()) recptranxml(shop, sale["tradeno"].text(), InvoiceMessage::Cancel);
        told.insert(sale["outmark"].on() ? texts(read("C0501_v31_" + number + ".xml"), "CancelInvoiceNumber")
                                         : texts(issued, "InvoiceNumber"));
    }
    const auto numbersIn = [](const NumberRange &range, std::multiset<QString> &all) {
        for (qint64 number = range.first; number <= range.last; ++number) all.insert(range.invoice(number));
    };
    const BlankNumbers blank = findBlankNumbers(shop.store, "11504").value();
    EXPECT_EQ(blank.passedCount(), 0);
    for (const NumberRange &range : blank.ranges) numbersIn(range, told);
    std::multiset<QString> bought;
    numbersIn({"AB", 10000000, 10000099}, bought);
    numbersIn({"CD", 20000050, 20000149}, bought);
    // Of the 200 numbers bought 155 went to sales, so 45 must come from the blank ranges. A lost
    // number and a doubled one both break the equality.
    EXPECT_EQ(told, bought);
    EXPECT_EQ(out.entryList(QDir::Files).size(), 155 + 22);

    const QDir schemas(qEnvironmentVariable("EINVOICE_SCHEMAS"));
    if (!qEnvironmentVariableIsSet("EINVOICE_SCHEMAS")) return;
    for (const QString code : {"C0401", "C0501"}) {
        QStringList arguments{"--noout", "--schema", schemas.filePath(code + ".xsd")};
        for (const QString &name : out.entryList({code + "*"})) arguments << out.filePath(name);
        // execute returns the exit code, or a negative value if xmllint can't be started, so a
        // missing program fails the test as well.
        EXPECT_EQ(QProcess::execute("xmllint", arguments), 0);
    }
}
