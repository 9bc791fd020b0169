/*
 * Registers the record window for shifts on the table possch, two pickers and a query dialog. The
 * code schno is read-only in the form and is filled in by numberShift during the save. Before
 * that, requireOwnName refuses a name whose kept beginning equals that of another shift. The
 * picker seekpossch is keyed by the name, while seekpossch2 and the query's hits are keyed by the
 * code.
 */
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"
#include "trade/sale/sale.h"

using namespace field;

namespace {
/// Sales keep only the beginning of the name, by which all reports tell the shifts apart.
void requireOwnName(Store &store, const Row &shift) {
    // Both sides are cut and trimmed in the same way, so names that differ only after the kept
    // part count as equal.
    const auto kept = [](const Row &each) { return keptOfShift(each["schname"].text()).trimmed(); };
    // Blank names are not compared, so they never clash with each other.
    if (kept(shift).isEmpty()) return;
    // The stored row of the shift itself is among those read and is skipped by its schno;
    // otherwise a renamed shift could clash with its own old name.
    for (const Row &other : store.read("SELECT * FROM possch ORDER BY schno"))
        if (other["schno"] != shift["schno"] && kept(other) == kept(shift))
            throw Refusal("S 班別名稱的前五個中文字不可與「" + other["schname"].text() +
                          "」相同,否則報表會將兩班合在一起");
}

/// Shifts number themselves. Called inside the save, so that two stations never give the same number.
void numberShift(RecordWindow &window, const Row &before, Row &shift, Rows &) {
    Store &store = window.shop().store;
    // The name is checked only for a new or renamed shift. A change of the hours alone goes
    // through even if older names clash.
    if (!before || before["schname"] != shift["schname"]) requireOwnName(store, shift);
    // An existing shift keeps its code.
    if (before) return;
    // Counting starts from the highest code and steps past any that is in use. If 000007 is the
    // highest, 000008 is tried first, and 000009 if that one is already there.
    qint64 number = Decimal::leading(store.readValue("SELECT max(schno) FROM possch").text()).whole();
    QString code;
    do code = QString("%1").arg(++number, 6, 10, QChar('0'));
    while (store.find("possch", "schno", code));
    shift.set("schno", code);
}
}

/// 班別: everywhere else a shift is known by its name.
void addShiftMaster(WindowTable &windows, const KeypadSpec &keys) {
    // Shared by the picker seekpossch and the hits of the query; the numbered picker puts the code
    // in front of the same columns.
    const std::vector<ListColumn> hours{
        {"班別名稱", "schname", 20}, {"開始時間", "scbdate", 12}, {"結束時間", "scedate", 12}};
    addRecordWindow(windows, {
                                 .name = "possch",
                                 .title = "班別資料建立系統",
                                 .table = "possch",
                                 .key = "schno",
                                 .fields = {section("基本資料"), key("班別代號", "schno").readOnly(),
                                            text("班別名稱", "schname").opens("seekpossch").keeping(),
                                            text("開始時間", "scbdate"), text("結束時間", "scedate")},
                                 .list = {{"班別代號", "schno", 9}, {"班別名稱", "schname", 12}},
                                 .query = "posschsfmt",
                                 .keypad = keys,
                                 .inSave = numberShift,
                                 .adjustment = {"班別資料建立系統調整劃面"},
                             });
    // Keyed by the name, because the name field of the record window and the one of the query open
    // it to fill in a name.
    addPicker(windows, {
                           .name = "seekpossch",
                           .title = "班別選擇視窗",
                           .key = "schname",
                           .columns = hours,
                           .rows =
                               [](const Desk &desk, const Values &) {
                                   return desk.shop.store.read("SELECT * FROM possch ORDER BY schname");
                               },
                           .touch = PickerSpec::KeyCell,
                           .script = "stdforms",
                       });
    // A copy, since the plain columns are needed again for the hits below.
    std::vector<ListColumn> numbered = hours;
    numbered.insert(numbered.begin(), {"班別代號", "schno"});
    addPicker(windows,
              {.name = "seekpossch2",
               .title = "班別選擇視窗",
               .key = "schno",
               .columns = numbered,
               .rows = [](const Desk &desk, const Values &) { return desk.shop.store.view("possch_sv", ""); },
               .touch = PickerSpec::KeyCell});
    // The typed text only has to match the beginning of the name. The hits are keyed by schno like
    // the record window, as the name is not its key.
    addQueryDialog(windows,
                   {
                       .name = "posschsfmt",
                       .title = "班別查詢視窗",
                       .table = "possch",
                       .key = "schno",
                       .fields = {text("班別名稱", "schname").opens("seekpossch").keeping().span(12)},
                       .tests = {{"schname", QuerySpec::Begins}},
                       .hits = {.name = "lookpossch",
                                .title = "班別選擇視窗",
                                .key = "schno",
                                .columns = hours,
                                .touch = PickerSpec::KeyCell,
                                .script = "stdforms"},
                       .blankFindsAll = false,
                       .script = "stdforms",
                   });
}
