#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

/// What the cashier does to a line. The line worked on is the current one afterwards.

/// Refuses numbers that are too large, and more than one unit of a serial number.
void changeLine(Sale &sale, int at, Decimal quantity, Decimal price, const QString &remark);
/// Whether a line can be raised by so many more of these goods, sold with this remark. A remark is a wish for
/// the goods on its line only, except on weighed goods, where it tells the weight. One piece of what is
/// weighed is a bag that is still to be weighed by hand, and stays alone: its weight would replace that of
/// the others.
bool takesMore(const SaleLine &line, const Row &goods, Decimal quantity, const QString &remark);
/// Adds to the quantity of a line, and to the weight that its remark may tell. Its attached lines hold a
/// quantity for each of its units, and grow with it.
void raiseLine(Sale &sale, int at, Decimal quantity);
/// Turns the line into a gift.
void giveLine(Sale &sale, int at);
/// Removes a line and makes the one before it current. A sale that becomes empty goes back to the tax kind
/// with which it started.
void removeLine(const Settings &settings, Sale &sale, int at);
/// The index of the line with this number. Refuses a number that no line has.
int findLine(const Sale &sale, int number);

/// A quantity or price as it was typed. Refuses a text that is no number, or has more decimals than are kept.
Decimal typedNumber(const QString &text, int decimals);
