/*
 * Describes the pages of the advanced settings window as data and registers the window as
 * `advmark`. Helpers make the rows that recur, page functions join them with controls tied to a
 * Setting or a Named value, and `addAdvancedSettings` lists the pages in their fixed order. While
 * the window is open, edits go to a draft, which conditions, follow-ups and buttons can read or
 * change. On saving, a hook checks the new settings while `desk.shop.settings` still holds the old
 * ones: it can refuse, correct a value or just tell the user something.
 */
#include "core/accounts.h"
#include "devices/server_link.h"
#include "framework/adjust/adjust.h"
#include "framework/scripts/script.h"
#include "setup/settings_controls.h"
#include "setup/sms_balance.h"
#include "setup/window_list.h"
#include "trade/invoice/invoice_plan.h"

// One page for each module. Menus open a page by its number, so their order in addAdvancedSettings stays.

using namespace control;
using S = Setting;

namespace {
// Headings under which the pages are grouped. A page names its group itself, so pages of one group
// need not stand next to each other in the list.
constexpr char customers[] = "客戶", devices[] = "設備", goods[] = "商品與庫存", selling[] = "銷售",
               exchange[] = "資料傳輸";

// A choice is stored as its position, counted from 0: 不使用 is 0 and 啟動 is 1. Captions in any
// `options` list can be reworded, but moving them or putting one in between gives another meaning
// to settings already stored.
SettingRow used(const QString &caption, Setting module) {
    return {caption, {options(module, {"不使用", "啟動"})}};
}
// Same positions as in `used`, only with another word for off.
SettingRow started(const QString &caption, Setting module) {
    return {caption, {options(module, {"不啟動", "啟動"})}};
}
// Positions 0 and 1 mean the same in both lists, a running number and one typed by the user. The
// date forms at 2 and 3 are offered only to modules that ask for them, here caller records and
// purchases.
SettingRow numbering(const QString &caption, Setting mode, bool alsoByDate = false) {
    return {caption,
            {alsoByDate ? options(mode, {"流水號", "自定", "年月日", "年月"})
                        : options(mode, {"流水號", "自行輸入"})}};
}
// Purchases and stocktaking both show this row with their own number in front, but it is one
// setting: a change made for one holds for the other.
SettingRow goodsMatching(const QString &number) {
    return {number + "單據明細輸入時,貨品比對的方式",
            {options(S::goods_match_mode, {"標準", "依貨品條碼編號"})}};
}
/// Where a piece stands in a line or a barcode.
SettingRow piece(const QString &caption, Setting chosen, Setting start, Setting length) {
    // The tick says whether the piece is used at all; start and length say where it is cut out.
    // `countImport` adds one more box behind these, so new controls here also shift that row.
    return {caption,
            {tick(chosen, "選擇"), words("起始位置"), box(start), words("擷取字元個數"), box(length)}};
}
// Position 0 replaces, 1 ignores. Upload, download and both directions of the folder transfer use
// this row, each with a setting of its own.
SettingRow replacing(const QString &caption, Setting mode) {
    return {caption, {options(mode, {"取代", "忽略"})}};
}

// Customers

SettingsPage mail() {
    // The host, account and password are Named values, found by their text instead of a Setting.
    // Code that reads them has to use exactly the same name, as `checkEInvoices` does with
    // `cpyaeskey`.
    return {"郵件精靈",
            customers,
            {used("[01]郵件精靈", S::mail_enabled),
             noYes("[02]發送郵件出現郵件視窗", S::mail_show_dialog),
             heading("不出現郵件視窗時使用的郵件主機"),
             {"郵件主機", {box(Named{"smtphost", 100}), words("(主機名稱 或 主機名稱:連接埠)")}},
             {"郵件帳號", {box(Named{"smtpacc", 100})}},
             {"郵件密碼", {secret(Named{"smtppwd", 100})}}}};
}

// The balance button leaves the draft aside and asks with the stored settings, as the words beside
// it tell the user. A newly typed account therefore has to be saved before its balance can be
// asked for.
SettingsPage textMessages() {
    const SettingControl twenty = words("最長輸入20碼英數字");
    return {"簡訊精靈",
            customers,
            {used("[01]簡訊精靈", S::sms_enabled),
             {"[02]簡訊ISP", {options(S::sms_isp, {"ISP1", "ISP2", "ISP3"})}},
             {"簡訊主機", {box(Named{"smshost", 100}), words("(主機名稱 或 主機名稱:連接埠)")}},
             {"[03]簡訊帳號", {box(S::sms_account), twenty}},
             {"簡訊密碼", {secret(S::sms_password), twenty}},
             {"",
              {button("簡訊餘額查詢", [](const Desk &desk, Settings &) { tellSmsBalance(desk); }),
               words("(依已存檔的設定查詢)")}}}};
}

// The formula is kept in a script and not in a setting, so the draft is left alone.
void editPointsFormula(const Desk &desk, Settings &) {
    if (!seesCost(desk.shop)) { // the formula is handed the costs, whoever sells
        desk.shop.messages.msgbox("W點數公式可讀取成本,此帳號無檢視成本的權限");
        return;
    }
    const QString name = "set_point";
    // An existing script opens at once. Only when there is none does the question come up, and a
    // No leaves without creating anything.
    if (!findScript(desk.shop, name).isEmpty() ||
        desk.shop.messages.ask("Y點數計算設定檔(prg/" + name + ".js),不存在,自動產生設定檔!"))
        editOrBeginScript(desk, name);
}

SettingsPage points() {
    // This hint is plain text put beside several rows; it does not switch their controls off when
    // another formula is chosen.
    const SettingControl standardOnly = words("( 限標準公式 )");
    // '2' is the third choice of [03], 自訂. The condition reads the draft, so the button follows
    // the choice before anything is saved.
    const auto ownFormula = [](const Settings &draft) { return draft.is(S::pts_earn_basis, '2'); };
    return {
        "點數精靈",
        customers,
        {started("[01]點數精靈", S::pts_enabled),
         {"[02]加點方式", {options(S::pts_earn_mode, {"自行輸入", "自動計算"})}},
         {"[03]加點金額換算依",
          {options(S::pts_earn_basis, {"標準公式", "貨品點數", "自訂"}),
           button("自定公式", editPointsFormula).when(ownFormula)}},
         {"[04]加點金額", {options(S::pts_earn_amount, {"依收款總額", "依商品金額"}), standardOnly}},
         {"[05]標準換算",
          {box(S::pts_earn_dollars), words("元="), box(S::pts_earn_points), words("點"), standardOnly}},
         {"[06]扣點方式依", {options(S::pts_redeem_mode, {"自行輸入", "結帳點數換算", "貨品點數"})}},
         {"[07]標準換算", {box(S::pts_redeem_points), words("點="), box(S::pts_redeem_dollars), words("元")}},
         {"[08]前檯依貨品點數計算不足時是否提示",
          {options(S::pts_short_action, {"不提示", "限制出貨", "提示警示訊息"})}},
         {"[09]加點金額排除項目",
          {tick(S::pts_excl_cash, "收現金額"), tick(S::pts_excl_voucher, "禮券金額"),
           tick(S::pts_excl_prepaid, "預付卡額"), tick(S::pts_excl_card, "刷卡金額")}},
         {"",
          {tick(S::pts_excl_other1, "其它一"), tick(S::pts_excl_other2, "其它二"),
           tick(S::pts_excl_other3, "其它三"), standardOnly}},
         yesNo("[10]扣點金額不可修改", S::pts_redeem_locked),
         yesNo("[11]結帳單是否列出點數餘額", S::pts_print_balance),
         yesNo("[12]扣點點數自動預設點數", S::pts_redeem_autofill),
         noYes("[13]客戶基本資料顯示回饋客戶", S::pts_show_referrer),
         {"[14]折扣代碼", {box(S::pts_discount_goods), words("(貨品建立)")}},
         heading("單號設定"),
         numbering("[01]異動單號", S::num_points_mode),
         seriesRow(S::num_points_prefix, {"seqno", "adpseqno"})}};
}

// The number row is written out here and not taken from `numbering`, because its third choice is a
// short code: position 2 means 簡碼 here, but a date in the longer list of `numbering`. The last row
// holds that code.
SettingsPage prepayments() {
    return {"預收精靈",
            customers,
            {started("[01]預收精靈", S::pre_enabled),
             noYes("[02]前檯收款沖預收是否不計發票", S::pre_offset_no_invoice),
             noYes("[03]前檯收款沖預收時是否自動帶餘額", S::pre_offset_autofill),
             {"[04]預收發票品名", {box(S::pre_invoice_item_name), words("(長度限20個字元)")}},
             noYes("[05]結帳單是否列出預收餘額", S::pre_print_balance),
             heading("單號設定"),
             {"[01]預收單號", {options(S::num_prepay_mode, {"流水號", "自行輸入", "簡碼"})}},
             seriesRow(S::num_prepay_prefix, {"seqno", "preoseqno"}),
             {"", {words("簡碼"), box(S::num_prepay_code), words("(長度2碼)")}}}};
}

// The number of days belongs to the cloud query, position 1 of [02]. The box stays open to input
// with the local choice too.
SettingsPage memberHistory() {
    return {"雲端歷史",
            customers,
            {started("[01]雲端歷史精靈", S::ctm_cloud_history),
             {"[02]前台會員歷史交易查詢方式採", {options(S::ctm_history_source, {"本機", "雲端"})}},
             {"[03]歷史交易採雲端查詢時查詢天數", {box(S::ctm_cloud_days)}}}};
}

// Devices

SettingsPage callerId() {
    // The pattern for the number of lines admits one digit or none, so the count can be left
    // empty. The range is given to the user in the words beside it.
    return {"來電精靈",
            devices,
            {used("[01]來電精靈", S::cid_enabled),
             {"[02]外線電話支數", {box(S::cid_line_count).only(R"(\d?)"), words("(1-4支)")}},
             heading("單號設定"),
             numbering("[01]記錄單號", S::num_call_mode, true),
             seriesRow(S::num_call_prefix, {"crseqno", "sveventno"})}};
}

/// The AE3-30 weighs in neither pounds nor ounces.
bool scaleKnows(const Settings &draft, int unit) { return unit < 4 || !draft.is(S::scale_model, '0'); }

SettingsPage scale() {
    const auto keepKnownUnit = [](const Desk &, Settings &draft) {
        // Runs after the model is chosen. With unit 5, ounces, a change to the AE3-30 fails the
        // test and the unit goes back to 0, kilograms; unit 3 is below 4 and stays. Without this,
        // the draft would keep a unit that the list no longer offers.
        if (!scaleKnows(draft, draft.number(S::scale_unit))) draft.set(S::scale_unit, '0');
    };
    // `scaleKnows` serves twice, to limit the units on offer and to correct one already chosen, so
    // the two can't disagree. Its limit of 4 rests on pounds and ounces being the last two
    // captions. Note that `scale_port_closed` counts the other way round from most switches here:
    // 開啟 is 0, and 1 leaves the port unopened.
    return {"磅秤精靈",
            devices,
            {used("[01]磅秤精靈", S::scale_enabled),
             {"[02]電子秤連接埠", {words("COM"), serialPort(S::scale_port)}},
             {"是否開啟", {options(S::scale_port_closed, {"開啟", "不開啟"})}},
             {"[03]電子秤機型",
              {options(S::scale_model, {"AE3-30", "APP-II"}).then(keepKnownUnit), words(",讀取秤重秒數"),
               box(S::scale_wait_seconds)}},
             {"[04]電子秤設定單位",
              {options(S::scale_unit, {"公斤", "台斤", "克", "100克", "磅(lb)", "盎司(oz)"})
                   .offering(scaleKnows)}},
             {"[05]電子秤讀取不到資料時,重試次數", {box(S::scale_retries), words("(最長2碼)")}},
             noYes("[06]前台秤重明細是否顯示斤兩", S::scale_show_catty)}};
}

// The switch in [01] and the reading format in [02] are separate settings. The four pieces share
// the layout of `piece`, and each has its own tick, start and length, so a quantity or price can
// be left out of the barcode without touching the rest.
SettingsPage variableBarcodes() {
    return {
        "變動條碼",
        devices,
        {used("[01]變動條碼精靈", S::goods_varcode_enabled),
         {"[02]讀取條碼格式", {options(S::goods_varcode_mode, {"單一號碼", "變動條碼"})}},
         heading("[03]變動條碼格式"),
         piece("*條碼編號", S::goods_varcode_code_sel, S::goods_varcode_code_start,
               S::goods_varcode_code_len),
         piece("數　　量", S::goods_varcode_qty_sel, S::goods_varcode_qty_start, S::goods_varcode_qty_len),
         piece("單　　價", S::goods_varcode_price_sel, S::goods_varcode_price_start,
               S::goods_varcode_price_len),
         piece("備　　註", S::goods_varcode_rem_sel, S::goods_varcode_rem_start, S::goods_varcode_rem_len)}};
}

// Mind the order of the boxes: the size row asks for width and then height, while the position row
// asks for top and then left, that is Y before X.
SettingsPage secondScreen() {
    const SettingControl pixels = words("(pixels)");
    return {"雙  螢  幕",
            devices,
            {started("[01]雙螢幕精靈", S::scr2_enabled),
             yesNo("[02]是否使用雙螢幕功能", S::scr2_in_use),
             {"[03]視窗版面寬度(Width)",
              {box(S::scr2_width), words("高度(Height)"), box(S::scr2_height), pixels}},
             {"[04]視窗位置上界Top(Y)", {box(S::scr2_top), words("左界Left(X)"), box(S::scr2_left), pixels}},
             {"[05]顯示圖片檔案路徑", {folderName(S::scr2_picture_path)}},
             {"[06)照片顯示方式", {options(S::scr2_photo_mode, {"裁切", "等比例", "自動填滿"})}},
             {"[07]資料更新間隔時間", {box(S::scr2_refresh_secs), words("秒")}}}};
}

// Goods and stock

SettingsPage purchases() {
    // Purchase numbers can also be formed from the date, so this page asks `numbering` for the
    // longer list.
    return {"進貨精靈",
            goods,
            {used("[01]進貨精靈", S::pur_enabled),
             noYes("[02]稅金是否可輸入", S::pur_tax_editable),
             {"[03]進貨單價預設", {options(S::pur_default_price, {"依貨品檔平均成本", "依最近進貨價格"})}},
             noYes("[04]自動計算移動加權平均修改/刪除是否還原", S::pur_avgcost_restore),
             goodsMatching("[05]"),
             {"[06]母幣別", {box(S::sys_home_currency)}},
             heading("單號設定"),
             numbering("[01]進貨單號", S::num_pur_mode, true),
             seriesRow(S::num_pur_prefix, {"seqno", "inpseqno"})}};
}

SettingsPage stocktaking() {
    return {"盤點精靈",
            goods,
            {used("[01]盤點精靈", S::stock_count_enabled),
             {"[02]單位成本規則", {options(S::stock_count_cost_rule, {"依標準成本", "依移動加權平均"})}},
             goodsMatching("[03]"),
             heading("單號設定"),
             numbering("[02]盤點單號", S::num_count_mode),
             seriesRow(S::num_count_prefix, {"seqno", "chkstockno"})}};
}

SettingsPage countImport() {
    // Takes the finished row by value and puts the column number behind it. `piece` itself stays
    // without that box, because the barcode page uses it too and has no columns.
    const auto ordered = [](SettingRow row, Setting column) {
        row.controls.insert(row.controls.end(), {words("順序"), box(column)});
        return row;
    };
    // Start and length cut a piece out of a line, while the order boxes name a CSV column. All are
    // shown whatever format is chosen, and the closing words tell the user that the order matters
    // for CSV alone.
    return {
        "盤點匯入",
        goods,
        {used("[01]盤點匯入精靈", S::stock_import_enabled),
         heading("[02]匯入檔案格式設定"),
         {"盤點匯入檔案格式", {options(S::stock_import_format, {"TXT", "TAB", "CSV"})}},
         ordered(piece("*貨品代號", S::stock_imp_goods_sel, S::stock_imp_goods_start, S::stock_imp_goods_len),
                 S::stock_csv_goods_col),
         ordered(piece("*數　　量", S::stock_imp_qty_sel, S::stock_imp_qty_start, S::stock_imp_qty_len),
                 S::stock_csv_qty_col),
         ordered(piece("*庫        別", S::stock_imp_wh_sel, S::stock_imp_wh_start, S::stock_imp_wh_len),
                 S::stock_csv_wh_col),
         {"", {words("(只有csv才有順序問題)")}}}};
}

// The warranty box takes digits only and may be empty. Its length of four is told in words and is
// not part of the pattern.
SettingsPage serialNumbers() {
    return {"序號精靈",
            goods,
            {used("[01]序號精靈", S::goods_serial_enabled),
             noYes("[02]前檯是否參考產品序號", S::goods_serial_at_pos),
             {"[03]刷序號比對長度 從第",
              {box(S::goods_serial_cut_start), words("碼 (2碼) 取"), box(S::goods_serial_cut_len),
               words("碼 (2碼) 到"), words("(從左邊開始算)")}},
             {"[04]前檯預設保固有效天數", {box(S::goods_warranty_days).only(R"(\d*)"), words("(數字4碼)")}}}};
}

SettingsPage carryForward() {
    return {"結轉精靈",
            goods,
            {used("[01]結轉精靈", S::stock_carry_enabled),
             {"[02]期初庫存廠商代號預設", {box(S::stock_carry_supplier)}}}};
}

// A change of this switch, on or off, makes `tellUnitConversion` ask for a stock recalculation
// when the window is saved.
SettingsPage unitConversion() {
    return {"單位換算",
            goods,
            {used("[01]單位換算精靈", S::goods_unit_conv), {"[02]十六進制單位", {box(S::goods_catty_unit)}}}};
}

// Selling

SettingsPage reports() {
    return {"報表精靈",
            selling,
            {used("[01]銷貨毛利總計表", S::rpt_profit_total_enabled),
             used("[02]銷貨毛利明細表", S::rpt_profit_detail_enabled)}};
}

SettingsPage commissions() {
    return {"佣金分攤",
            selling,
            {used("[01]佣金分攤精靈", S::staff_comm_enabled),
             {"[02]佣金計算依客戶或商品", {options(S::staff_comm_basis, {"客戶", "商品"})}}}};
}

// Printing and transfer are two halves with a switch each, so one can be used without the other.
// Two entries are looked at again by `checkEInvoices` on saving: the key, which is masked while it
// is typed, and the print format, which may be set to 1, 電子發票格式, if no invoice printer is chosen.
// Captions carry their own numbers, and these do not follow the order of the rows.
SettingsPage eInvoices() {
    return {"電子發票",
            selling,
            {heading("電子發票列印"),
             started("[01]電子發票列印精靈", S::einv_enabled),
             {"[02]發票列印採", {options(S::einv_print_format, {"傳統列印", "電子發票格式"})}},
             {"機型", {options(S::einv_printer_model, {"標準", "自訂"})}},
             {"[03]QR Code金鑰(AESKey)", {secret(Named{"cpyaeskey", 100})}},
             {"[04]電子發票輸出列表機",
              {printerName(S::einv_printer), layoutButton({"rprecpe1", "rprecpe21", "rprecpe22"})}},
             noYes("列印電子發票時,是否列印明細", S::einv_print_details),
             {"", {tick(S::drawer_on_einv_printer, "錢櫃接電子發票列表機(USB)")}},
             {"[05]單價遇二聯稅別反算時,小數取到",
              {box(S::tax_backcalc_decimals).only(R"(\d?)"), words("位(0..4)")}},
             heading("電子發票傳輸"),
             started("[01]電子發票傳輸精靈", S::einv_upload_enabled),
             {"[02]電子發票上傳介接方式",
              {options(S::einv_upload_channel, {"財政部電子發票平台自行上傳", "第三方平台(鯨耀平台)"})}},
             {"[03]電子發票上傳網站位址", {box(S::einv_platform_url), words("(長度為50個字元)")}},
             noYes("[05]財政部TUNKEY開立及作廢同一天時是否排除轉檔", S::einv_skip_same_day_void),
             heading("[04]電子發票採財政部格式匯出路徑"),
             {"發票開立(C0401)", {folderName(S::einv_issue_export_path)}},
             {"發票作廢(C0501)", {folderName(S::einv_void_export_path)}},
             {"空白字軌(E0402)", {folderName(S::einv_blank_export_path)}}}};
}

SettingsPage secondItem() {
    return {"二件折扣",
            selling,
            {started("[01]二件折扣精靈", S::price_second_item),
             {"[02]二件折扣代號", {box(S::price_second_goods)}}}};
}

// The time is free text here. `checkOvernight` tests it and brings it into one form on saving, but
// only when both [01] and [02] are on.
SettingsPage overnight() {
    return {"跨夜精靈",
            selling,
            {started("[01]跨夜精靈", S::shift_overnight_enabled),
             noYes("[02]營業時間是否有跨夜", S::shift_overnight),
             {"跨夜方式", {options(S::shift_overnight_rule, {"當天", "隔天"})}},
             {"設定時間", {box(S::shift_overnight_time), words("※ 格式請輸入 10:00")}}}};
}

// Exchange

SettingControl linkButton(ServerLogin (*login)(const Settings &)) {
    // The login is built from the draft at the moment of the click, so a server can be tried
    // before it is saved. `login` picks the fields: `uploadLogin` or `downloadLogin`, depending on
    // the page.
    return button("測試通道",
                  [login](const Desk &desk, Settings &draft) { testConnection(desk.shop, login(draft)); });
}
// Which head office system is at the other end is kept separately for each direction, as target
// and as source. The number [04] is fixed in the caption, so the row has to stay fourth among the
// numbered ones on both pages.
SettingRow headOffice(Setting layout) {
    return {"[04]連結後檯系統", {options(layout, {"嵐岫後檯", "澄漪後檯"})}};
}

// The department and company codes are asked for here and not on the download page.
SettingsPage upload() {
    return {"上傳精靈",
            exchange,
            {used("[01]上傳精靈", S::xfer_upload_enabled),
             {"[02]主機名稱", {box(S::xfer_up_server)}},
             {"連線帳號", {box(S::xfer_up_user)}},
             {"連線密碼", {secret(S::xfer_up_password)}},
             {"資料庫名稱", {box(S::xfer_up_database), linkButton(uploadLogin)}},
             replacing("[03]資料上傳方式", S::xfer_up_mode),
             headOffice(S::xfer_up_target),
             {"部門代號", {box(S::xfer_dept_code).withZeros()}},
             {"公司代號", {box(S::xfer_company_code).withZeros()}}}};
}

SettingsPage download() {
    return {"下載精靈",
            exchange,
            {used("[01]下載精靈", S::xfer_download_enabled),
             {"[02]主機名稱", {box(S::xfer_down_server)}},
             {"連線帳號", {box(S::xfer_down_user)}},
             {"連線密碼", {secret(S::xfer_down_password)}},
             {"資料庫名稱", {box(S::xfer_down_database), linkButton(downloadLogin)}},
             replacing("[03]資料下載方式", S::xfer_down_mode),
             headOffice(S::xfer_down_source)}};
}

// Department and both modes are settings of their own and are not taken from the upload and
// download pages; a shop that uses both ways has to fill in both. The last two rows concern
// commissions, and the first of them decides about showing the rate, not about the transfer.
SettingsPage folderTransfer() {
    return {"拋轉精靈",
            exchange,
            {started("[01]拋轉精靈", S::xfer_folder_enabled),
             {"[02]傳輸路徑", {folderName(S::xfer_folder_path)}},
             replacing("[03]資料上傳方式", S::xfer_folder_up_mode),
             replacing("[04]資料下載方式", S::xfer_folder_down_mode),
             {"[05]部門代號", {box(S::xfer_folder_dept).withZeros(), words("(最長10個字元)")}},
             noYes("[06]貨品檔、客戶檔是否顯示佣金%", S::staff_comm_show_rate),
             noYes("貨品檔、客戶檔佣金是否不拋轉", S::xfer_skip_commission)}};
}

/// With a wrong time, the sales after midnight would silently count to the new day.
void checkOvernight(Settings &settings) {
    // With either switch off the time is not used, so an empty or half typed one does not stand in
    // the way of saving.
    if (!settings.on(S::shift_overnight_enabled) || !settings.on(S::shift_overnight)) return;
    // Blanks around the time are dropped and the hour may have one digit: " 4:30 " is read as
    // 4:30. Something like 25:00 gives an invalid time.
    const QTime time = QTime::fromString(settings.text(S::shift_overnight_time).trimmed(), "H:mm");
    // The exception ends the saving hook, so none of the later checks run and their messages do
    // not appear.
    if (!time.isValid()) throw Refusal("S 跨夜精靈的設定時間有誤,請輸入如 04:00 的時間");
    // The stored form has two digits for the hour, 04:30 for the example above, so readers meet
    // just one form. As text, 09:30 then also sorts before 10:00.
    settings.set(S::shift_overnight_time, time.toString("HH:mm"));
}

/// The stock of goods in several units lies elsewhere from now on.
void tellUnitConversion(const Desk &desk, const Settings &settings) {
    // The shop's settings are still the old ones here, so the message comes only when the switch
    // changes, in either direction. Called after the new settings had taken their place, the two
    // sides would be equal and it would never appear.
    if (settings.on(S::goods_unit_conv) != desk.shop.settings.on(S::goods_unit_conv))
        desk.shop.messages.msgbox("W請先重新計算庫存,再盤點有換算的貨品");
}

void checkEInvoices(const Desk &desk, Settings &settings) {
    // A typing mistake can't be seen in the masked box, and would otherwise show only at the checkout.
    const QString key = settings.named("cpyaeskey");
    // An empty key is accepted, and so is one that has not changed, or each later save would bring
    // the same warning. For a new key that yields no proof key the user is warned, but saving goes
    // on.
    if (!key.isEmpty() && key != desk.shop.settings.named("cpyaeskey") && proofKey(settings).isEmpty())
        desk.shop.messages.msgbox("W QR Code金鑰應為32位的0-9及A-F,更正前無法列印電子發票");
    if (!lacksInvoicePrinter(settings)) return;
    desk.shop.messages.msgbox("S 電子發票採傳統列印,週邊參數需選擇任一發票機！");
    // Instead of refusing, the format goes to position 1, 電子發票格式, which is stored with the rest.
    // The message before it tells the user why the choice has changed.
    settings.set(S::einv_print_format, '1');
}
}

