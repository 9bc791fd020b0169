/*
 * Fills one WindowTable by passing the same reference to a fixed run of add functions. They are
 * declared here by hand, so a changed parameter list shows up only at link time, and a new one
 * needs both its declaration and its call.
 */
#include "invoice/window_list.h"

void addBookWindow(WindowTable &windows);
void addBookSwitch(WindowTable &windows);
void addBookMaster(WindowTable &windows);
void addTaxListImports(WindowTable &windows);
void addCarrierWindows(WindowTable &windows);
void addVoidWindow(WindowTable &windows);
void addTransferWindows(WindowTable &windows);
void addBlankReport(WindowTable &windows);
void addInvoiceList(WindowTable &windows);
void addTwoPartList(WindowTable &windows);

void addInvoiceWindows(WindowTable &windows) {
    addBookWindow(windows);
    addBookSwitch(windows);
    addBookMaster(windows);
    addTaxListImports(windows);
    addCarrierWindows(windows);
    addVoidWindow(windows);
    addTransferWindows(windows);
    addBlankReport(windows);
    addInvoiceList(windows);
    addTwoPartList(windows);
}
