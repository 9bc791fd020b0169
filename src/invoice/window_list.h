#pragma once

class WindowTable;

void addInvoiceWindows(WindowTable &windows);
