#include "customers/window_list.h"

void addCustomerWindow(WindowTable &windows);
void addCustomerImport(WindowTable &windows);
void addCustomerPickers(WindowTable &windows);
void addCustomerReports(WindowTable &windows);

void addCustomerWindows(WindowTable &windows) {
    addCustomerWindow(windows);
    addCustomerImport(windows);
    addCustomerPickers(windows);
    addCustomerReports(windows);
}
