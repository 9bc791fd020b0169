#pragma once
#include "base/decimal.h"
#include <QDate>
#include <QStringList>
#include <optional>

class Settings;

/// How this installation writes dates and numbers, on screens and on papers.

/// 114.12.22 with years of the Republic, else 12/22/2025, 2025/12/22 or 22/12/2025. Empty for no date.
QString dateText(const Settings &settings, QDate date);
/// The month of the date in the same way: 114.12
QString monthText(const Settings &settings, QDate month);
/// Reads a typed date: the form of dateText() with any separator or none, "1141222" as well as "114-12-2". An
/// empty text is the empty date; nothing for a text that is no date.
std::optional<QDate> dateFrom(const Settings &settings, QStringView typed);
bool usesRepublicYears(const Settings &settings);

/// 1,234.5 with the decimals that the settings give quantities, unit prices and amounts.
QString quantityText(const Settings &settings, Decimal quantity);
QString priceText(const Settings &settings, Decimal price);
QString amountText(const Settings &settings, Decimal amount);

/// How messages list codes: the first of them, when there are many.
QString firstOf(const QStringList &codes);

/// A whole amount in capital numerals, as papers show it: 壹仟伍佰圓整.
QString capprice(Decimal amount);
/// The number with commas, right-aligned in `width` characters plus room for the commas: 7,654,321.89 takes
/// 17 for width 14. A number that doesn't fit loses decimals, never its sign or digits before the point.
QString getcomma(Decimal number, int width, int decimals);
/// A number in the shop's own letters, so that a label can tell its cost to those who know. The code gives a
/// letter for each digit from 0 to 9, then for the point, plus and minus.
QString ntop(Decimal number, const QString &code, int decimals);
/// The date as English papers show it: "JAN. 5 ,2026".
QString capdate(QDate date);
