/*
 * Passes one window table to each adder of the setup windows in turn, so that a caller needs only
 * one call.
 */
#include "setup/window_list.h"
#include "setup/address_palette.h"
#include "setup/phrases.h"

void addSetupWindows(WindowTable &windows) {
    addGeneralSettings(windows);
    addCounterSettings(windows);
    addDeviceSettings(windows);
    addAdvancedSettings(windows);
    addAddressPalette(windows);
    addAddressWindows(windows);
    addPhraseWindows(windows);
}
