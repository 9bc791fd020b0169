#include "windows.h"
#include "customers/windows.h"
#include "framework/adjust.h"
#include "framework/calendar.h"
#include "framework/phrases.h"
#include "home/windows.h"
#include "inventory/windows.h"
#include "invoice/windows.h"
#include "merchandise/windows.h"
#include "pos/saleswindow.h"
#include "staff/windows.h"

WindowTable allWindows() {
    WindowTable windows;
    addHomeWindows(windows);
    addPhraseWindows(windows);
    addAdjustmentWindows(windows);
    addCalendar(windows);
    addMerchandiseWindows(windows);
    addCustomerWindows(windows);
    addInventoryWindows(windows);
    addInvoiceWindows(windows);
    addSalesWindows(windows);
    addStaffWindows(windows);
    return windows;
}
