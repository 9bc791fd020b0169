#include "home/windows.h"
#include "home/console.h"
#include "home/maintenancewindow.h"
#include "home/menu.h"

void addHomeWindows(WindowTable &windows) {
    addMenu(windows);
    addMaintenanceWindow(windows);
    addConsole(windows);
}
