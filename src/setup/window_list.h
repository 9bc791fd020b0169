/*
 * Declares the entry point that registers the setup windows, together with five of the adders it
 * calls.
 */
#pragma once
class WindowTable;

/// The settings windows, phrases and addresses.
void addSetupWindows(WindowTable &windows);

void addGeneralSettings(WindowTable &windows);
void addCounterSettings(WindowTable &windows);
void addDeviceSettings(WindowTable &windows);
void addAdvancedSettings(WindowTable &windows);
void addAddressWindows(WindowTable &windows);
