/*
 * Gathers the registration of the merchandise windows into one call. The functions are declared
 * here and not in headers, so a parameter type changed only at the definition shows up when
 * linking, not when compiling.
 */
#include "merchandise/window_list.h"

void addGoodsWindow(WindowTable &windows);
void addGoodsImport(WindowTable &windows);
void addGoodsPickers(WindowTable &windows);
void addCataloguePages(WindowTable &windows);
void addSerialRegister(WindowTable &windows);
void addSerialPickers(WindowTable &windows);
void addSerialBatches(WindowTable &windows);
void addSerialReports(WindowTable &windows);
void addGoodsLabels(WindowTable &windows);

void addMerchandiseWindows(WindowTable &windows) {
    addGoodsWindow(windows);
    addGoodsImport(windows);
    addGoodsPickers(windows);
    addCataloguePages(windows);
    addSerialRegister(windows);
    addSerialPickers(windows);
    addSerialBatches(windows);
    addSerialReports(windows);
    addGoodsLabels(windows);
}