void addAdvancedSettings(WindowTable &windows) {
    // A new page goes at the end. One put in after `mail()` would make the menu entry for caller
    // records open the wrong page, and every page behind it would move as well. Pages with a
    // single switch are written out in place and need no function of their own.
    const std::vector<SettingsPage> pages{
        mail(),
        callerId(),
        textMessages(),
        purchases(),
        stocktaking(),
        countImport(),
        {"客戶匯入", customers, {used("[01]客戶匯入精靈", S::ctm_import_enabled)}},
        {"客顯精靈", devices, {used("[01]客顯精靈", S::disp_allowed)}},
        reports(),
        upload(),
        download(),
        scale(),
        {"貨品匯入", goods, {used("[01]貨品匯入精靈", S::goods_import_enabled)}},
        commissions(),
        serialNumbers(),
        points(),
        prepayments(),
        variableBarcodes(),
        carryForward(),
        secondScreen(),
        {"權限精靈", selling, {started("[01]權限精靈", S::rights_enabled)}},
        eInvoices(),
        folderTransfer(),
        unitConversion(),
        memberHistory(),
        secondItem(),
        overnight(),
    };
    addSettingsWindow(windows, {
                                   .name = "advmark",
                                   .title = "進階系統參數設定",
                                   .pages = pages,
                                   .logs = SettingsSpec::Nothing,
                                   .saving =
                                       [](const Desk &desk, Settings &settings) {
                                           // Stands first because it can refuse: the user should
                                           // not be told about keys, printers or stock for
                                           // settings that are then not saved. It also writes the
                                           // tidied time into the settings that the later steps
                                           // receive.
                                           checkOvernight(settings);
                                           checkEInvoices(desk, settings);
                                           tellZeroRated(desk, settings);
                                           // Just a message, which changes nothing in the
                                           // settings, so it can wait until the checks before it
                                           // have passed.
                                           tellUnitConversion(desk, settings);
                                       },
                                   .done = "S進階參數更新完成,請關閉本系統,重新進入",
                               });
}
