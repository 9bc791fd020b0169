/*
 * Registers the record window for a single serial number and the menu that leads to it. Names and
 * telephones of goods, supplier and customer are not typed: showNames looks them up from the codes
 * in the draft. When a purchase or sale opens the window, openedBy recognises it by its arguments,
 * preset copies them into a fresh record, and the batch buttons pass the document's number on.
 */
#include "framework/forms/field_extras.h"
#include "framework/kinds/help_buttons.h"
#include "framework/kinds/module_menu.h"
#include "trade/goods/serials.h"

using namespace field;

namespace {
// Each read-only field here has its entry in the table inside showNames, which fills it by name.
// Renaming one means changing both places.
std::vector<FormField> fields() {
    return {
        section("商品"),
        key("商品序號", "sno").opens("seekpdsn").span(12),
        lookup("商品代號", "goodno", "seekgood", "goods"),
        text("商品名稱", "goodname").readOnly(),
        date("建檔日期", "datadate"),
        date("保固止日", "wddate"),
        memo("備        註", "rem").phrases(),

        section("入庫"),
        lookup("廠商代號", "supno", "seeksup", "sup").searches("supsfmt"),
        text("廠商名稱", "supname").readOnly(),
        text("入庫單號", "itradeno").phrases(),
        date("入庫日期", "indate"),
        text("廠商電話", "suptel").readOnly(),

        section("出庫"),
        lookup("客戶代號", "ctmno", "seekctm", "ctm").searches("ctmsfmt"),
        text("客戶名稱", "ctmname").readOnly(),
        text("出庫單號", "otradeno").phrases(),
        date("出庫日期", "outdate"),
        text("客戶電話", "ctmtel").readOnly(),
        memo("出庫說明", "chgmemo").phrases(),
    };
}

void showNames(RecordWindow &window) {
    // `shown` is the field of the form and `field` the column it is read from. They differ for the
    // telephones: `suptel` and `ctmtel` both come from a column `tel1`, one in `sup`, the other in
    // `ctm`.
    const struct {
        const char *shown, *table, *field, *code;
    } names[] = {{"goodname", "goods", "goodname", "goodno"},
                 {"supname", "sup", "supname", "supno"},
                 {"suptel", "sup", "tel1", "supno"},
                 {"ctmname", "ctm", "ctmname", "ctmno"},
                 {"ctmtel", "ctm", "tel1", "ctmno"}};
    // Taken once before the loop, so the five lookups work from the same codes. An unsaved change
    // of a code counts, as the draft is used and not the stored record.
    const Row unit = window.draft();
    for (const auto &[shown, table, field, code] : names)
        window.form().setValue(shown, lookedUp(table, field, code)(window.shop(), unit));
}

/// A document opens the window with its party, number, date and kind. nullptr when none did.
const SerialLink *openedBy(const RecordWindow &window) {
    // The count is tested before the fourth argument is read. Any other number of arguments gives
    // an empty kind, which matches neither word. The result points at one of the two shared links,
    // so callers can compare addresses.
    const QString kind = window.arguments().size() == 4 ? window.arguments()[3].text() : QString();
    return kind == "進貨" ? &byPurchase : kind == "銷貨" ? &bySale : nullptr;
}

void preset(RecordWindow &window, Row &unit) {
    unit.set("datadate", window.shop().clock.today());
    // The link names the fields to fill, so one body serves both kinds: party, number and date
    // land in the fields of byPurchase for 進貨 and in those of bySale for 銷貨.
    if (const SerialLink *link = openedBy(window)) {
        unit.set(link->party, window.arguments()[0].text().trimmed());
        unit.set(link->number, window.arguments()[1].text().trimmed());
        unit.set(link->date, window.arguments()[2].date());
    }
}

RecordButton batch(const char *window, const char *caption, const SerialLink &link) {
    // Keeps the pointer and the reference, not copies, so the name and the link passed in must
    // outlive the button. Both calls below pass a literal and a shared link.
    const auto open = [window, &link](RecordWindow &master) {
        // The number goes along only when the document's kind fits the button. Opened by a
        // purchase, 整批進貨 starts with that purchase's number and 整批銷貨 with an empty one.
        master.desk().open(window, {openedBy(master) == &link ? master.arguments()[1] : Value("")});
        // The batch may have stored serial numbers meanwhile, so the window is brought up to date
        // once it closes.
        master.refresh();
    };
    return {window, caption, open, RecordButton::Browsing};
}

std::vector<RecordButton> buttons() {
    std::vector<RecordButton> all{batch("inpsnadd", "整批進貨", byPurchase),
                                  batch("outpsnadd", "整批銷貨", bySale)};
    std::ranges::copy(helpButtons(), std::back_inserter(all));
    return all;
}
}

/// 產品序號: one record for each unit, from its purchase to its sale and the end of its warranty.
void addSerialRegister(WindowTable &windows) {
    // showNames hangs on `.adding`, `.shown` and `.filled`, so the names follow the codes in each
    // of these cases. It isn't told which field was filled and sets all five names anew. The
    // window names given for query and browsing must match those registered in serial_pickers.cpp.
    addRecordWindow(
        windows,
        {
            .name = "pdsn",
            .title = "產品序號建立管理系統",
            .table = "pdsn",
            .key = "sno",
            .fields = fields(),
            .list = {{"商品序號", "sno", 13}, {"商品代號", "goodno", 9}},
            .query = "pdsnsfmt",
            .print = "ppdsn",
            .browse = "lookpdsnbrs",
            .keyMissing = "W序號不可為空白",
            .buttons = buttons(),
            .opened =
                [](RecordWindow &window) { offerToday(window.form(), window.shop().clock, "datadate"); },
            .fresh = preset,
            .adding = showNames,
            .shown = [](RecordWindow &window, const Row &) { showNames(window); },
            .filled = [](RecordWindow &window, const std::string &) { showNames(window); },
        });
    // The entries refer to windows by name: `pdsn` is registered above, `pdaysn` and `pdsnqty` in
    // serial_reports.cpp.
    addModuleMenu(windows, {.name = "pdsnmodule",
                            .title = "序號精靈功能選擇視窗",
                            .entries = {settingsEntry("序號精靈參數設定", "序號精靈"),
                                        {"序號資料建立系統", "pdsn"},
                                        {"貨品序號明細報表", "pdaysn"},
                                        {"貨品序號庫存報表", "pdsnqty"}}});
}
