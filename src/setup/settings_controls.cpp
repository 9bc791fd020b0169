/*
 * Builds setting controls by combining boxes, lists and buttons with the dialogs for printers,
 * folders and report layouts. Two further functions judge a set of settings for e-invoices: one
 * shows a message, the other returns its answer to the caller.
 */
#include "setup/settings_controls.h"
#include "base/paths.h"
#include "framework/adjust/adjust.h"
#include "framework/printing/report_printer.h"
#include "framework/widgets/file_dialog.h"

using namespace control;

SettingControl serialPort(Setting port) {
    QStringList ports{""};
    for (int number = 1; number <= 12; ++number) ports << QString::number(number);
    return list(port, ports);
}

SettingControl printerName(Setting name, std::optional<Setting> port) {
    const auto choose = [port](const Desk &desk, const QString &, Settings &draft) {
        // Without a choice the result is an empty text, not a missing value, and the port keeps
        // its setting.
        const QString printer = choosePrinter(desk).value_or(QString());
        if (port && !printer.isEmpty()) draft.set(*port, 0);
        return std::optional(printer);
    };
    return box(name).chosenBy(choose, "選擇印表機");
}

SettingControl folderName(SettingControl::Place place) {
    const auto choose = [](const Desk &desk, const QString &now, Settings &) {
        return chooseFile(
            desk.parent,
            {.title = "選擇資料夾", .start = realPath(desk.shop.folder, now), .kind = FileQuestion::Folder});
    };
    return box(place).chosenBy(choose, "選擇資料夾");
}

// The list is captured by value, because the button's action runs long after this call has
// returned.
SettingControl layoutButton(const QStringList &layouts) {
    return button("報表格式", [layouts](const Desk &desk, Settings &) {
        for (const QString &layout : layouts) editLayout(desk, layout);
    });
}

SettingRow seriesRow(Setting prefix, SettingControl::Stored counter) {
    return {"", {words("起始字元"), box(prefix), words("目前編號"), box(counter)}};
}

// Only a message: the settings stay as they are, and the caller goes on.
void tellZeroRated(const Desk &desk, const Settings &settings) {
    if (settings.on(Setting::einv_enabled) && settings.is(Setting::tax_default_kind, '2'))
        desk.shop.messages.msgbox(
            "W稅別「免稅」的電子發票會以零稅率(外銷)申報。\n銷售免稅貨品請改選稅別「內含」,"
            "勾選「稅金計算依貨品設定」,並在貨品建立勾選「不計稅額」");
}

// Either kind of invoice printer, two-part or three-part, is enough to make this false.
bool lacksInvoicePrinter(const Settings &settings) {
    return settings.on(Setting::einv_enabled) && settings.is(Setting::einv_print_format, '0') &&
           !settings.on(Setting::inv_printer_two_part) && !settings.on(Setting::inv_printer_three_part);
}
