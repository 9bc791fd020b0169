/*
 * Registers a record window for the stock table, in which a warehouse is identified by stno.
 */
#include "framework/recordwindow.h"
#include "inventory/windows.h"

/// 庫別: a warehouse is a code and a name.
void addStockWindow(WindowTable &windows) {
    using namespace field;
    // The key is stno but the order is id, so changing a code doesn't move its record in the list.
    addRecordWindow(windows,
                    {
                        .name = "stock",
                        .title = "庫別資料建立系統",
                        .table = "stock",
                        .key = "stno",
                        .order = "id",
                        .fields = {section("基本資料"), key("庫別代號", "stno"), text("庫別名稱", "stname")},
                        .list = {{"庫別代號", "stno", 8}, {"庫別名稱", "stname", 12}},
                        .query = "stocksfmt",
                        .print = {},
                        .keyMissing = "S庫別代號未輸入",
                    });
}
