/*
 * Passes one window table on to the functions that fill it. They are declared here by hand, so a
 * definition with other parameters fails only at linking.
 */
#include "aftercare/window_list.h"

void addReturnWindow(WindowTable &windows);
void addRefundWindows(WindowTable &windows);
void addHistory(WindowTable &windows);
void addReceivables(WindowTable &windows);
void addRepairWindow(WindowTable &windows);
void addCommissions(WindowTable &windows);

void addAftercareWindows(WindowTable &windows) {
    addReturnWindow(windows);
    addRefundWindows(windows);
    addHistory(windows);
    addReceivables(windows);
    addRepairWindow(windows);
    addCommissions(windows);
}
