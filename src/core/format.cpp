#include "core/format.h"
#include "base/dates.h"
#include "base/digits.h"
#include "core/settings.h"
#include <QStringList>

namespace {

enum Part { Year, Month, Day };
struct Form {
    std::array<Part, 3> order;
    char separator;
};

Form formOf(const Settings &settings) {
    if (settings.is(Setting::date_format, '1')) return {{Month, Day, Year}, '/'};
    if (settings.is(Setting::date_format, '2')) return {{Year, Month, Day}, '/'};
    if (settings.is(Setting::date_format, '3')) return {{Day, Month, Year}, '/'};
    return {{Year, Month, Day}, '.'};
}

QString twoDigits(int number) { return QString::number(number).rightJustified(2, u'0'); }

/// Year, month and day of a text, in the order of the form. Digits without separators are cut by their
/// places.
QStringList piecesOf(QStringView typed, const Form &form) {
    QStringList pieces{QString()};
    for (QChar c : typed) {
        if (isDigit(c))
            pieces.last() += c;
        else if (QStringView(u"./- ").contains(c))
            pieces += QString();
        else
            return {};
    }
    if (pieces.size() != 1) return pieces;
    const QString digits = pieces.takeFirst();
    qsizetype at = 0;
    for (Part part : form.order) {
        const qsizetype size = part == Year ? digits.size() - 4 : 2;
        pieces += digits.mid(at, qMax(size, 0));
        at += size;
    }
    return pieces;
}

/// Years are short (25) or whole (2025); those of the Republic have up to three digits, or a leading zero.
int fullYear(int year, bool republic) {
    if (republic && year < 1000) return year + yearsBeforeRepublic;
    return year < 100 ? year + 2000 : year;
}

QString written(const Settings &settings, QDate date, bool withDay) {
    if (!date.isValid()) return {};
    const Form form = formOf(settings);
    QString text;
    for (Part part : form.order) {
        if (part == Day && !withDay) continue;
        if (!text.isEmpty()) text += QLatin1Char(form.separator);
        if (part == Year)
            text += QString::number(date.year() - (form.separator == '.' ? yearsBeforeRepublic : 0));
        else
            text += twoDigits(part == Month ? date.month() : date.day());
    }
    return text;
}
}

bool usesRepublicYears(const Settings &settings) { return formOf(settings).separator == '.'; }

QString dateText(const Settings &settings, QDate date) { return written(settings, date, true); }

QString monthText(const Settings &settings, QDate month) { return written(settings, month, false); }

std::optional<QDate> dateFrom(const Settings &settings, QStringView typed) {
    typed = typed.trimmed();
    const Form form = formOf(settings);
    if (typed.isEmpty() || typed == u"." || typed == u"..") return QDate();
    const bool beforeRepublic = form.separator == '.' && typed.startsWith(u'-'); // -5.01.31 is in 1906
    const QStringList pieces = piecesOf(typed.mid(beforeRepublic ? 1 : 0), form);
    if (pieces.size() != 3) return std::nullopt;
    int parts[3];
    for (size_t i = 0; i < 3; ++i) {
        bool number = false;
        parts[form.order[i]] = pieces[qsizetype(i)].toInt(&number);
        if (!number) return std::nullopt;
    }
    if (beforeRepublic) parts[Year] = -parts[Year];
    const QDate date(fullYear(parts[Year], form.separator == '.'), parts[Month], parts[Day]);
    return date.isValid() && date.year() >= 1900 ? std::optional(date) : std::nullopt;
}

QString quantityText(const Settings &settings, Decimal quantity) {
    return quantity.grouped(settings.number(Setting::sys_qty_decimals));
}
QString priceText(const Settings &settings, Decimal price) {
    return price.grouped(settings.number(Setting::sys_price_decimals));
}
QString amountText(const Settings &settings, Decimal amount) {
    return amount.grouped(settings.number(Setting::sys_amount_decimals));
}

QString firstOf(const QStringList &codes) {
    constexpr int most = 30;
    return codes.mid(0, most).join("、") + (codes.size() > most ? "…" : "");
}

QString capprice(Decimal amount) {
    static constexpr QStringView numerals = u"零壹貳參肆伍陸柒捌玖", units = u"仟佰拾";
    const auto fourDigits = [](int number) {
        QString words;
        for (int at = 0, divisor = 1000; at < 4; ++at, divisor /= 10) {
            const int digit = number / divisor % 10;
            if (digit == 0) continue; // zeros are not written
            words += numerals[digit];
            if (at < 3) words += units[at];
        }
        return words;
    };
    constexpr std::pair<qint64, QStringView> groups[] = {
        {1'0000'0000'0000, u"兆"}, {1'0000'0000, u"億"}, {1'0000, u"萬"}, {1, u""}};
    const qint64 whole = amount.abs().rounded(0).whole();
    QString words;
    for (const auto &[divisor, unit] : groups)
        if (const int group = int(whole / divisor % 10000)) words += fourDigits(group).append(unit);
    return (amount < Decimal() ? "＜負＞" : "") + words + "圓整";
}

QString getcomma(Decimal number, int width, int decimals) {
    const int wholeDigits = int(number.abs().text(0).size());
    const int kept = std::clamp(width - wholeDigits - 1, 0, decimals);
    const bool tooLong = kept == 0 && decimals > 0;
    const int room = width + (width - decimals - 2) / 3;
    return (tooLong ? number.text(0) : number.grouped(kept)).rightJustified(room);
}

QString ntop(Decimal number, const QString &code, int decimals) {
    static constexpr QStringView signs = u"0123456789.+-";
    const QString letters = code.leftJustified(signs.size(), u' ', true);
    QString text = number.text(decimals);
    for (QChar &c : text) c = letters[signs.indexOf(c)];
    return text;
}

QString capdate(QDate date) {
    static constexpr const char *months[] = {"JAN.", "FEB.", "MAR.", "APR.", "MAY",  "JUN.",
                                             "JUL.", "AUG.", "SEP.", "OCT.", "NOV.", "DEC."};
    if (!date.isValid()) return {};
    return QString("%1 %2 ,%3").arg(months[date.month() - 1]).arg(date.day()).arg(date.year());
}
