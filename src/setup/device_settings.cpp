/*
 * Builds three settings windows: one for the devices at the counter, one for the column widths of
 * the three-part invoice, opened by a button of the first, and one for barcode labels. While a
 * page is being edited, ticks and choices run small functions that keep related values of the
 * draft in step, such as a copy count or label lengths. On saving, correctDevices mends
 * combinations that cannot work and tells the user, whereas the invoice columns refuse a wrong
 * sum. Some buttons follow the settings in force rather than the draft, so a changed connection
 * matters to them only once it is saved.
 */
#include "framework/adjust/adjust.h"
#include "framework/paper/layout_file.h"
#include "setup/settings_controls.h"
#include "setup/window_list.h"

using namespace control;
using S = Setting;

namespace {
/// A shop has one invoice printer or none.
SettingControl invoicePrinter(Setting kind, Setting other, const QString &caption) {
    // Acts only when this tick has just been set, so clearing it does not switch the other printer
    // on and both may stay off. The settings are captured by value because the function runs long
    // after this call has returned.
    return tick(kind, caption).then([=](const Desk &, Settings &draft) {
        if (draft.on(kind)) draft.set(other, false);
    });
}

// Tries the port in the draft, so a port can be tested before it is saved. No answer counts as
// status 0, and the status is stored either way: a failed probe replaces an earlier check code
// with 0.
void probe(const Desk &desk, Settings &draft) {
    const auto answer = desk.open("checkrecp", {draft.number(S::inv_printer_port)});
    const int status = answer ? int(answer->integer()) : 0;
    if (status == 0) desk.shop.messages.msgbox("S 偵測不到發票機,請檢查是否有開機或錢櫃未關上");
    draft.set(S::inv_printer_check_code, status);
}

// On means the second choice of the connection row, COM; LPT is the first and counts as off.
bool formsBySerialPort(const Settings &settings) { return settings.on(S::inv_std_connection); }

void editInvoiceForm(const Desk &desk, Settings &) {
    // Asks the settings in force and leaves the draft unused, matching the condition on the column
    // width button. After a switch from LPT to COM the layout is still edited until the page is
    // saved.
    if (formsBySerialPort(desk.shop.settings))
        editScript(desk, "udf_recppr3", "匯出檔");
    else
        editLayout(desk, "rprecps");
}

// The two printer ticks name each other in swapped order, which is what makes them exclude one
// another.
SettingsPage invoicePage() {
    // The name must match the one that invoiceColumns gives its window.
    const auto editColumns = [](const Desk &desk, Settings &) { desk.open("setpermark2"); };
    return {.title = "發票機",
            .rows = {
                heading("[01是否連接發票機"),
                {"",
                 {invoicePrinter(S::inv_printer_two_part, S::inv_printer_three_part, "二聯發票機連接埠"),
                  words("COM"), serialPort(S::inv_printer_port)}},
                {"機型", {options(S::inv_printer_model, {"RPU420", "WP520/560", "TP-7688"})}},
                {"",
                 {invoicePrinter(S::inv_printer_three_part, S::inv_printer_two_part, "三聯發票機"),
                  printerName(S::inv_printer_name)}},
                {"連接方式",
                 {options(S::inv_std_connection, {"LPT", "COM"}), button("報表格式", editInvoiceForm),
                  button("欄位長度", editColumns).ifInForce(formsBySerialPort)}},
                {"每頁筆數", {box(S::inv_lines_per_page), words("(連接方式走COM時，筆數最大為15筆)")}},
                noYes("前台結帳偵測發票機有無開機", S::inv_printer_check),
                {"發票機偵測檢查機碼", {box(S::inv_printer_check_code), button("偵測", probe)}},
                heading("發票內容"),
                {"",
                 {tick(S::inv_print_store_info, "發票是否列印門市資訊"),
                  tick(S::inv_two_part_ctm_name, "二聯發票是否列客戶名稱")}},
                noYes("二聯內含時,是否可選擇列出稅金(採三聯發票機)", S::tax_included_show_tax),
                {"", {tick(S::inv_two_part_custom_suffix, "二聯式發票品項結尾字碼啟動符號")}},
                {"[A]二聯式發票品項為應稅時結尾字碼", {box(S::inv_suffix_taxable)}},
                {"[B]二聯式發票品項為免稅時結尾字碼", {box(S::inv_suffix_tax_free)}},
                {"[C]二聯式發票品項為零稅時結尾字碼", {box(S::inv_suffix_zero_rated)}},
                noYes("[D]二聯式發票是否列印免稅金額", S::inv_two_part_print_tax_free),
            }};
}

/// A model that was never chosen is shown as the first, but a display without a model stays dark.
void takeShownModel(const Desk &, Settings &draft) {
    // A model chosen earlier is kept, so switching the display off and on again does not fall back
    // to the first.
    if (draft.on(S::disp_enabled) && draft.text(S::disp_model).isEmpty()) draft.set(S::disp_model, '0');
}

// The row "點商品秀" carries a condition on the draft that holds only for model 2. Positions count
// from 0, so that is DISP8, the third choice; a new model put before it would shift the condition
// to the wrong one.
SettingsPage drawerAndDisplayPage() {
    return {.title = "錢櫃與客顯",
            .rows = {
                heading("錢櫃"),
                {"", {tick(S::drawer_enabled, "[02]是否連接錢櫃")}},
                {"錢櫃連接埠", {words("COM"), serialPort(S::drawer_port)}},
                {"", {tick(S::drawer_via_printer, "錢櫃連接結帳USB列表機介面")}},
                {"", {tick(S::drawer_open_on_receipt, "結帳列收據是否開錢櫃")}},
                heading("客顯"),
                {"", {tick(S::disp_enabled, "[03]是否連接客顯").then(takeShownModel)}},
                {"客顯連接埠", {words("COM"), serialPort(S::disp_port)}},
                {"機型", {options(S::disp_model, {"WD-304", "WD-2030", "DISP8"})}},
                {"點商品秀",
                 {options(S::disp_disp8_content, {"單價", "總額", "DISP8"})},
                 [](const Settings &draft) { return draft.is(S::disp_model, '2'); }},
            }};
}

// The number goes into captions and into the names of layouts and scripts, so it must stay with
// the same printer; the other members say where its values are stored.
struct ReceiptPrinter {
    int number;
    Setting enabled, name, port, copies, small;
};

constexpr ReceiptPrinter receiptPrinters[] = {
    {1, S::prt_receipt1_enabled, S::prt_receipt1_name, S::prt_receipt1_port, S::prt_receipt1_copies,
     S::prt_receipt1_small},
    {2, S::prt_receipt2_enabled, S::prt_receipt2_name, S::prt_receipt2_port, S::prt_receipt2_copies,
     S::prt_receipt2_small},
    {3, S::prt_receipt3_enabled, S::prt_receipt3_name, S::prt_receipt3_port, S::prt_receipt3_copies,
     S::prt_receipt3_small},
    {4, S::prt_receipt4_enabled, S::prt_receipt4_name, S::prt_receipt4_port, S::prt_receipt4_copies,
     S::prt_receipt4_small}};

// The functions below copy the printer and its number, so they stay valid after this call has
// ended.
std::vector<SettingRow> rowsOf(const ReceiptPrinter &printer) {
    const QString number = QString::number(printer.number);
    // The other printers start with the layout of the first.
    const auto layout = [=](const Desk &desk, Settings &draft) {
        // Follows the tick in the draft, so the button opens the small layout as soon as it is
        // ticked.
        const QString size = draft.on(printer.small) ? "s" : "";
        // The first printer has no number in its layout name. Printer 1 uses rpoutfmtg, or
        // rpoutfmtgs when small; printer 3 uses rpoutfmtg3 or rpoutfmtg3s, and the starting text
        // comes from the first printer's layout of the same size.
        editLayout(desk, "rpoutfmtg" + (printer.number > 1 ? number : QString()) + size,
                   QString::fromUtf8(layoutSource(desk.shop, "rpoutfmtg" + size)));
    };
    // Unlike the layouts, the scripts carry a number for the first printer too: rptset1.
    const auto script = [=](const Desk &desk, Settings &) {
        editScript(desk, "rptset" + number, "欄位名稱調整檔");
    };
    const auto oneCopy = [=](const Desk &, Settings &draft) { // with none it would print nothing
        if (draft.on(printer.enabled) && draft.number(printer.copies) == 0) draft.set(printer.copies, 1);
    };
    // Item numbers run on from the display at [03]: printer 1 gives "[04]是否列印收據1" and printer 4
    // gives [07]. A fifth printer would get [08], which the label tick already bears.
    return {heading(""),
            {"",
             {tick(printer.enabled, QString("[0%1]是否列印收據%2").arg(printer.number + 3).arg(number))
                  .then(oneCopy),
              words("份數"), box(printer.copies), tick(printer.small, "小版面"), button("報表格式", layout),
              button("列印程式", script)}},
            {"收據列表機" + number,
             {printerName(printer.name, printer.port), words("COM"), serialPort(printer.port)}}};
}

SettingsPage receiptsPage() {
    SettingsPage page{.title = "收據與標籤", .rows = {}};
    for (const ReceiptPrinter &printer : receiptPrinters)
        std::ranges::move(rowsOf(printer), std::back_inserter(page.rows));
    page.rows.push_back(heading(""));
    page.rows.push_back(
        {"", {tick(S::label_printer_enabled, "[08]是否列印標籤"), layoutButton({"rpoutfmtlb"})}});
    page.rows.push_back({"標籤列表機", {printerName(S::label_printer_name)}});
    return page;
}

// Both cases change the settings and tell the user instead of throwing, so the rest of what was
// entered is still saved.
void correctDevices(const Desk &desk, Settings &settings) {
    // Only a stored 0 forbids the display; any other value leaves the tick alone.
    if (settings.is(S::disp_allowed, '0') && settings.on(S::disp_enabled)) {
        desk.shop.messages.msgbox("S 客顯精靈未啟動,請先至進階參數的「客顯精靈」設定");
        settings.set(S::disp_enabled, false);
    }
    if (lacksInvoicePrinter(settings)) {
        desk.shop.messages.msgbox("S 未選擇任一發票機，故電子發票列印設定為電子發票格式！");
        settings.set(S::einv_print_format, '1');
    }
}

SettingsSpec invoiceColumns() {
    const auto checkWidths = [](const Desk &, Settings &settings) {
        int sum = 0;
        for (Setting column :
             {S::inv_tri_name_width, S::inv_tri_qty_width, S::inv_tri_price_width, S::inv_tri_amount_width})
            sum += settings.number(column);
        // The sum counts only for the custom layout, the second choice. Widths of 14, 6, 6 and 8
        // make 34 and pass; with 7 in the last column the sum is 33 and the save is refused.
        if (settings.on(S::inv_tri_layout) && sum != 34) throw Refusal("S 總長度不等於34請重新設定");
    };
    // Digits only: a negative width could otherwise make up for one that is too large, as 40 and
    // -6 would.
    const auto width = [](Setting column) { return box(column).only(R"(\d*)"); };
    return {.name = "setpermark2",
            .title = "三聯發票格式設定",
            .pages = {{.title = "",
                       .rows = {{"格式採", {options(S::inv_tri_layout, {"預設", "自訂"})}},
                                {"品名長度", {width(S::inv_tri_name_width)}},
                                {"數量長度", {width(S::inv_tri_qty_width)}},
                                {"單價長度", {width(S::inv_tri_price_width)}},
                                {"總價長度", {width(S::inv_tri_amount_width)}},
                                {"", {words("註:合計長度需為34個字元方可設定完成")}}}}},
            .saving = checkWidths,
            .done = {}};
}

/// What a label of the chosen size has room for.
void presetLengths(const Desk &, Settings &draft) {
    // Large is the second format. Choosing either format overwrites all four lengths, including
    // any typed by hand, so the format comes first and the adjusting after it.
    const bool large = draft.on(S::label_format);
    draft.set(S::label_barcode_len, large ? 20 : 13);
    draft.set(S::label_name_len, large ? 36 : 22);
    draft.set(S::label_price_len, large ? 10 : 8);
    draft.set(S::label_spec_len, large ? 36 : 22);
}

// The print service is stored by its position in the list, so a new one belongs at the end. The
// length limits beside the boxes are hints for the user; these rows attach no pattern.
SettingsSpec barcodeLabels() {
    const SettingControl tenToForty = words("最長可設40個字元,至少10個字元");
    const std::vector<SettingRow> rows{
        {"[01]條碼列印採", {options(S::label_barcode_source, {"貨品代號", "條碼編號"})}},
        {"[02]服務程式採",
         {list(S::label_print_service,
               {"條碼字型", "LabelView", "SATO-CX400", "ARGOX(OS214)", "Godex(EZ1000)", "CSV", "TSC(TTP-245)",
                "Brother QL500", "Wincode(C342)"})}},
        {"[03]條碼列印機安裝名稱", {printerName(S::label_barcode_printer_name), words("(適用:Godex/Tsc)")}},
        {"[04]條碼格式",
         {options(S::label_format, {"格式一[38mm*18mm,間格3mm]", "格式二[60mm*30mm,間格2mm]"})
              .then(presetLengths)}},
        {"", {words("註:當任選其中一個格式時,系統會自動預設欄位長度,可調")}},
        heading("[05]條碼內容輸出長度設定"),
        {"條碼編號", {box(S::label_barcode_len), words("最長可設25個字元,至少5個字元")}},
        {"貨品名稱", {box(S::label_name_len), tenToForty}},
        {"標準售價", {box(S::label_price_len), words("最長可設14個字元(包含小數位數,小數位數參考單價小數)")}},
        {"貨品規格", {box(S::label_spec_len), tenToForty}},
    };
    return {.name = "barcodeset", .title = "條碼列印相關參數設定", .pages = {{.title = "", .rows = rows}}};
}
}

void addDeviceSettings(WindowTable &windows) {
    addSettingsWindow(windows, {
                                   .name = "setpermark",
                                   .title = "週邊參數設定處理",
                                   .script = "setmark",
                                   .pages = {invoicePage(), drawerAndDisplayPage(), receiptsPage()},
                                   .logs = SettingsSpec::Saving,
                                   .saving = correctDevices,
                               });
    addSettingsWindow(windows, invoiceColumns());
    addSettingsWindow(windows, barcodeLabels());
}
