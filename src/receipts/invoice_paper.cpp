/*
 * Prints the invoice of a sale in the way the shop is set up for: as an electronic proof, on
 * preprinted forms or on a roll. Forms and rolls are handed on to their own code, while the proof
 * is made here. For it, printProof() prints the main page, marks the sale as printed and may add a
 * page of details. Each page goes through printPage(), which checks the settings, then gathers the
 * codes, the lines and the values for a layout.
 */
#include "receipts/invoice_paper.h"
#include "base/big5.h"
#include "base/dates.h"
#include "base/secret.h"
#include "core/shop.h"
#include "devices/invoice_printer.h"
#include "framework/paper/layout_file.h"
#include "receipts/form_invoice.h"
#include "receipts/roll_invoice.h"
#include "store/rows.h"
#include "trade/invoice/einvoice_files.h"
#include "trade/sale/sale_customer.h"
#include "trade/sale/tax.h"
#include <algorithm>
#include <functional>

namespace {
/// The tax authority sets this initialisation vector for everybody.
const QByteArray startValue = QByteArray::fromBase64("Dt8lyToo17X/XkXaQvihuA==");

QString rocYear(QDate date) { return QString::number(republicYear(date)); }

/// Whole dollars in eight hexadecimal digits.
QString hexadecimal(Decimal amount) {
    // Rounds first and turns a negative amount into 0, so no minus sign gets into the digits. An
    // amount of 1050 gives 0000041A.
    const qint64 dollars = std::max(amount.rounded(0).whole(), qint64(0));
    return QString::number(dollars, 16).toUpper().rightJustified(8, u'0');
}

/// ":name:quantity:price". A colon inside the name would end it.
QString item(const Row &line, int quantityDecimals, int priceDecimals) {
    const QString name = line["goodname2"].text().trimmed().replace(u':', u'：');
    return u':' + name + u':' + line["tradeqty"].number().text(quantityDecimals) + u':' +
           line["tax2price"].number().text(priceDecimals);
}

// The shared test for a line that counts as goods. The listed lines, their number lncount and the
// codes all use it, so they agree on what was sold.
bool isSold(const Row &line) { return !line["tradeqty"].isBlank(); }

/// "113年03-04月"
QString period(const Row &book) {
    // Both months are a year followed by two digits for the month: 11303 and 11304 give the text
    // above. The year is taken from the first month only.
    const QString first = book["brecpmoth"].text(), last = book["erecpmoth"].text();
    return first.chopped(2) + "年" + first.right(2) + u'-' + last.right(2) + "月";
}

Row values(const Settings &settings, const SalePaper &paper, const InvoiceCodes &codes) {
    const Row &sale = paper.sale, &book = paper.book, &seller = paper.seller;
    const QString number = sale["recpno"].text();
    const Decimal total = sale["tamount"].number(), tax = sale["tax3"].number();
    // Tax added on top of the prices makes the three-part invoice; every other kind of tax gets
    // the title of the two-part one.
    const bool threePart = taxKindOf(sale) == TaxKind::Added;
    return {{"ctrecpname", threePart ? "電子計算機統一發票(三聯式)" : "電子計算機統一發票(二聯式)"},
            {"creprint", sale["prtmark"].on() ? "補印" : ""}, // only one proof may pass for the original
            {"cbarcode", codes.barcode},
            {"cqrcode1", codes.left},
            {"cqrcode2", codes.right},
            {"crecpno", number},
            {"crecpno2", number.left(2) + u'-' + number.mid(2)},
            {"cchkcode", sale["chkcode"]},
            {"dtradedate", sale["tradedate"]},
            {"ctradetime", QString(sale["tradetime"].text() + ":00")},
            {"cbrecpmoth", book["brecpmoth"]},
            {"cerecpmoth", book["erecpmoth"]},
            {"cperiod", period(book)},
            {"cnowtitlename", seller["titlename"]},
            {"cnowidno", seller["idno"]},
            {"cnowaddresss", seller["addresss"]},
            {"cnowtel1", seller["tel1"]},
            {"lcidno", sale["idno"]},
            {"lcctmname", buyersName(paper.customer, sale)},
            {"lctradeno", sale["tradeno"]},
            {"lcsalesno", sale["salesno"]},
            {"lntamount", total},
            {"lntax", tax},
            {"lnamount", total - tax},
            {"lntaxmark", sale["taxmark"]},
            {"lntaxrate", sale["taxrate"]},
            {"lncashpay", sale["cashpay"]},
            {"lnretpay", sale["retcash"]},
            {"lnothpay", paper.otherTenders()},
            {"lnmuamt", sale["muamt"]},
            {"clastcno", paper.cardDigits()},
            {"lncount", int(std::ranges::count_if(paper.lines, isSold))},
            {"cqtydec", settings.number(Setting::sys_qty_decimals)},
            {"camodec", settings.number(Setting::sys_amount_decimals)},
            {"ctaxdec", invoicePriceDecimals(settings)}};
}

/// The lines as the proof lists them: with their amount before tax and their tax class.
Rows itemsOf(const SalePaper &paper, const Settings &settings) {
    // A copy, because the unsold lines are dropped from it. invoiceCodes() needs the paper's lines
    // complete, as it counts places over the unsold ones too.
    Rows lines = paper.lines;
    addFields(lines, {"netamount", "taxclass"});
    std::erase_if(lines, std::not_fn(isSold));
    for (Row &line : lines) {
        line.set("netamount", lineAmount(settings, line));
        line.set("taxclass", line["dtype"].isBlank() ? Value(taxClass::taxable) : line["dtype"]);
    }
    // Only a sale that names the buyer's idno shows its lines without the tax they include;
    // otherwise the amounts keep it. This runs after the unsold lines are gone and the tax classes
    // are set.
    if (taxKindOf(paper.sale) == TaxKind::Included && !paper.sale["idno"].isBlank())
        takeTaxOut(lines, "netamount", paper.sale, settings.number(Setting::sys_amount_decimals));
    return lines;
}

// Checks the key, the invoice number and the printer, in this order, and throws a DeviceError for
// the first that is missing, before anything is sent to print. The key also has to be there
// because the left code contains a text encrypted with it.
void printPage(Shop &shop, const SalePaper &paper, const char *layout) {
    const Settings &settings = shop.settings;
    const QByteArray key = proofKey(settings);
    if (key.isEmpty()) throw DeviceError(QStringLiteral("尚未設定電子發票的 QR code 金鑰(32 位)"));
    if (paper.sale["recpno"].isBlank()) throw DeviceError(QStringLiteral("這筆銷貨沒有開立發票"));
    const QString printer = settings.text(Setting::einv_printer);
    if (printer.isEmpty()) throw DeviceError(QStringLiteral("尚未設定電子發票的印表機"));

    const InvoiceCodes codes =
        invoiceCodes(paper, key, settings.number(Setting::sys_qty_decimals), invoicePriceDecimals(settings));
    printLayout(shop, printer, paper.sale["recpno"].text(), layout, itemsOf(paper, settings),
                values(settings, paper, codes));
}

/// A page that was printed doesn't come out again when a later step fails.
DeviceResult printProof(Shop &shop, const SalePaper &paper, const TryAgain &again) {
    const QString name = "發票 " + paper.sale["recpno"].text();
    const bool business = !paper.sale["idno"].isBlank();
    // The page, the mark and the details each get a printPaper() of their own, so that a failure
    // concerns one step alone. If the page fails, the sale is not marked, and a later print
    // doesn't count as a reprint on its account.
    DeviceResult result = printPaper(
        name, [&] { printPage(shop, paper, business ? "rprecpe1" : "rprecpe21"); }, again);
    if (!result.ok()) return result;
    const auto mark = [&] {
        shop.store.write([&] {
            shop.store.execute("UPDATE outp SET prtmark = 1 WHERE tradeno = ?", {paper.sale["tradeno"]});
        });
    };
    result = printPaper(name + " 的列印註記", mark, again);
    // The details page is only for sales without a buyer's idno, and only if the setting asks for
    // it. A failed mark doesn't hold it back.
    if (business || !shop.settings.on(Setting::einv_print_details)) return result;
    const DeviceResult details = printPaper(
        name + " 的明細", [&] { printPage(shop, paper, "rprecpe22"); }, again);
    // A failure of the mark is reported before the outcome of the details, so it isn't hidden when
    // the details print well.
    return result.ok() ? details : result;
}
}

