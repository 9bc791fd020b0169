/*
 * Builds what the pole display shows and the bytes that make it do so. The settings give a
 * DisplayFormat, the functions of displayText turn it and the amounts into a DisplayText, and
 * displayBytes encodes that for the model. Rows are joined without line breaks, so each must be
 * filled to its full length for the next one to begin in its place. An empty text means that
 * nothing is sent.
 */
#include "devices/display_text.h"
#include "base/big5.h"
#include "core/settings.h"

namespace {
constexpr int wideRow = 30; ///< bytes
constexpr int wideCharacters = 15;
constexpr int textRow = 20;

/// The caption at the left and the number at the right of `width` characters. A number too long for that
/// stands alone: a cut one would be wrong.
QString labelled(const QString &caption, const QString &number, int width) {
    // Counts characters, not bytes: "小計：" takes 3 of 15, which leaves 12 for the number.
    const qsizetype room = width - caption.size();
    return number.size() <= room ? caption + number.rightJustified(room) : number.rightJustified(width);
}

QString wideRows(const QStringList &rows) {
    QString text;
    // Both kinds of row come to 30 bytes: 30 plain blanks, or 15 characters of two bytes. Longer
    // rows are cut at 15 characters.
    for (const QString &row : rows)
        text += row.isEmpty() ? QString(wideRow, u' ')
                              : displayText::wide(row).leftJustified(wideCharacters, u'\u3000', true);
    return text;
}

QString textRows(const QString &upper, const QString &lower) {
    return big5::padded(upper, textRow) + big5::padded(lower, textRow);
}

/// "X    2    105": quantity and amount of a line.
QString detail(const QString &quantity, const QString &amount) {
    const QString left = QStringLiteral("X") + quantity.rightJustified(5);
    // "Less than" keeps a blank between the two. A quantity of up to 5 characters makes the left
    // part 6 long, so an amount of 8 fits (14 < 15), and with one of 9 the quantity is left out.
    const bool fits = left.size() + amount.size() < wideCharacters;
    return labelled(fits ? left : QString(), amount, wideCharacters);
}

QString paidAndChange(const QString &paid, const QString &change) {
    // Two captions of 3 and two numbers of 7 fill the 20 characters exactly. If either number has
    // 8, only the change is shown.
    const QString both = "CA:" + paid.rightJustified(7) + "CH:" + change.rightJustified(7);
    return both.size() <= textRow ? both : labelled(QStringLiteral("CH:"), change, textRow);
}
}

DisplayFormat DisplayFormat::from(const Settings &settings) {
    DisplayFormat format;
    // The model stays None when the display is switched off, and becomes None for a value other
    // than these three.
    if (settings.on(Setting::disp_enabled))
        format.model = settings.is(Setting::disp_model, '0')   ? DisplayModel::Wide
                       : settings.is(Setting::disp_model, '1') ? DisplayModel::Text
                       : settings.is(Setting::disp_model, '2') ? DisplayModel::Led
                                                               : DisplayModel::None;
    format.quantityDecimals = settings.number(Setting::sys_qty_decimals);
    format.priceDecimals = settings.number(Setting::sys_price_decimals);
    format.amountDecimals = settings.number(Setting::sys_amount_decimals);
    format.welcome = settings.text(Setting::disp_welcome_text);
    format.ledShowsPrice = settings.is(Setting::disp_disp8_content, '0');
    return format;
}

DisplayText displayText::idle(const DisplayFormat &format) {
    switch (format.model) {
    // The welcome text goes out as it was entered, neither widened nor cut, with 90 blanks after
    // it.
    case DisplayModel::Wide: return {format.welcome + QString(3 * wideRow, u' ')};
    case DisplayModel::Text: return {textRows({}, {})};
    case DisplayModel::Led: return {QStringLiteral("0"), '0'};
    case DisplayModel::None: break;
    }
    return {};
}

DisplayText displayText::line(const DisplayFormat &format, const DisplayLine &line, Decimal total,
                              bool charged) {
    const QString amount = line.amount.text(format.amountDecimals), sum = total.text(format.amountDecimals);
    switch (format.model) {
    case DisplayModel::Wide: {
        QStringList rows{line.name, detail(line.quantity.text(format.quantityDecimals), amount)};
        // Without a name the detail takes the top row and the empty row comes second; the total
        // stays in the third.
        if (line.name.isEmpty()) rows.move(0, 1);
        const QString caption = charged ? QStringLiteral("含服務費") : QStringLiteral("小計：");
        return {wideRows(rows << labelled(caption, sum, wideCharacters))};
    }
    case DisplayModel::Text:
        return {textRows(labelled(QStringLiteral("PRICE:"), amount, textRow),
                         labelled(QStringLiteral("TOTAL:"), sum, textRow))};
    case DisplayModel::Led:
        if (format.ledShowsPrice) return {line.price.text(format.priceDecimals), '1'};
        return {sum, '2'};
    case DisplayModel::None: break;
    }
    return {};
}

