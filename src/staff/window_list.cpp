/*
 * Registers the staff windows in one table. Staff, shifts and accounts share the same keypad
 * words, which are names of shifts; the time clock takes no keypad.
 */
#include "staff/window_list.h"
#include "framework/forms/keypad.h"

void addStaffMaster(WindowTable &windows, const KeypadSpec &keys);
void addShiftMaster(WindowTable &windows, const KeypadSpec &keys);
void addAccountMaster(WindowTable &windows, const KeypadSpec &keys);
void addTimeClock(WindowTable &windows);

void addStaffWindows(WindowTable &windows) {
    const KeypadSpec keys{.words = {"早班", "中班", "晚班", "夜班"}};
    addStaffMaster(windows, keys);
    addShiftMaster(windows, keys);
    addAccountMaster(windows, keys);
    addTimeClock(windows);
}
