#include "customers/window_list.h"

void addCustomerWindow(WindowTable &windows);
void addCustomerPickers(WindowTable &windows);
void addCustomerReports(WindowTable &windows);

void addCustomerWindows(WindowTable &windows) {
    addCustomerWindow(windows);
    addCustomerPickers(windows);
    addCustomerReports(windows);
}
