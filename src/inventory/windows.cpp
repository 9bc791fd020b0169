/*
 * Registers the inventory windows by passing the table to addStockWindows.
 */
#include "inventory/windows.h"

void addStockWindows(WindowTable &windows);

void addInventoryWindows(WindowTable &windows) { addStockWindows(windows); }
