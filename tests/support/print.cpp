/*
 * GoogleTest picks these printers by argument type; a Value shows as its text, quoted.
 */
#include "store/row.h"

void PrintTo(const QString &text, std::ostream *out) { *out << '"' << text.toStdString() << '"'; }
void PrintTo(const Decimal &number, std::ostream *out) { *out << number.text().toStdString(); }
void PrintTo(const Value &value, std::ostream *out) { PrintTo(value.text(), out); }
