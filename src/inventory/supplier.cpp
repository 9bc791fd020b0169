/*
 * Registers three windows on suppliers, all keyed by supno: one to edit a record, one to search,
 * and one to pick a code. They refer to each other by name: the record window searches through
 * supsfmt, and the code fields of both open seeksup. A name changed in one place must therefore be
 * changed in the others.
 */
#include "framework/kinds/help_buttons.h"
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"

using namespace field;

namespace {
// The fields of the record window, in two sections. Their names are those of the sup record, and
// the window's key and start refer to supno and supname among them.
std::vector<FormField> fields() {
    return {
        section("基本資料"),
        key("廠商代號", "supno").opens("seeksup"),
        date("建檔日期", "datadate"),
        text("廠商名稱", "supname").span(12),
        text("統一編號", "idno"),
        text("聯  絡  人", "attention"),
        text("電        話", "tel1").phrases(),
        text("行　　動", "mobtel"),
        text("傳        真", "fax1").phrases(),
        text("E_MAIL", "email").phrases(),
        address("發票地址", "addressr").phrases(),
        address("公司地址", "addressc").phrases(),
        address("工廠地址", "addresss").phrases(),

        section("交易條件"),
        options("加  值  稅", "taxmark", {"外加", "內含", "免稅"}, 1).span(7),
        options("付款方式", "paytype", {"貨到", "月結"}, 1).span(5),
        number("折 數 %", "discrate"),
        number("票期", "payday").between(0, 999).note("天"),
        number("結  帳  日", "debtday").between(0, 31),
    };
}

// The list of hits for supsfmt. It isn't registered as a window of its own, and unlike seeksup it
// names no view to read from.
const PickerSpec found{
    .name = "looksup",
    .title = "廠商資料瀏覽視窗",
    .key = "supno",
    .columns = {{"廠商代號", "supno", 10},
                {"廠  商  名  稱", "supname", 24},
                {"電      話", "tel1", 14},
                {"統一編號", "idno", 10},
                {"公  司  地  址", "addressc", 36}},
    .touch = PickerSpec::Double,
    .cancel = PickerSpec::AnswersNothing,
};
}

/// 廠商: who delivers. Deleting one leaves its purchases as they are.
void addSupplierWindows(WindowTable &windows) {
    // A new record starts with today's date from the shop's clock, not from the system's directly.
    // The date field isn't read-only, so the user can still change it.
    addRecordWindow(windows,
                    {
                        .name = "sup",
                        .title = "廠商基本資料管理系統",
                        .table = "sup",
                        .key = "supno",
                        .fields = fields(),
                        .list = {{"廠商代號", "supno", 10}, {"廠商名稱", "supname", 17}},
                        .query = "supsfmt",
                        .keyMissing = "S廠商代號未輸入",
                        .keypad = KeypadSpec{},
                        .start = "supname",
                        .buttons = {mailButton("廠商", "supno", "supname"), messageButton()},
                        .fresh = [](RecordWindow &window,
                                    Row &supplier) { supplier.set("datadate", window.shop().clock.today()); },
                        .adjustment = {"廠商資料建立系統調整劃面"},
                    });
    // Offers four of the supplier's fields to search by. The code goes through lookup() on sup,
    // where the record window has it as the key.
    addQueryDialog(windows, {
                                .name = "supsfmt",
                                .title = "廠商查詢視窗",
                                .table = "sup",
                                .key = "supno",
                                .fields = {lookup("廠商代號", "supno", "seeksup", "sup"),
                                           text("電        話", "tel1"), text("廠商名稱", "supname").span(12),
                                           address("公司地址", "addressc").phrases()},
                                .hits = found,
                                .script = "stdforms",
                            });
    // The purchase reports also name this picker for both ends of their supplier ranges. It reads
    // the view sup_sv and not the table, so a column shown here must exist in that view.
    addPicker(windows, {
                           .name = "seeksup",
                           .title = "廠商選擇視窗",
                           .key = "supno",
                           .columns = {{"廠商代號", "supno", 12}, {"廠商名稱", "supname", 40}},
                           .view = "sup_sv",
                       });
}
