#include "home/window_list.h"
#include "home/console.h"
#include "home/maintenance_window.h"
#include "home/menu.h"

void addHomeWindows(WindowTable &windows) {
    addMenu(windows);
    addMaintenanceWindow(windows);
    addConsole(windows);
}
