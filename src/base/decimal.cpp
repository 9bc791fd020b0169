/*
 * Reads, rounds, divides and writes numbers that are held as a count of hundred-thousandths, so
 * 1.5 is 150000 units. parse() turns text into units, and leading() calls it on ever shorter
 * beginnings of a text. ratio() and rounded() work on a step of 1 to 100000 units that stands for
 * the last decimal to keep. Both text() forms and grouped() build on rounded(), so what is shown
 * follows the same rounding as what is calculated.
 */
#include "base/decimal.h"
#include <stdexcept>

std::optional<Decimal> Decimal::parse(QStringView text) {
    text = text.trimmed();
    const bool negative = text.startsWith(u'-');
    if (negative || text.startsWith(u'+')) text = text.sliced(1);
    // The largest whole part, less one, so that five decimals and a round-up still fit in 64 bits.
    constexpr qint64 largestWhole = std::numeric_limits<qint64>::max() / one - 1;
    qint64 units = 0;
    int decimals = -1; // -1: before the point
    bool digits = false;
    for (QChar c : text) {
        if (c == u',' && decimals < 0 && digits) continue;
        if (c == u'.' && decimals < 0) {
            decimals = 0;
            continue;
        }
        const int digit = c.unicode() - u'0';
        if (digit < 0 || digit > 9) return std::nullopt;
        digits = true;
        // "1.234565" has 123456 units after five decimals; the sixth digit, 5, makes them 123457.
        // Later digits are only checked for being digits.
        if (decimals >= places) { // the first surplus digit decides the rounding
            if (decimals++ == places && digit >= 5) ++units;
            continue;
        }
        // Tested before multiplying, since a signed overflow can't be detected afterwards.
        if (decimals < 0 && units > (largestWhole - digit) / 10) return std::nullopt;
        units = units * 10 + digit;
        if (decimals >= 0) ++decimals;
    }
    if (!digits) return std::nullopt;
    // Fills up the missing decimals: "2.5" arrives as 25 with one decimal and becomes 250000.
    for (int i = qMax(decimals, 0); i < places; ++i) units *= 10;
    return fromUnits(negative ? -units : units);
}

Decimal Decimal::leading(QStringView text) {
    for (; !text.isEmpty(); text.chop(1))
        if (const auto number = parse(text)) return *number;
    return {};
}

Decimal Decimal::ratio(Decimal a, Decimal b, Decimal c, int decimals) {
    if (c.units == 0) return {};
    qint64 step = 1;
    for (int i = decimals; i < places; ++i) step *= 10;
    // Two 64-bit factors need up to 128 bits. The sign is set aside so that the rounding below
    // works on magnitudes.
    __int128 product = static_cast<__int128>(a.units) * b.units;
    __int128 divisor = c.units;
    const bool negative = (product < 0) != (divisor < 0);
    if (product < 0) product = -product;
    if (divisor < 0) divisor = -divisor;
    divisor *= step;
    // Adding half the divisor rounds halves up. 0.5 * 1 / 1 to no decimals: product 5e9, divisor
    // 1e10, so (1e10 + 1e10) / 2e10 = 1, times the step of 100000 gives 1.
    const __int128 result = (2 * product + divisor) / (2 * divisor) * step;
    if (result > std::numeric_limits<qint64>::max()) throw std::overflow_error("number too large");
    return fromUnits(negative ? -static_cast<qint64>(result) : static_cast<qint64>(result));
}

Decimal Decimal::rounded(int decimals) const {
    qint64 step = 1;
    for (int i = decimals; i < places; ++i) step *= 10;
    // The rest has the sign of the number, so the cut goes towards zero. -1.25 to one decimal:
    // rest -5000, cut -120000, and the half moves it on to -130000.
    const qint64 rest = units % step, cut = units - rest;
    if (2 * qAbs(rest) < step) return fromUnits(cut);
    return fromUnits(cut + (units < 0 ? -step : step));
}

QString Decimal::text(int decimals) const {
    // The sign comes from the rounded value: -0.001 with two decimals gives "0.00", without a
    // minus.
    const qint64 value = rounded(decimals).units, size = qAbs(value);
    QString result = value < 0 ? QStringLiteral("-") : QString();
    result += QString::number(size / one);
    if (decimals > 0)
        result += u'.' + QString::number(size % one).rightJustified(places, u'0').left(decimals);
    return result;
}

QString Decimal::text() const {
    int decimals = places;
    for (qint64 rest = qAbs(units); decimals > 0 && rest % 10 == 0; rest /= 10) --decimals;
    return text(decimals);
}

QString Decimal::grouped(int decimals) const {
    QString result = text(decimals);
    const qsizetype start = result.startsWith(u'-') ? 1 : 0;
    const qsizetype point = result.indexOf(u'.');
    // Counts back from the point. Stopping at `start` keeps "-123456" from getting a comma right
    // after the minus.
    for (qsizetype at = (point < 0 ? result.size() : point) - 3; at > start; at -= 3) result.insert(at, u',');
    return result;
}
