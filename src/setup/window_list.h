#pragma once
class WindowTable;

void addSetupWindows(WindowTable &windows);

void addGeneralSettings(WindowTable &windows);
void addCounterSettings(WindowTable &windows);
void addDeviceSettings(WindowTable &windows);
void addAdvancedSettings(WindowTable &windows);
void addAddressWindows(WindowTable &windows);
