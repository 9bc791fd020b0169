#include "windows.h"
#include "home/windows.h"
#include "inventory/windows.h"

WindowTable allWindows() {
    WindowTable windows;
    addHomeWindows(windows);
    addInventoryWindows(windows);
    return windows;
}
