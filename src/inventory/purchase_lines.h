#pragma once
#include "framework/kinds/record_window.h"

// The lines of the purchase window: their columns, and what the window does with a line.

LinesSpec purchaseLines();
void fillPurchaseLine(RecordWindow &window, Row &line, const std::string &column);
/// Opens the remark for the column of the goods' name, and the supplier's earlier prices for that of the
/// price.
void showMoreOfLine(RecordWindow &window, const std::string &column);

void enterCatties(RecordWindow &window);
void pickManyGoods(RecordWindow &window);
