#pragma once
class WindowTable;

/// The windows in which data go to and come from the head office and other installations.
void addExchangeWindows(WindowTable &windows);
