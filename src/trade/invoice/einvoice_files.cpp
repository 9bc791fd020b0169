/*
 * Builds the XML message that reports an e-invoice or its void, and leaves it in an export folder.
 * recptranxml() takes what differs between the two from a Kind, has issue() or cancel() turn the
 * stored sale into elements, and wraps these in a document. The functions for single fields check
 * while they read, so an unfit value throws a Refusal while the message exists only in memory.
 * Then the invoice number is compared with the shop's books and with a file already in the folder.
 * Writing the file and marking the sale come last, in that order.
 */
#include "trade/invoice/einvoice_files.h"
#include "base/paths.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/sale_customer.h"
#include "trade/sale/tax.h"
#include <QRegularExpression>
#include <algorithm>
#include <array>

namespace {
const QString version = QStringLiteral("3.1");
const QString consumer = QStringLiteral("0000000000"); ///< the business number of a buyer who has none
constexpr int longestReason = 20;

/// An element around elements that are written already.
QString around(const char *name, const QString &elements) {
    return '<' + QString(name) + '>' + elements + "</" + name + '>';
}

/// An element with a text. XML has no way to write most control characters, and the message is one line.
QString element(const char *name, QString text = {}) {
    static const QRegularExpression control("[\\x{0}-\\x{1F}\\x{FFFE}\\x{FFFF}]");
    // The ampersand has to be replaced first: later, it would also hit the ampersands that the
    // escapes for the angle brackets bring in. Quotation marks may stay, as the text never goes
    // into an attribute.
    text.replace(control, " ").replace(u'&', "&amp;").replace(u'<', "&lt;").replace(u'>', "&gt;");
    return around(name, text.trimmed());
}

QByteArray document(const QString &code, const char *root, const QString &elements) {
    const QString space = "urn:GEINV:eInvoiceMessage:" + code + ':' + version;
    const QString start =
        R"(<?xml version="1.0" encoding="UTF-8"?><%1 xmlns="%2" )"
        R"(xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xsi:schemaLocation="%2 %3.xsd">)";
    // The three bytes in front are the UTF-8 byte order mark. The elements are joined on after
    // arg(), so a percent sign in a product name can't be taken for a placeholder.
    return "\xEF\xBB\xBF" + (start.arg(root, space, code) + elements + "</" + root + '>').toUtf8();
}

void require(bool sound, const QString &otherwise) {
    if (!sound) throw Refusal("S" + otherwise);
}

/// The value, if all of it fits the pattern.
QString checked(const Value &value, const char *pattern, const char *what) {
    // The pattern is anchored at both ends, so a longer text that merely contains a fitting part
    // is refused. Blanks around the value are forgiven and aren't in the result.
    const QString text = value.text().trimmed();
    require(QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(text).hasMatch(),
            what + QString(text.isEmpty() ? "未輸入" : "格式不符"));
    return text;
}

QString dateOf(const Value &date, const char *what) {
    // An invalid date turns into an empty text here, so it is refused as not entered rather than
    // as badly formed.
    return checked(date.date().toString("yyyyMMdd"), "[0-9]{8}", what);
}
QString timeOf(const Value &time, const char *what) {
    // Takes hours and minutes only: 09:05 becomes 09:05:00, while a time that already has seconds
    // is refused.
    return checked(time, "([01][0-9]|2[0-3]):[0-5][0-9]", what) + ":00";
}
QString invoiceNumberOf(const Row &sale) { return checked(sale["recpno"], "[A-Z]{2}[0-9]{8}", "發票號碼"); }
QString randomCodeOf(const Row &sale) {
    // A blank code is how a paper invoice is recognized. Both messages come through here, so
    // neither is made for one.
    require(!sale["chkcode"].isBlank(), "是紙本發票,不用轉檔");
    return checked(sale["chkcode"], "[0-9]{4}|AAAA", "隨機碼");
}
QString sellerOf(const Row &company) { return checked(company["idno"], ".{8,10}", "公司統一編號"); }
QString buyerOf(const Row &sale) {
    return sale["idno"].isBlank() ? consumer
                                  : checked(sale["idno"].text().remove(u' '), ".{8,10}", "客戶統編");
}

QString party(const char *role, const QString &identifier, const QString &name, const QString &address = {},
              const QString &telephone = {}) {
    return around(role, element("Identifier", identifier) + element("Name", name) +
                            element("Address", address) + element("PersonInCharge") +
                            element("TelephoneNumber", telephone) + element("FacsimileNumber") +
                            element("EmailAddress") + element("CustomerNumber") + element("RoleRemark"));
}

/// An invoice that was printed is neither on a carrier nor donated.
QString delivery(const Row &sale) {
    const bool printed = sale["prtmark"].on(), donated = !printed && sale["donamark"].integer() == 1;
    // Blanks are removed before the length is looked at, because delivery() tells the kinds of
    // carrier apart by length alone: eight characters are a mobile barcode, any other length above
    // zero a citizen certificate.
    const QString carrier = printed ? QString() : sale["carryid"].text().remove(u' ');
    const char *mobileBarcode = "3J0002", *citizenCertificate = "CQ0001";
    return element("DonateMark", donated ? "1" : "0") +
           element("CarrierType", carrier.isEmpty()     ? ""
                                  : carrier.size() == 8 ? mobileBarcode
                                                        : citizenCertificate) +
           element("CarrierId1", carrier) + element("CarrierId2", carrier) +
           element("PrintMark", printed ? "Y" : "N") +
           (donated ? element("NPOBAN", sale["loveid"].text().remove(u' ')) : QString());
}

QString head(Store &store, const Row &company, const Row &sale) {
    QString elements = element("InvoiceNumber", invoiceNumberOf(sale));
    elements += element("InvoiceDate", dateOf(sale["tradedate"], "交易日期"));
    elements += element("InvoiceTime", timeOf(sale["tradetime"], "交易時間"));
    const QString random = randomCodeOf(sale);
    const QString seller = sellerOf(company), buyer = buyerOf(sale);
    elements += party("Seller", seller, checked(company["titlename"].text().simplified(), ".+", "公司名稱"),
                      company["addresss"].text(), company["tel1"].text());
    QString name = buyersName(store.find("ctm", "ctmno", sale["ctmno"]), sale);
    // The buyer's name is never left empty. A buyer without a business number gets the random code
    // as name, one with a number gets that number.
    if (name.isEmpty()) name = buyer == consumer ? random : buyer;
    elements += party("Buyer", buyer, name);
    return elements + element("InvoiceType", "07") + delivery(sale) + element("RandomNumber", random);
}

/// The number with these decimals, or with more where it has them: the shop may have used more when it sold.
QString inFull(Decimal stored, int decimals) {
    // With 0 decimals, 2.5 differs from its rounded value and is written as 2.5; a plain 3 stays
    // 3.
    return stored == stored.rounded(decimals) ? stored.text(decimals) : stored.text();
}

QString details(const Shop &shop, const Row &sale) {
    const Rows lines =
        shop.store.read("SELECT goodno, tradeqty, saleprice, gamount, dtype FROM opitem WHERE tradeno=? "
                        "ORDER BY line_no, id",
                        {sale["tradeno"]});
    require(!lines.empty(), "沒有貨品明細");
    require(int(lines.size()) <= mostInvoiceLines, QString("貨品明細超過 %1 筆").arg(mostInvoiceLines));
    const int quantities = shop.settings.number(Setting::sys_qty_decimals),
              prices = shop.settings.number(Setting::sys_price_decimals),
              amounts = shop.settings.number(Setting::sys_amount_decimals);
    QString items;
    int place = 0;
    for (const Row &line : lines) {
        const Decimal quantity = line["tradeqty"].number(), price = line["saleprice"].number();
        const bool taxOnTop = taxKindOf(sale) == TaxKind::Added && line["dtype"].isBlank();
        // For a rate of 5 this is 105 when tax is added on top of the line, and 100 otherwise.
        // Only lines with a blank dtype get the tax.
        const Decimal percent = 100 + (taxOnTop ? taxRateOf(sale) : Decimal());
        // Counts the decimals of the stored amount: 12.5 has one, 12 has none. The amount itself
        // is worked out anew from quantity and price, with the larger of this count and the
        // setting.
        const qsizetype stored = line["gamount"].number().text().section('.', 1).size();
        const Decimal amount = Decimal::ratio(quantity * percent, price, 100, std::max(amounts, int(stored)));
        const Value name =
            shop.store.readValue("SELECT goodname FROM goods WHERE goodno=?", {line["goodno"]});
        // Numbers the lines from 001 in the order of the query.
        const QString sequence = QString::number(++place).rightJustified(3, u'0');
        items +=
            around("ProductItem",
                   element("Description", name.text()) + element("Quantity", inFull(quantity, quantities)) +
                       element("UnitPrice", inFull(price, prices)) +
                       element("Amount", inFull(amount, amounts)) + element("SequenceNumber", sequence));
    }
    return items;
}

QString totals(const Row &sale) {
    const ReportedAmounts amounts(sale);
    require(sale["tax3"].number().rounded(0) >= 0 || amounts.total >= 0, "稅額為負數");
    require(taxRateOf(sale) > 0, "稅率為負數");
    // The amounts come from ReportedAmounts and not from the sale's own fields, since only there
    // do the whole dollars add up. The rate is stored as a percentage, so 5 is written as 0.05.
    return element("SalesAmount", amounts.taxable.text(0)) +
           element("FreeTaxSalesAmount", amounts.exempt.text(0)) +
           element("ZeroTaxSalesAmount", amounts.zeroRated.text(0)) + element("TaxType", "9") +
           element("TaxRate", (taxRateOf(sale) / 100).text(2)) + element("TaxAmount", amounts.tax.text(0)) +
           element("TotalAmount", amounts.total.text(0));
}

QString issue(const Shop &shop, const Row &company, const Row &sale) {
    // The parts are built one after the other, so with several faults in a sale the user hears of
    // the first one in the order head, details, totals.
    QString elements = around("Main", head(shop.store, company, sale));
    elements += around("Details", details(shop, sale));
    return elements + around("Amount", totals(sale));
}

QString cancel(const Shop &, const Row &company, const Row &sale) {
    randomCodeOf(sale); // refuses a paper invoice: it was never reported, so its void isn't either
    // Cut as UTF-32, so the limit counts whole code points and can't split a surrogate pair, as
    // cutting the QString could.
    const QString reason = QString::fromStdU32String(
        sale["badrem"].text().simplified().toStdU32String().substr(0, longestReason));
    QString elements = element("CancelInvoiceNumber", invoiceNumberOf(sale));
    elements += element("InvoiceDate", dateOf(sale["tradedate"], "交易日期"));
    elements += element("BuyerId", buyerOf(sale));
    elements += element("SellerId", sellerOf(company));
    elements += element("CancelDate", dateOf(sale["brecpdate"], "作廢日期"));
    elements += element("CancelTime", timeOf(sale["btime"], "作廢時間"));
    return elements + element("CancelReason", reason.isEmpty() ? "作廢" : reason) + element("Remark");
}

QDir folderOf(const Shop &shop, Setting folder) {
    const QString typed = shop.settings.text(folder).trimmed();
    if (typed.isEmpty()) throw std::runtime_error("未設定轉檔路徑,請至電子發票傳輸參數設定");
    return QDir(realPath(shop.folder, typed));
}

/// False when the file of another sale bears this name, which happens when a number was issued twice. A sale
/// that was `reported` before may have got another date or time since.
bool isOfSameSale(const QString &path, const QByteArray &bytes, bool reported) {
    QFile file(path);
    // No file to open means nothing to replace, which is the normal case for a first transfer.
    if (!file.open(QFile::ReadOnly)) return true;
    const QByteArray there = file.readAll();
    const auto text = [](const QByteArray &message, const QByteArray &name) {
        // The piece returned still begins with the opening tag. That does no harm, as both sides
        // are cut the same way. An element that neither message has compares as equal, which is
        // the case for RandomNumber in a void message.
        const qsizetype start = message.indexOf('<' + name + '>');
        return start < 0 ? QByteArray() : message.mid(start, message.indexOf("</" + name, start) - start);
    };
    const auto same = [&](const char *name) { return text(there, name) == text(bytes, name); };
    return same("RandomNumber") && (reported || (same("InvoiceDate") && same("InvoiceTime")));
}

/// What differs between the messages.
struct Kind {
    const char *code, *root;
    QString (*elements)(const Shop &, const Row &company, const Row &sale);
    Setting folder;
    // Put into the text of the UPDATE as a column name, which can't be a bound parameter, so it
    // has to stay a constant from kindOf().
    const char *mark; ///< field of the sale
};

Kind kindOf(InvoiceMessage message) {
    if (message == InvoiceMessage::Issue)
        return {"C0401", "Invoice", issue, Setting::einv_issue_export_path, "transmk"};
    return {"C0501", "CancelInvoice", cancel, Setting::einv_void_export_path, "btransmk"};
}
}

