/*
 * Fills the table of windows with everything that concerns customers, by handing it to one
 * function for each group in turn.
 */
#include "customers/window_list.h"

// These declarations stand in for headers, so a parameter list that differs from its definition is
// noticed only by the linker. A new group needs a declaration here and a call below.
void addCustomerWindow(WindowTable &windows);
void addCustomerImport(WindowTable &windows);
void addMailingLabels(WindowTable &windows);
void addCustomerPickers(WindowTable &windows);
void addCustomerReports(WindowTable &windows);
void addLedgerDocuments(WindowTable &windows);
void addLedgerReports(WindowTable &windows);
void addLedgerRecomputes(WindowTable &windows);
void addPointsAtTill(WindowTable &windows);
void addPrepaymentAtTill(WindowTable &windows);
void addMailWindows(WindowTable &windows);
void addSmsWindows(WindowTable &windows);
void addCustomerMenus(WindowTable &windows);

void addCustomerWindows(WindowTable &windows) {
    addCustomerWindow(windows);
    addCustomerImport(windows);
    addMailingLabels(windows);
    addCustomerPickers(windows);
    addCustomerReports(windows);
    addLedgerDocuments(windows);
    addLedgerReports(windows);
    addLedgerRecomputes(windows);
    addPointsAtTill(windows);
    addPrepaymentAtTill(windows);
    addMailWindows(windows);
    addSmsWindows(windows);
    addCustomerMenus(windows);
}
