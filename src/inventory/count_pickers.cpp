#include "framework/kinds/query_dialog.h"

using namespace field;

static Rows allCounts(const Desk &desk, const Values &) {
    return desk.shop.store.read(
        "SELECT tradeno, datadate, stno, stname FROM sgoods LEFT JOIN stock USING (stno)");
}

void addCountPickers(WindowTable &windows) {
    addQueryDialog(windows,
                   {
                       .name = "chkstsfmt",
                       .title = "貨品盤點查詢",
                       .table = "sgoods",
                       .key = "tradeno",
                       .fields = {lookup("盤點單號", "tradeno", "seekchkst", "sgoods").byTouch().span(12)},
                   });
    addPicker(windows, {
                           .name = "lookchsbrs",
                           .title = "盤點資料瀏覽",
                           .key = "tradeno",
                           .columns = {{"盤點單號", "tradeno", 16},
                                       {"盤點日期", "datadate", 10},
                                       {"庫別代號", "stno", 10},
                                       {"庫別名稱", "stname", 20}},
                           .rows = allCounts,
                           .touch = PickerSpec::Double,
                           .sorts = {"tradeno", "stno", "stname"},
                       });
    addPicker(
        windows,
        {
            .name = "seekchkst",
            .title = "盤點單號選擇視窗",
            .key = "tradeno",
            .columns = {{"盤點單號", "tradeno", 16}, {"盤點日期", "datadate", 10}, {"代入庫別", "stno", 10}},
            .view = "sgoods_sv",
        });
}
