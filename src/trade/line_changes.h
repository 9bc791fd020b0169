#pragma once
#include "core/shop.h"
#include "trade/sale.h"

/// What the cashier does to a line. The line worked on is the current one afterwards.

/// Refuses numbers that are too large.
void changeLine(Sale &sale, int at, Decimal quantity, Decimal price, const QString &remark);
/// More of the same goods. Attached lines hold so many for each unit of their line, and follow it.
void raiseLine(Sale &sale, int at, Decimal quantity);
/// The goods are a gift from now on.
void giveLine(Sale &sale, int at);
/// The line before the removed one becomes the current one. An empty sale starts afresh with its tax kind.
void removeLine(const Settings &settings, Sale &sale, int at);
/// The place of the line with this number. Refuses a number that no line has.
int findLine(const Sale &sale, int number);

/// A quantity or price as it was typed. Refuses a text that is no number, or has more decimals than are kept.
Decimal typedNumber(const QString &text, int decimals);
