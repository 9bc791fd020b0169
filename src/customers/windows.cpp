/*
 * Registers just the customer reports in the table of windows.
 */
#include "customers/windows.h"

void addCustomerReports(WindowTable &windows);

void addCustomerWindows(WindowTable &windows) { addCustomerReports(windows); }
