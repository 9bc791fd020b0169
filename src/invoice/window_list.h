#pragma once

class WindowTable;

/// Invoice books, carriers, voiding, the lists of invoices and the files for the tax authority.
void addInvoiceWindows(WindowTable &windows);
