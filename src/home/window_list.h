#pragma once
class WindowTable;

/// The back-office menu and the maintenance of the installation.
void addHomeWindows(WindowTable &windows);
