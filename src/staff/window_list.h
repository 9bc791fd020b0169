#pragma once

class WindowTable;

/// Staff, shifts and accounts, and who stands at the till.
void addStaffWindows(WindowTable &windows);
