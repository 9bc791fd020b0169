#include "inventory/windows.h"

void addStockWindow(WindowTable &windows);

void addInventoryWindows(WindowTable &windows) { addStockWindow(windows); }
