/*
 * Registers the inventory windows in one call and adds the two menus that lead to them. A menu
 * entry pairs a caption with the name under which a window is registered, so pdayia here must be
 * spelled as in its ReportSpec.
 */
#include "inventory/window_list.h"
#include "framework/kinds/module_menu.h"

// These are declared here and not in a header of their own. A signature that differs from the
// definition shows up only when the program is linked.
void addWarehouseWindows(WindowTable &windows);
void addSupplierWindows(WindowTable &windows);
void addGoodsSearch(WindowTable &windows);
void addPurchaseWindow(WindowTable &windows);
void addPurchasePickers(WindowTable &windows);
void addPurchaseReports(WindowTable &windows);
void addCountWindow(WindowTable &windows);
void addCountPickers(WindowTable &windows);
void addStockReports(WindowTable &windows);
void addStockUpkeep(WindowTable &windows);

// Both menus are added after the windows from the functions above.
void addInventoryWindows(WindowTable &windows) {
    addWarehouseWindows(windows);
    addSupplierWindows(windows);
    addGoodsSearch(windows);
    addPurchaseWindow(windows);
    addPurchasePickers(windows);
    addPurchaseReports(windows);
    addCountWindow(windows);
    addCountPickers(windows);
    addStockReports(windows);
    addStockUpkeep(windows);
    addModuleMenu(windows, {.name = "inpmodule",
                            .title = "進貨精靈功能選擇視窗",
                            .entries = {settingsEntry("進貨參數設定", "進貨精靈"),
                                        {"進貨處理系統", "input"},
                                        {"期間進貨明細", "pdayia"},
                                        {"廠 商 對 帳 單", "psupde3"},
                                        {"期間付款明細", "pdaysis"},
                                        {"貨品庫存明細", "pgqty"},
                                        {"分倉庫存明細", "pdgqty"},
                                        {"重新計算庫存", "chkqty"},
                                        {"貨品進出狀況明細", "pgio"}}});
    // The rebuild of the stock stands in both menus under the same name, chkqty, so both entries
    // lead to the one window that addStockUpkeep() registers.
    addModuleMenu(windows, {.name = "chkstmodule",
                            .title = "盤點精靈功能選擇視窗",
                            .entries = {settingsEntry("盤點參數設定", "盤點精靈"),
                                        {"盤點處理系統", "chkstock"},
                                        {"重新計算庫存", "chkqty"}}});
}
