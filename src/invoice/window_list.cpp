#include "invoice/window_list.h"

void addBookWindow(WindowTable &windows);
void addBookSwitch(WindowTable &windows);

void addInvoiceWindows(WindowTable &windows) {
    addBookWindow(windows);
    addBookSwitch(windows);
}