// Builds the barcode and the two QR codes from the paper alone, without reading the shop. The
// number is brought to 10 places and the random code to 4, because the left code has no separators
// between its first fields and a reader finds them by position.
InvoiceCodes invoiceCodes(const SalePaper &paper, const QByteArray &key, int quantityDecimals,
                          int priceDecimals) {
    const Row &sale = paper.sale;
    const QDate date = sale["tradedate"].date();
    const QString number = big5::padded(sale["recpno"].text(), 10),
                  random = big5::padded(sale["chkcode"].text(), 4);
    const ReportedAmounts amounts(sale);

    // Five places for goods: one in the left code, four in the right one. A line of quantity 0 leaves its
    // place empty.
    QString first, others;
    // Place counts every line, sold the lines with a quantity, shown those that get into the
    // codes. With six lines of which the second has no quantity, the first goes left, the third to
    // fifth go right and the sixth is left out: shown is 4, sold is 5. If the first line has no
    // quantity, the left code has no goods.
    int shown = 0, sold = 0, place = 0;
    for (const Row &line : paper.lines) {
        ++place;
        if (!isSold(line)) continue;
        ++sold;
        // Goes on instead of stopping, because the lines after the fifth place still count as
        // sold.
        if (place > 5) continue;
        ++shown;
        (place == 1 ? first : others) += item(line, quantityDecimals, priceDecimals);
    }

    InvoiceCodes codes;
    // The year comes from the sale's date, the month from the end of the book's period. A sale in
    // 2024 from a book ending in 11304, with number AB12345678 and random code 1234, gives
    // 11304AB123456781234. The padding is trimmed off, as spaces don't belong in the barcode.
    codes.barcode =
        rocYear(date) + paper.book["erecpmoth"].text().right(2) + number.trimmed() + random.trimmed();
    // A sale on 5 March 2024 has 1130305 after the number. A buyer without an idno is written as
    // eight zeros, which keeps the seller's in its place. The part after the encrypted text is
    // separated by colons instead and ends with the counts and the first item.
    codes.left = number + rocYear(date) + date.toString("MMdd") + random + hexadecimal(amounts.beforeTax()) +
                 hexadecimal(amounts.total) +
                 (sale["idno"].isBlank() ? QString("00000000") : big5::padded(sale["idno"].text(), 8)) +
                 big5::padded(paper.seller["idno"].text(), 8) +
                 secret::aes128((number + random).toLatin1(), key, startValue) +
                 ":**********:" + QString("%1:%2:0").arg(shown).arg(sold) + first;
    codes.right = "**" + others;
    return codes;
}

