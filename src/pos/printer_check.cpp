#include "pos/printer_check.h"
#include "core/devices.h"
#include "devices/invoice_printer.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/theme.h"
#include <QLabel>

namespace {
/// The byte as a number; "0" when the printer is silent or the window is closed.
std::optional<Value> probe(const Desk &desk, const Values &arguments) {
    const int port = arguments.empty() ? 0 : int(arguments.front().integer());
    int status = 0;
    Dialog dialog(desk, "checkrecp", "發票機機碼偵測視窗");
    dialog.add(theme::label("執行前請先確定發票機可正常列印"));
    const auto check = [&] {
        if (port == 0) return void(desk.shop.messages.msgbox("S 發票連接埠未設定"));
        try {
            status = roll::status(desk.shop, port);
            dialog.accept();
        } catch (const DeviceError &) {
            desk.shop.messages.msgbox("S機器偵測有錯誤,請檢查機器連接是否正常");
        }
    };
    dialog.buttons->stretch();
    dialog.buttons->addLeave("離開", "Close");
    dialog.buttons->addMain("檢查", "Check", check);
    dialog.ask();
    return QString::number(status);
}

std::optional<Value> showHints(const Desk &desk, const Values &) {
    Dialog dialog(desk, "errorhint", "錯誤提示視窗");
    dialog.add(theme::label("發票機簡易障礙排除", "section"));
    for (const char *step : {"[1]首先請關閉發票機,並離開點餐系統", "[2]將連接線USB/RS232,重新連接",
                             "[3]開啟發票機,並檢查是否有錯誤燈", "[4]若有錯誤燈,請先行排除",
                             "[5]結帳前錢櫃,請先行關起來", "[6]以上排除後,再進入點餐系統操作"})
        dialog.add(theme::label(step));
    dialog.add(theme::label("(PORT號若有變更請再檢查參數)", "caption"));
    dialog.buttons->stretch();
    dialog.buttons->addMain("離開", "Close", [&] { dialog.accept(); });
    dialog.ask();
    return std::nullopt;
}
}

void addPrinterCheckWindows(WindowTable &windows) {
    windows.add("checkrecp", probe);
    windows.add("errorhint", showHints);
}
