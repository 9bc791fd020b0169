#pragma once

class WindowTable;

/// Goods, their pickers, catalogue pages, labels and serial numbers.
void addMerchandiseWindows(WindowTable &windows);
