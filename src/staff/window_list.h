#pragma once

class WindowTable;

/// Staff, shifts and accounts, and who stands at the register.
void addStaffWindows(WindowTable &windows);
