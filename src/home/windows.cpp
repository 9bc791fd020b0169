#include "home/windows.h"
#include "home/menu.h"

void addHomeWindows(WindowTable &windows) { addMenu(windows); }
