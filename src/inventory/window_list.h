#pragma once

class WindowTable;

/// Warehouses, suppliers, purchases, stock counts and their reports.
void addInventoryWindows(WindowTable &windows);
