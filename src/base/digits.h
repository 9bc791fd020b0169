#pragma once
#include <QStringView>
#include <algorithm>

/// Only 0 to 9: QChar::isDigit() also takes the full-width digits, and those of other scripts.
inline bool isDigit(QChar c) { return c >= u'0' && c <= u'9'; }
inline bool areDigits(QStringView text) { return std::ranges::all_of(text, isDigit); }
