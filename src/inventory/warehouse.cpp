/*
 * Registers four windows on the stock table: a record window, two query dialogs and a picker, all
 * keyed by stno. The code fields of the first three open the picker seekstock, and the record
 * window searches through stocksfmt, so these names must agree.
 */
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"

using namespace field;

/// 庫別: a warehouse is a code and a name. Lists show them in the order in which they were added.
void addWarehouseWindows(WindowTable &windows) {
    // Shared by the list of the record window and by the picker, so both show the same headings
    // and widths. The view stock_sv must therefore offer both fields too.
    const std::vector<ListColumn> columns{{"庫別代號", "stno", 10}, {"庫別名稱", "stname", 12}};

    // The order by id is what lists the warehouses as they were added, since stno is only the key.
    addRecordWindow(windows, {
                                 .name = "stock",
                                 .title = "庫別資料建立系統",
                                 .table = "stock",
                                 .key = "stno",
                                 .order = "id",
                                 .fields = {section("基本資料"), key("庫別代號", "stno").opens("seekstock"),
                                            text("庫別名稱", "stname")},
                                 .list = columns,
                                 .query = "stocksfmt",
                                 .keyMissing = "S庫別代號未輸入",
                                 .keypad = KeypadSpec{},
                                 .start = "stname",
                                 .adjustment = {"庫別資料建立系統調整劃面"},
                             });
    addQueryDialog(windows, {
                                .name = "stocksfmt",
                                .title = "庫別查詢視窗",
                                .table = "stock",
                                .key = "stno",
                                .fields = {lookup("庫別代號", "stno", "seekstock", "stock").span(12)},
                                .script = "stdforms",
                            });
    // Has the same single field as stocksfmt, but takes a proposal and names no script.
    addQueryDialog(windows, {
                                .name = "chostno",
                                .title = "庫別選擇視窗",
                                .table = "stock",
                                .key = "stno",
                                .fields = {lookup("庫別代號", "stno", "seekstock", "stock").span(12)},
                                .takesProposal = true,
                            });
    // The count sheets open this picker by name as well, for their warehouse field.
    addPicker(windows, {
                           .name = "seekstock",
                           .title = "庫別選擇視窗",
                           .key = "stno",
                           .columns = columns,
                           .view = "stock_sv",
                       });
}
