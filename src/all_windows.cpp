/*
 * Builds the program's window table: it starts empty, goes by reference through one function after
 * another, and is returned by value. A new group of windows needs its include and its call here,
 * or its windows can't be found in the table.
 */
#include "all_windows.h"
#include "aftercare/window_list.h"
#include "customers/window_list.h"
#include "exchange/window_list.h"
#include "framework/adjust/adjust.h"
#include "framework/widgets/calendar.h"
#include "framework/widgets/office_files.h"
#include "home/window_list.h"
#include "inventory/window_list.h"
#include "invoice/window_list.h"
#include "merchandise/window_list.h"
#include "pos/sales_window.h"
#include "reports/window_list.h"
#include "setup/window_list.h"
#include "staff/window_list.h"

WindowTable allWindows() {
    WindowTable windows;
    addHomeWindows(windows);
    addSetupWindows(windows);
    addAdjustmentWindows(windows);
    addCalendar(windows);
    addSpreadsheetLookup(windows);
    addMerchandiseWindows(windows);
    addCustomerWindows(windows);
    addExchangeWindows(windows);
    addInventoryWindows(windows);
    addInvoiceWindows(windows);
    addSalesWindows(windows);
    addAftercareWindows(windows);
    addSalesReports(windows);
    addStaffWindows(windows);
    return windows;
}