ReportedAmounts::ReportedAmounts(const Row &sale) {
    const auto dollars = [&](const char *field) { return sale[field].number().rounded(0); };
    total = dollars("tamount");
    // What is cut off here isn't lost: it enters the rest below. With total 10, taxable 11 and tax
    // -1, the tax becomes 0, the rest -1 and the taxable amount 10.
    tax = std::max(dollars("tax3"), Decimal()); // rounded lines can leave a tax below 0
    taxable = dollars("saleamo");
    exempt = dollars("freeamo");
    zeroRated = dollars("zeroamo");
    // What rounding leaves over goes to the largest of the three.
    const std::array sales{&taxable, &exempt, &zeroRated};
    // Needs all five amounts to be set already. Stored amounts of 60.4 taxable, 39.4 exempt and
    // 5.2 tax with a total of 105 round to 60, 39 and 5; the rest of 1 makes the taxable amount
    // 61. Sizes are compared without sign, so that negative amounts work too, and on a tie the
    // earlier of the three gets the rest.
    const Decimal rest = total - tax - beforeTax();
    **std::ranges::max_element(sales, {}, [](const Decimal *amount) { return amount->abs(); }) += rest;
}

void writeTaxFile(const Shop &shop, Setting folder, const QString &name, const QByteArray &bytes) {
    const QDir place = folderOf(shop, folder);
    WholeFile file(place.filePath(name));
    // The message names the folder as folderOf() resolved it, which may differ from what was typed
    // in the settings.
    if (!file.put(bytes)) throw TextError("轉檔路徑不存在或無法寫入,請檢查:\n" + place.path());
}

