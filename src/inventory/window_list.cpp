#include "inventory/window_list.h"

void addWarehouseWindows(WindowTable &windows);

void addInventoryWindows(WindowTable &windows) { addWarehouseWindows(windows); }
