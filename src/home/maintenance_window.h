#pragma once
class WindowTable;

/// "autondx": maintenance, structure upgrade, sample data and data check, on all data at once.
/// With the argument "start" nobody has signed in yet: then it only maintains and upgrades the shop's own
/// data. Gives "end" when the program has to end at once, whoever opened it.
void addMaintenanceWindow(WindowTable &windows);
