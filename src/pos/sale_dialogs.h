#pragma once
#include "framework/widgets/desk.h"

/// Small windows that work on the open sale: `outprem` takes its remark, and gives the code of goods that
/// were scanned meanwhile; `bomadd` takes the counts of combination goods, whose code, price and quantity are
/// its arguments.
void addSaleDialogs(WindowTable &windows);
/// `lookgqty`: what each warehouse holds. Its argument is the warehouse of the sale.
void addStockLookUp(WindowTable &windows);