void recptranxml(const Shop &shop, const QString &number, InvoiceMessage message) {
    const Kind kind = kindOf(message);
    const Row company = shop.store.readOne("SELECT * FROM company ORDER BY id LIMIT 1");
    require(bool(company), "未設定公司資料");
    const Row sale = shop.store.find("outp", "tradeno", number);
    require(bool(sale), "查無此銷貨單據");

    // Runs all checks of the sale's fields before the folder is touched.
    const QByteArray bytes = document(kind.code, kind.root, kind.elements(shop, company, sale));
    // For example C0401_v31_AB12345678.xml. The name depends on nothing but the message and the
    // invoice number, so a repeated transfer meets its own earlier file.
    const QString name =
        QString("%1_v%2_%3.xml").arg(kind.code, QString(version).remove(u'.'), invoiceNumberOf(sale));
    require(bool(bookOf(shop.store, sale)), "發票號碼不在本店的發票本內");
    require(isOfSameSale(folderOf(shop, kind.folder).filePath(name), bytes, sale[kind.mark].on()),
            "資料夾內已有另一筆銷貨用同一號碼的檔案,未覆蓋");
    writeTaxFile(shop, kind.folder, name, bytes);
    // Marked only once the file is there. If this fails, the sale counts as not transferred, and a
    // repeat replaces the file, since its code, date and time still agree.
    shop.store.write(
        [&] { shop.store.execute(QString("UPDATE outp SET %1=1 WHERE id=?").arg(kind.mark), {sale["id"]}); });
}
