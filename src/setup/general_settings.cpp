/*
 * Builds two settings windows: general parameters with number series and price names, and the
 * company's heading data. Many values here are addressed by a Named string instead of a Setting,
 * so a misspelt name is not caught when compiling. The form colour takes a path of its own:
 * chooseColour writes it to the draft, and after saving the theme is given the colour then in
 * force.
 */
#include "framework/widgets/form_colour.h"
#include "framework/widgets/theme.h"
#include "setup/settings_controls.h"
#include "setup/window_list.h"
#include <QColorDialog>

using namespace control;
using S = Setting;

namespace {
void chooseColour(const Desk &desk, Settings &draft) {
    const QColor inForce = formColour(desk.shop.settings);
    // Has to come before getColor, because the dialog shows the custom colours as they stand when
    // it opens.
    QColorDialog::setCustomColor(0, theme::usualGround()); // offers the way back to the usual colour
    const QColor chosen = QColorDialog::getColor(inForce, desk.parent, "背景顏色");
    // A cancelled dialog returns an invalid colour. The draft then goes back to the colour in
    // force, which also drops a colour picked earlier but not yet saved.
    if (chosen.isValid())
        setFormColour(draft, chosen);
    else
        draft.setNamed("formrgb", desk.shop.settings.named("formrgb"));
}

// The captions of the decimals start at 0 without gaps, so the stored position equals the number
// of places: choosing "2" stores 2. The colour row names no setting itself, as its button writes
// the value.
SettingsPage generalPage() {
    constexpr int pathWidth = 250;
    return {.title = "一般設定",
            .rows = {
                {"[01]日期型態", {options(S::date_format, {"台灣年", "月日年", "年月日", "日月年"})}},
                {"[02]背景顏色", {colourSample("背   景"), button("更改顏色", chooseColour)}},
                {"[03]暫存目錄", {folderName(Named{"temppath", pathWidth})}},
                {"[04]數量小數", {options(S::sys_qty_decimals, {"0", "1", "2", "3"}), words("位(0..3)")}},
                {"[05]單價小數", {options(S::sys_price_decimals, {"0", "1", "2"}), words("位(0..2)")}},
                {"[06]總價小數", {options(S::sys_amount_decimals, {"0", "1", "2"}), words("位(0..2)")}},
                {"[07]備份磁碟", {box(Named{"bkdisk", 30}), words("[請留空白,改填備份目錄 ]")}},
                {"備份目錄", {folderName(Named{"bkdir", pathWidth}), words("[例如 NV_BACK ]")}},
                {"[08]異動記錄", {options(S::log_change_log, {"不使用", "啟動記錄"})}},
                {"[09]操作鍵盤採", {options(S::kbd_onscreen_program, {"Osk", "Tabtip", "自訂"})}},
                {"[10]自訂功能啟動", {box(S::sys_custom_feature), words("(專案設計適用)")}},
            }};
}

SettingsPage numbersPage() {
    return {.title = "單號設定",
            .rows = {
                {"[01]銷貨單號", {options(S::num_sales_mode, {"流水號", "自定", "年月日", "年月"})}},
                seriesRow(S::num_sales_prefix, {"seqno", "outseqno"}),
                {"[02]發票設定序號", {options(S::num_inv_roll_mode, {"流水號", "自行輸入"})}},
                seriesRow(S::num_inv_roll_prefix, {"seqno", "recpseqno"}),
            }};
}

// The counter settings have a function of the same name; the unnamed namespace in both keeps them
// apart.
SettingsPage workingPage() {
    return {.title = "操作設定",
            .rows = {{"[01]盤商價名稱",
                      {words("(1)"), box(S::price_level1_name), words("(2)"), box(S::price_level2_name),
                       words("(3)"), box(S::price_level3_name), words("(4)"), box(S::price_level4_name),
                       words("(5)"), box(S::price_level5_name), words("(一個中文字或2個英文字)")}}}};
}
}

void addGeneralSettings(WindowTable &windows) {
    addSettingsWindow(windows,
                      {
                          .name = "setmark",
                          .title = "一般參數設定處理",
                          .pages = {generalPage(), numbersPage(), workingPage()},
                          .logs = SettingsSpec::Saving,
                          .saving =
                              [](const Desk &, Settings &settings) {
                                  // These two have no control on the pages above; each save in
                                  // this window puts them back to 0, whatever they held before.
                                  settings.set(S::rpt_export_type, '0');
                                  settings.set(S::rpt_export_spare, '0');
                              },
                          .saved = [](const Shop &shop) { theme::setGround(formColour(shop.settings)); },
                      });
    // The second line of the English address has an empty caption and its own name, eaddress2. The
    // value named ip holds the company's web address, going by its caption. This window sets no
    // saving hook, so the fields are not checked here.
    addSettingsWindow(windows, {
                                   .name = "settitle",
                                   .title = "公司抬頭設定",
                                   .script = "stdforms",
                                   .pages = {{.title = "",
                                              .rows = {{"公司名稱", {box(Named{"title", 60})}},
                                                       {"公司地址", {box(Named{"address", 70})}},
                                                       {"英文名稱", {box(Named{"etitle", 70})}},
                                                       {"英文地址", {box(Named{"eaddress1", 70})}},
                                                       {"", {box(Named{"eaddress2", 70})}},
                                                       {"公司電話", {box(Named{"tel", 30})}},
                                                       {"傳真", {box(Named{"fax", 30})}},
                                                       {"電子信箱", {box(Named{"mail", 70})}},
                                                       {"公司網址", {box(Named{"ip", 70})}}}}},
                                   .done = "S更新完成",
                                   .cancel = "放棄",
                               });
}
