#pragma once

class WindowTable;

void addInventoryWindows(WindowTable &windows);
