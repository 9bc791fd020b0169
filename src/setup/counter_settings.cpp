/*
 * Builds the settings window of the counter: three pages whose rows tie captions and controls to
 * settings or to columns of the company table. addCounterSettings registers the window together
 * with its hooks. The opening hook provides a company row for the fields bound to that table; the
 * saving hook first adjusts the settings handed to it and then reports codes that no table holds.
 * Choices are stored by position, counted from 0, so the order of captions in an options list is
 * part of the data: moving one changes what saved values mean.
 */
#include "setup/settings_controls.h"
#include "setup/window_list.h"

using namespace control;
using S = Setting;

namespace {
// The pattern admits at most two digits, then a point with at most one decimal: 5, 12.5 and an
// empty field fit, 100 and 7.25 do not.
SettingControl percent(Setting setting) { return box(setting).only(R"(\d{0,2}(\.\d?)?)"); }
// Binds the box to a column of the company table instead of a Setting, so these fields rely on the
// row that addFirstCompany provides.
SettingControl company(const char *column) { return box(Stored{"company", column, "titleno"}); }

std::optional<QString> appendAddress(const Desk &desk, const QString &now, Settings &) {
    const auto composed = desk.open("getaddr");
    // The picked address goes behind the text already in the field, so picking twice joins both.
    // Without an answer from the window nothing is returned, which is not the same as an empty
    // text.
    return composed ? std::optional(now + composed->text().trimmed()) : std::nullopt;
}

// Column names are plain strings that the compiler cannot check, so addresss keeps its three s
// here. The petty cash pattern takes whole numbers with an optional minus: -500 fits, 12.5 does
// not.
SettingsPage counterPage() {
    const SettingControl ofGoods = words("(貨品建立)");
    return {.title = "前檯設定",
            .rows = {
                heading("門市資料"),
                {"門市編號", {company("titleno"), words("統一編號"), company("idno")}},
                {"門市名稱", {company("titlename")}},
                {"門市地址", {company("addresss").chosenBy(appendAddress, "按此鈕將出現地址輸入法")}},
                {"門市電話", {company("tel1"), words("零  用  金"), company("pettycash").only(R"(-?\d*)")}},
                heading("稅金與發票"),
                {"稅　　別", {options(S::tax_default_kind, {"外加", "內含", "免稅"})}},
                {"稅率", {percent(S::tax_rate), words("％"), tick(S::tax_per_item, "稅金計算依貨品設定")}},
                {"目前單號", {box(S::inv_current_roll)}},
                {"發票購買設定是否\n採外加內含合併開立", {options(S::inv_shared_track, {"否", "是"})}},
                heading("服務費"),
                {"服務費百分比",
                 {percent(S::pos_service_charge_pct), words("％"),
                  tick(S::pos_service_charge, "是否啟用服務費")}},
                {"方式採", {options(S::pos_service_charge_rounding, {"一切捨去", "四捨五入", "一切進位"})}},
                {"服務費代號", {box(S::pos_service_charge_goods), words("(需在貨品檔中建立)")}},
                heading("預設代號"),
                {"零售客戶", {box(S::ctm_walkin_code).withZeros()}},
                {"免稅折扣代碼", {box(S::pos_discount_goods_tax_free), ofGoods}},
                {"零稅折扣代碼", {box(S::pos_discount_goods_zero_rated), ofGoods}},
                {"應稅折扣代碼", {box(S::pos_discount_goods_taxable), ofGoods}},
            }};
}

// A row with an empty caption carries on the item above it, as keys four to six do for [14]. The
// catalogue choice stores 0 for 18 goods and 1 for 24, not the number itself. A quantity window
// chosen at [06] is switched off again on saving if [17] turns the quick input on.
SettingsPage workingPage() {
    return {.title = "操作設定",
            .rows = {
                {"[01]前檯結帳其它名稱",
                 {words("(一)"), box(S::pos_other_pay1_name), words("(二)"), box(S::pos_other_pay2_name),
                  words("(三)"), box(S::pos_other_pay3_name)}},
                {"[02]前檯操作時需驗證密碼時採",
                 {options(S::staff_verify_password, {"驗證帳號", "驗證帳號+密碼"})}},
                noYes("[03]前檯點選商品功能是否顯示價格", S::pos_tile_show_price),
                {"[04]庫別代號", {box(S::pos_default_store), words("(庫別建立)")}},
                {"[05]折扣代碼", {box(S::pos_discount_goods), words("(貨品建立)")}},
                {"[05]前台銷售價格預設",
                 {options(S::price_default_mode, {"標準售價", "盤商價", "貨品折數", "客戶折數"})}},
                noYes("[06]輸入品項時是否開修改數量視窗", S::pos_qty_window),
                noYes("[07]點選商品時,相同商品是否累計", S::pos_accumulate_same),
                {"[08]結帳發票預設", {options(S::pos_invoice_default, {"列印", "不列印"})}},
                {"[09]前台不列發票預設稅別", {options(S::pos_noinvoice_tax, {"零稅", "依參數"})}},
                noYes("[10]前台送單時是否列印服務費", S::pos_slip_service_charge),
                yesNo("[11]前台出現商品快捷(PLU)鍵", S::pos_plu_bar),
                yesNo("[12]前台是否出現快捷鍵文字", S::pos_key_captions),
                {"[13]前台銷售成本採", {options(S::pos_cost_basis, {"移動加權平均", "標準成本"})}},
                {"[14]數字鍵盤自訂按鍵設定",
                 {words("(一)"), box(S::kbd_keypad_key1), words("(二)"), box(S::kbd_keypad_key2),
                  words("(三)"), box(S::kbd_keypad_key3)}},
                {"",
                 {words("(四)"), box(S::kbd_keypad_key4), words("(五)"), box(S::kbd_keypad_key5),
                  words("(六)"), box(S::kbd_keypad_key6)}},
                {"[15] 前台送單列印報表",
                 {options(S::prt_slip_format, {"預設", "銷貨單"}), layoutButton({"rpoutfmtgm"})}},
                noYes("[16]明細是否輸入備註", S::pos_line_remark),
                {"[17]快速輸入是否啟動", {options(S::pos_quick_input, {"否", "是", "前台自動開啟"})}},
                {"[18]快速輸入預設貨品",
                 {box(S::pos_quick_goods), words("(最長20個字元，需在商品檔建基本資料)")}},
                {"[19] 前台商品目錄每頁呈現商品數", {options(S::pos_catalogue_24, {"18", "24"})}},
                {"[20]發票開立總目貨號", {box(S::inv_total_goods)}},
                noYes("[21]二聯發票格式是否列發票金額", S::inv_two_part_amount),
                noYes("[22] 前台速查/客修是否檢查有效止日", S::ctm_check_expiry),
                noYes("[23]統編輸入是否檢查正確性", S::ctm_check_taxid),
                {"[24]前台數量修改視窗開啟方式", {options(S::pos_qty_window_mode, {"預設", "視窗"})}},
            }};
}

// The ticks work in reverse to the usual sense: a ticked way of paying is one to be taken away.
SettingsPage checkoutPage() {
    return {.title = "結帳設定",
            .rows = {
                {"[01]前台付款方式取消設定", {box(S::pos_pay_off_enabled), words("(!表啟動)")}},
                {"選擇取消付款方式",
                 {tick(S::pos_pay_off_cash, "收現"), tick(S::pos_pay_off_allowance, "折讓"),
                  tick(S::pos_pay_off_voucher, "禮券"), tick(S::pos_pay_off_prepaid_card, "預付卡"),
                  tick(S::pos_pay_off_card, "刷卡")}},
                {"",
                 {tick(S::pos_pay_off_other1, "其它一"), tick(S::pos_pay_off_other2, "其它二"),
                  tick(S::pos_pay_off_other3, "其它三"), tick(S::pos_pay_off_charge, "簽帳金額")}},
                yesNo("[02]收據單據是否加總同貨品同單價", S::prt_receipt_merge_lines),
            }};
}

void addFirstCompany(Shop &shop) {
    Store &store = shop.store;
    const auto isThere = [&] { return bool(store.readOne("SELECT id FROM company LIMIT 1")); };
    // Once a company exists, opening the window ends here and writes nothing.
    if (isThere()) return;
    // Looks again inside the write, so that a row added by someone else since the first look does
    // not get a second one beside it.
    store.write([&] {
        if (!isThere()) store.insert("company", store.blank("company"));
    });
}

/// A mistyped code is kept but told: sales would leave a warehouse that no count looks at.
void tellUnknownCodes(const Desk &desk, const Settings &settings) {
    // Each entry pairs a setting with the table and key column where its code has to be found. A
    // further code to check needs only a further line here.
    const struct {
        const char *caption;
        Setting setting;
        const char *table, *key;
    } codes[] = {{"庫別代號", S::pos_default_store, "stock", "stno"},
                 {"零售客戶", S::ctm_walkin_code, "ctm", "ctmno"},
                 {"折扣代碼", S::pos_discount_goods, "goods", "goodno"},
                 {"快速輸入預設貨品", S::pos_quick_goods, "goods", "goodno"}};
    Store &store = desk.shop.store;
    QStringList unknown;
    for (const auto &[caption, setting, table, key] : codes) {
        const QString code = settings.text(setting);
        // An empty code means not set and is passed over. A walk-in code C01 that ctm lacks adds
        // "零售客戶 C01" to the list.
        if (!code.isEmpty() && !store.find(table, key, code)) unknown << QString(caption) + ' ' + code;
    }
    // The warehouse is the one code that is also reported when blank, but only if the shop has
    // warehouses to choose from.
    if (settings.text(S::pos_default_store).isEmpty() && store.readOne("SELECT id FROM stock LIMIT 1"))
        unknown << "庫別代號 (空白)";
    // All findings go into one message, and nothing is thrown or changed, so this check does not
    // hold up the save.
    if (!unknown.isEmpty())
        desk.shop.messages.msgbox("W下列代號不在檔內,請檢查(英文大小寫不同):\n" + unknown.join('\n'));
}

/// Switches the quantity window off where the quick input is on, which has its own quantity.
void dropQuantityWindow(Settings &settings) {
    // The values are positions in the choice at [17]: 1 is yes and 2 opens by itself at the
    // counter. Both count as on; 0 leaves the quantity window as the user set it.
    if (settings.is(S::pos_quick_input, '1') || settings.is(S::pos_quick_input, '2'))
        settings.set(S::pos_qty_window, false);
}
}

void addCounterSettings(WindowTable &windows) {
    addSettingsWindow(windows, {
                                   .name = "setpsmark",
                                   .title = "前檯參數設定處理",
                                   .script = "settsmark",
                                   .pages = {counterPage(), workingPage(), checkoutPage()},
                                   .logs = SettingsSpec::Saving,
                                   .opening = addFirstCompany,
                                   .saving =
                                       [](const Desk &desk, Settings &settings) {
                                           dropQuantityWindow(settings);
                                           // Looks up the codes in the settings handed to this
                                           // hook, not in desk.shop.settings.
                                           tellUnknownCodes(desk, settings);
                                           tellZeroRated(desk, settings);
                                       },
                               });
}