// Takes the way of printing from the settings; the overload below lets the caller choose it.
DeviceResult printInvoice(Shop &shop, const SalePaper &paper, const TryAgain &again) {
    return printInvoice(shop, paper, invoiceOutput(shop.settings, true), again);
}

DeviceResult printInvoice(Shop &shop, const SalePaper &paper, InvoiceOutput output, const TryAgain &again) {
    const QString name = "發票 " + paper.sale["recpno"].text();
    // The pages are built inside these functions, so that nothing is prepared for a way of
    // printing that isn't chosen, and errors in preparing arise in the same step as those of the
    // printer.
    const auto onForms = [&] { printOnForms(shop, FormInvoice(shop, paper)); };
    const auto onRoll = [&] { roll::print(shop, {paper.seller, rollPages(shop, paper)}); };
    switch (output) {
    case InvoiceOutput::Proof: return printProof(shop, paper, again);
    case InvoiceOutput::NotSetUp: return DeviceResult::failed("尚未設定發票的列印方式");
    case InvoiceOutput::Form:
        if (taxKindOf(paper.sale) == TaxKind::Zero) break; // there are no forms for it
        return printPaper(name, onForms, again);
    case InvoiceOutput::Roll: return printPaper(name, onRoll, again);
    case InvoiceOutput::None: break;
    }
    // Reached when no output is wanted, and for zero-rated sales on forms. Neither is a failure,
    // unlike a shop that has no output set up.
    return DeviceResult::notWanted();
}
