#pragma once
#include "store/row.h"
#include <ostream>

// Failed comparisons show texts and numbers as people write them. Every test file is compiled with this,
// since one that didn't know it would spoil it for all.

inline void PrintTo(const QString &text, std::ostream *out) { *out << '"' << text.toStdString() << '"'; }
inline void PrintTo(const Decimal &number, std::ostream *out) { *out << number.text().toStdString(); }
inline void PrintTo(const Value &value, std::ostream *out) { PrintTo(value.text(), out); }