DisplayText displayText::due(const DisplayFormat &format, Decimal total) {
    const QString sum = total.text(format.amountDecimals);
    switch (format.model) {
    case DisplayModel::Wide: {
        const QString nothing = Decimal().text(format.amountDecimals);
        return {wideRows({labelled(QStringLiteral("合計："), sum, wideCharacters),
                          labelled(QStringLiteral("收款："), nothing, wideCharacters),
                          labelled(QStringLiteral("找零："), nothing, wideCharacters)})};
    }
    case DisplayModel::Text: return {textRows(labelled(QStringLiteral("TOTAL:"), sum, textRow), {})};
    case DisplayModel::Led: return {sum, '2'};
    case DisplayModel::None: break;
    }
    return {};
}

DisplayText displayText::paid(const DisplayFormat &format, Decimal due, Decimal paid) {
    // For a due of 105 and 200 paid the change is 95. It is negative as long as the tenders don't
    // cover the sum.
    const QString sum = due.text(format.amountDecimals), received = paid.text(format.amountDecimals),
                  change = (paid - due).text(format.amountDecimals);
    switch (format.model) {
    case DisplayModel::Wide:
        return {wideRows({labelled(QStringLiteral("合計："), sum, wideCharacters),
                          labelled(QStringLiteral("收款："), received, wideCharacters),
                          labelled(QStringLiteral("找零："), change, wideCharacters)})};
    case DisplayModel::Text:
        return {textRows(labelled(QStringLiteral("TOTAL:"), sum, textRow), paidAndChange(received, change))};
    case DisplayModel::Led: return {received, '3'};
    case DisplayModel::None: break;
    }
    return {};
}

DisplayText displayText::change(const DisplayFormat &format, Decimal change) {
    // The other models already show the change together with what was paid.
    if (format.model != DisplayModel::Led) return {};
    return {change.text(format.amountDecimals), '4'};
}

QString displayText::wide(QStringView text) {
    // The two strings belong together by position, so a sign added to one needs its counterpart at
    // the same place in the other.
    static const QString lacking = QStringLiteral("\"'[]^`~"), nearest = QStringLiteral("”’〔〕︿‵∼");
    QString result;
    for (QChar c : text) {
        // A character beyond the first 65536 is a pair of surrogates; skipping the second half
        // makes it count as one character.
        if (c.isLowSurrogate()) continue;
        // The lookup must come before the general shift, which would take these signs as well. The
        // shift moves ASCII to its full-width form: 'A' is 0x41, plus 0xFEE0 gives 0xFF21, 'Ａ'.
        if (const qsizetype at = lacking.indexOf(c); at >= 0)
            c = nearest[at];
        else if (c.unicode() <= u' ')
            c = u'\u3000';
        else if (c.unicode() < 0x7F)
            c = QChar(c.unicode() + 0xFEE0);
        // Whatever Big5 doesn't encode in two bytes becomes a question mark, which keeps the row
        // at its length.
        result += big5::encode(QStringView(&c, 1)).size() == 2 ? c : QChar(u'？');
    }
    return result;
}

QByteArray sendlike(const QString &upper, const QString &lower, int rows) {
    const auto from = [](char place, const QString &text) {
        // The place is added as a single character, so that 0 is really sent as a byte. Places
        // count on through both rows, and the lower one begins at 20. Padding overwrites what is
        // left of a longer old text.
        return QByteArray("\x1BH") + place + big5::encode(big5::padded(text.trimmed(), textRow));
    };
    return (rows & 1 ? from(0, upper) : QByteArray()) + (rows & 2 ? from(textRow, lower) : QByteArray());
}

QByteArray displayBytes(DisplayModel model, const DisplayText &text) {
    // Without bytes the display keeps what it shows.
    if (text.isEmpty()) return {};
    // A total of 105 becomes ESC Q A 105 CR, followed by ESC s 2 for the lamp.
    if (model == DisplayModel::Led) return "\x1BQA" + text.text.toLatin1() + "\r\x1Bs" + text.lamp;
    return '\x0C' + big5::encode(text.text);
}
