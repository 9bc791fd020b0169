#pragma once

class WindowTable;

/// Warehouses, suppliers, purchases and stocktaking.
void addInventoryWindows(WindowTable &windows);
