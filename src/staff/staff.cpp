/*
 * Registers the record window for staff on the table sales, the enlarged view of a photo, a query
 * dialog and the picker of staff members. The windows find each other by name: the code fields
 * open seeksales and the photo field opens photospg. Accounts and the attendance report open the
 * same picker, so its name and its key matter beyond the staff window.
 */
#include "framework/kinds/picture_window.h"
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"

using namespace field;

/// 員工: whoever sells, buys, counts stock or signs in is one of these.
void addStaffMaster(WindowTable &windows, const KeypadSpec &keys) {
    // Other code reads these columns by name: accounts take salesname and tel1, and the attendance
    // list takes salesname, each by salesno. Renaming a column or changing its meaning here
    // affects them too.
    addRecordWindow(
        windows,
        {
            .name = "sales",
            .title = "員工資料建立系統",
            .table = "sales",
            .key = "salesno",
            .fields = {section("基本資料"), key("員工代號", "salesno").opens("seeksales").keeping(),
                       text("員工名稱", "salesname"), text("身分證號", "idno"),
                       options("性　　別", "sex", {"男", "女"}, 1).span(6), date("出生日期", "birthdate"),
                       date("到職日期", "startdate"), date("建檔日期", "datadate"),

                       section("聯絡方式"), text("連絡電話", "tel1"), text("行動電話", "mobtel"),
                       text("電子信箱", "email").span(12), field::address("地        址", "address"),

                       section("照片檔名"), picture("", "photopath").opens("photospg")},
            .list = {{"員工代號", "salesno", 9}, {"員工名稱", "salesname", 10}},
            .query = "salessfmt",
            .keyMissing = "S業務代號為輸入",
            .keypad = keys,
            .start = "salesname",
            .adjustment = {"員工資料建立系統調整劃面"},
        });
    // The name has to be the one that the photopath field opens.
    addPictureWindow(windows, "photospg", "圖片放大檢視視窗", 40, true);
    addQueryDialog(windows, {
                                .name = "salessfmt",
                                .title = "員工查詢視窗",
                                .table = "sales",
                                .key = "salesno",
                                .fields = {text("員工代號", "salesno").opens("seeksales").keeping().span(12)},
                                .script = "stdforms",
                            });
    // The key is salesno, so whoever opens this picker gets a staff code; a new account uses it
    // directly as its logno.
    addPicker(windows, {
                           .name = "seeksales",
                           .title = "員工選擇視窗",
                           .key = "salesno",
                           .columns = {{"員工代號", "salesno", 12},
                                       {"員工名稱", "salesname", 16},
                                       {"到職日期", "startdate", 12}},
                           .rows =
                               [](const Desk &desk, const Values &) {
                                   // No condition is applied, so everybody in the table is
                                   // offered, in the order of the codes.
                                   return desk.shop.store.read("SELECT * FROM sales ORDER BY salesno");
                               },
                           .script = "stdforms",
                       });
}
