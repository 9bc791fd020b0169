#pragma once
class WindowTable;

/// "autondx": maintenance, structure upgrade, sample data and data check, on all data at once.
/// Gives "end" when the program has to end at once, whoever opened it.
void addMaintenanceWindow(WindowTable &windows);
