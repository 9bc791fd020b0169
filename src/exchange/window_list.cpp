#include "exchange/window_list.h"
#include "exchange/exchange_window.h"
#include "framework/kinds/module_menu.h"

using namespace kinds;

static QString uploading(const DataKind &kind, const QString &key) {
    return kind.file + QString("資料上傳中..") + key;
}
static QString working(const DataKind &, const QString &) { return "處理中,請稍待 "; }

void addExchangeWindows(WindowTable &windows) {
    const std::vector<int> all{Sales,     Purchases, Counts,     Customers, Goods,
                               Suppliers, Shifts,    Warehouses, Staff};
    addExchangeWindow(windows, {.name = "updsys",
                                .title = "上傳資料處理系統",
                                .verb = "上傳",
                                .enabled = Setting::xfer_upload_enabled,
                                .module = "上傳精靈",
                                .begin = uploadToOffice,
                                .kinds = all,
                                .headOffice = true,
                                .status = uploading});
    addExchangeWindow(windows, {.name = "downsys",
                                .title = "下載資料處理系統",
                                .verb = "下載",
                                .enabled = Setting::xfer_download_enabled,
                                .module = "下載精靈",
                                .begin = downloadFromOffice,
                                .kinds = all,
                                .headOffice = true,
                                .daysAgain = 7,
                                .status = working,
                                .writesToShop = true});
    addExchangeWindow(windows, {.name = "updsysnv",
                                .title = "拋轉上傳資料處理系統",
                                .verb = "上傳",
                                .enabled = Setting::xfer_folder_enabled,
                                .module = "拋轉精靈",
                                .begin = sendToFolder,
                                .kinds = {Customers, Goods, Suppliers, Sales, Purchases},
                                .status = working,
                                .adjustable = false,
                                .writesToShop = true});
    addExchangeWindow(windows, {.name = "downsysnv",
                                .title = "拋轉下載資料處理系統",
                                .verb = "下載",
                                .enabled = Setting::xfer_folder_enabled,
                                .module = "拋轉精靈",
                                .begin = fetchFromFolder,
                                .kinds = {Sales, Purchases, Customers, Goods, Suppliers},
                                .daysAgain = 7,
                                .status = working,
                                .writesToShop = true});

    addModuleMenu(windows, {.name = "updmodule",
                            .title = "拋轉精靈功能選擇視窗",
                            .entries = {{"拋轉上傳處理", "updsysnv"}, {"拋轉下載處理", "downsysnv"}}});
    addModuleMenu(windows, {.name = "upmodule",
                            .title = "上傳精靈功能選擇視窗",
                            .entries = {settingsEntry("上傳精靈參數設定", "上傳精靈"),
                                        {"上傳資料處理作業", "updsys"}}});
    addModuleMenu(windows, {.name = "downmodule",
                            .title = "下載精靈功能選擇視窗",
                            .entries = {settingsEntry("下載精靈參數設定", "下載精靈"),
                                        {"下載資料處理作業", "downsys"}}});
}
