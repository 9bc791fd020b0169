/*
 * Prepares a listed row for printing according to the shop's label settings. labelRow() refuses a
 * barcode, price or count that doesn't fit, because a shortened one would be wrong, but cuts
 * descriptive texts to length. LabelSettings::price() serves twice: here to test whether the price
 * fits, and in sendLabels() to write it.
 */
#include "devices/label_rows.h"
#include "base/big5.h"
#include "core/messages.h"
#include "devices/invoice_printer.h"
#include "store/rows.h"

namespace {
// Zero and negative settings mean the usual length, so a length is at least 1.
int lengthOr(const Settings &settings, Setting length, int usual) {
    return settings.number(length) > 0 ? settings.number(length) : usual;
}

/// Bars hold only the printable characters of ASCII, and two printers take some of these for punctuation.
bool isPrintable(const QString &barcode, LabelMethod method) {
    // toWincode() writes fields without quotes, so a comma or quote in the barcode would break its
    // line. An empty barcode passes.
    const QStringView punctuation = method == LabelMethod::Wincode ? u",\""
                                    : method == LabelMethod::Tsc   ? u"\""
                                                                   : u"";
    return std::ranges::all_of(barcode,
                               [&](QChar c) { return c >= u' ' && c <= u'~' && !punctuation.contains(c); });
}
}

LabelSettings::LabelSettings(const Settings &settings)
    : method(LabelMethod(settings.number(Setting::label_print_service)))
    , goodsCodeIsBarcode(settings.number(Setting::label_barcode_source) == 0)
    , format(settings.number(Setting::label_format))
    , barcodeLength(lengthOr(settings, Setting::label_barcode_len, 25))
    , nameLength(lengthOr(settings, Setting::label_name_len, 40))
    , priceLength(lengthOr(settings, Setting::label_price_len, 14))
    , specLength(lengthOr(settings, Setting::label_spec_len, 10))
    , sizeLength(lengthOr(settings, Setting::label_type_len, 2))
    , priceDecimals(settings.number(Setting::sys_price_decimals))
    , printer(settings.text(Setting::label_barcode_printer_name)) {}

QString LabelSettings::price(Decimal price) const {
    using enum LabelMethod;
    // The three printers driven through a library get at most 10 characters: a length of 14 counts
    // as 10 there.
    const int room =
        method == Argox || method == Godex || method == Tsc ? std::min(priceLength, 10) : priceLength;
    price = price.rounded(priceDecimals);
    // Drops a decimal only while that leaves the value unchanged. With 2 decimals, 12.50 is tried
    // as 12.50, then 12.5; in 4 characters the second fits. In 3 nothing does, as 13 would be
    // another price, and the result is empty.
    for (int decimals = priceDecimals; decimals >= 0 && price.rounded(decimals) == price; --decimals)
        if (const QString written = price.text(decimals); written.size() <= room) return written;
    return {};
}

Row labelRow(const LabelSettings &settings, const Row &listed) {
    static const Row blank =
        blankRow({"goodno", "goodname", "gbarcode", "listprice", "nw", "pnw", "spec", "size1", "sgoodno",
                  "supno", "udcname1", "udcname2", "note1", "lotno"});
    Row row = blank;
    row.take(listed);
    const QString code = row["goodno"].text().trimmed();
    const auto refuse = [&](const QString &reason) { throw Refusal("W貨品 " + code + " 的" + reason); };

    const QString barcode = settings.goodsCodeIsBarcode ? code : row["gbarcode"].text().trimmed();
    if (!isPrintable(barcode, settings.method)) refuse("條碼含有無法列印的字元");
    // Characters equal bytes here, since the check above let only ASCII through.
    if (barcode.size() > settings.barcodeLength)
        refuse(QString("條碼超過%1個字元,請調整參數").arg(settings.barcodeLength));
    if (settings.price(row["listprice"].number()).isEmpty()) refuse("售價超過列印長度,請調整參數");
    const qint64 count = row["nw"].integer();
    if (count < 0 || count > 9999) refuse("列印數量須為0至9999");
    row.set("gbarcode", barcode);
    row.set("listprice", row["listprice"].number());
    row.set("nw", count);
    // 7 becomes 0007; the limit of 9999 keeps this at four digits, on which the fixed columns of
    // toSato() rely.
    row.set("pnw", QString::number(count).rightJustified(4, u'0'));

    // Lengths in bytes of Big5, where a Chinese character takes two: 40 bytes hold 20 of them. The
    // 20 for goodno and 10 for supno match the columns in toSato().
    const std::pair<const char *, int> texts[] = {{"goodno", 20},
                                                  {"goodname", settings.nameLength},
                                                  {"spec", settings.specLength},
                                                  {"size1", settings.sizeLength},
                                                  {"supno", 10},
                                                  {"note1", 20}};
    // Control characters go before the blanks are trimmed, as removing them can leave blanks at
    // the ends.
    for (const auto &[field, length] : texts)
        row.set(field, big5::fit(printable(row[field].text()).trimmed(), length));
    return row;
}
