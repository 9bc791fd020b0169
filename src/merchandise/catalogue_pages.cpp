/*
 * Registers the editor for catalogue pages, its query dialog and its picker, all on the key thno.
 * They find each other by window name: the key field and the dialog's only field open seekposgset,
 * and the editor names posgsfmt as its query. A new name for one of them has to be changed in each
 * of these places.
 */
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"

using namespace field;

/// The 24 tiles of a page, in eight rows of three.
static std::vector<FormField> fields() {
    std::vector<FormField> all{section("基本資料"), key("設定編號", "thno").opens("seekposgset").span(4),
                               text("設定名稱", "thname").span(5), text("排　　序", "tindex").span(3),
                               section("商品")};
    for (int slot = 0; slot < 24; ++slot) {
        // The reference holds only until the next emplace_back, which may move the vector, so
        // caption and column are set at once.
        FormField &tile = all.emplace_back(lookup("", "", "seekgood", "goods", "goodno").span(4));
        // Row and place both count from 1: slot 7 gives 7 / 3 + 1 = 3 and 7 % 3 + 1 = 2, so [3-2].
        tile.caption = QString("[%1-%2]商品").arg(slot / 3 + 1).arg(slot % 3 + 1);
        // Columns count straight on across the rows: slot 7 is goodno8, and the last slot, 23, is
        // goodno24.
        tile.column = "goodno" + std::to_string(slot + 1);
    }
    return all;
}

/// 商品目錄: the pages of goods tiles on the sales screen.
void addCataloguePages(WindowTable &windows) {
    addRecordWindow(windows, {
                                 .name = "posgset",
                                 .title = "商品目錄設定",
                                 .table = "posgset",
                                 .key = "thno",
                                 .fields = fields(),
                                 .list = {{"設定編號", "thno", 10}, {"設定名稱", "thname", 12}},
                                 .query = "posgsfmt",
                                 .keyMissing = "S設定編號未輸入",
                                 .keypad = KeypadSpec{.target = KeypadSpec::Focus},
                                 .start = "thname",
                                 .adjustment = {"商品目錄設定系統調整劃面"},
                             });
    addQueryDialog(windows, {
                                .name = "posgsfmt",
                                .title = "商品目錄查詢視窗",
                                .table = "posgset",
                                .key = "thno",
                                .fields = {lookup("設定編號", "thno", "seekposgset", "posgset").span(12)},
                            });
    addPicker(windows,
              {
                  .name = "seekposgset",
                  .title = "商品目錄設定選擇視窗",
                  .key = "thno",
                  .columns = {{"設定編號", "thno", 12}, {"設定名稱", "thname", 22}, {"排序", "tindex", 6}},
                  .view = "posgset_sv",
                  .touch = PickerSpec::KeyAndName,
              });
}
