#pragma once
#include <QDate>
#include <QString>

/// The calendar of the Republic counts 1912 as its year 1.
constexpr int yearsBeforeRepublic = 1911;
inline int republicYear(QDate day) { return day.year() - yearsBeforeRepublic; }

/// Years as documents write them, in four digits: 0115 in the calendar of the Republic, else 2026.
QString fourDigitYear(QDate day, bool republic);

/// The month to whose bill a document of that day belongs: a four-digit year and the month. The bill is
/// closed at the end of the closing day; 0 and days that a month doesn't have mean its last day.
QString billingMonth(QDate day, int closingDay, bool republic);
/// The first day of a billing month, whichever calendar it is written in. A text that is no month gives the
/// empty date, which is earlier than every other.
QDate monthOf(const QString &billingMonth);
