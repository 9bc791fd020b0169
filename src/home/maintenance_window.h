#pragma once
class WindowTable;

/// "autondx": maintenance, structure upgrade, sample data and data check, on all data at once. With the
/// argument "start" nobody has signed in yet: then it only maintains and upgrades the shop's own data.
void addMaintenanceWindow(WindowTable &windows);
