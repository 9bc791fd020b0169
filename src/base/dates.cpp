/*
 * Converts between dates and the year and month texts of bills, in either calendar.
 */
#include "base/dates.h"

QString fourDigitYear(QDate day, bool republic) {
    return QString::number(republic ? republicYear(day) : day.year()).rightJustified(4, u'0');
}

QString billingMonth(QDate day, int closingDay, bool republic) {
    // With closing day 25, 26 December 2025 gives 202601. addMonths() shortens 31 January to the
    // end of February, so no month is skipped.
    if (closingDay > 0 && day.day() > closingDay) day = day.addMonths(1);
    return fourDigitYear(day, republic) + QString::number(day.month()).rightJustified(2, u'0');
}

QDate monthOf(const QString &billingMonth) {
    const QString text = billingMonth.trimmed();
    const int year = text.left(text.size() - 2).toInt(), month = text.right(2).toInt();
    // Years below 1000 are taken as Republic years: 011503 gives 115 + 1911, so 1 March 2026.
    return year > 0 ? QDate(year < 1000 ? year + yearsBeforeRepublic : year, month, 1) : QDate();
}
