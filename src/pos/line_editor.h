#pragma once
#include "framework/desk.h"
#include "trade/sale.h"

/// Lets the cashier change quantity, price and remark of a line. An emptied field keeps its old value.
void editLine(const Desk &desk, Sale &sale, int line);
