#pragma once
class WindowTable;

void addInvoiceWindows(WindowTable &windows);
/// The books that can be switched to, and the window that does it.
void addBookSwitch(WindowTable &windows);
