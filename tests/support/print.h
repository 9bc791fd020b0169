#pragma once
#include <ostream>

class Decimal;
class QString;
class Value;

// Failed comparisons show texts and numbers as people write them. Every test file is compiled with this
// header: one without it would give the linker other printers to choose for all.

void PrintTo(const QString &text, std::ostream *out);
void PrintTo(const Decimal &number, std::ostream *out);
void PrintTo(const Value &value, std::ostream *out);
