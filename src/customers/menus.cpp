/*
 * Registers five menu windows with addModuleMenu, each under its own name, with a title and an
 * ordered list of entries. An entry is either a caption paired with a short name, or one made by
 * settingsEntry from a caption and a second text. The entries of every menu start with such a
 * settings entry. Nothing is kept here: all of it goes into the WindowTable handed in.
 */
#include "framework/kinds/module_menu.h"

void addCustomerMenus(WindowTable &windows) {
    addModuleMenu(windows, {.name = "mailmodule",
                            .title = "郵件精靈功能選擇視窗",
                            .entries = {settingsEntry("郵件精靈參數設定", "郵件精靈"),
                                        {"客戶整批郵件發送", "mailctm"},
                                        {"廠商整批郵件發送", "mailsup"}}});
    addModuleMenu(windows, {.name = "smsgmodule",
                            .title = "簡訊精靈功能選擇視窗",
                            .entries = {settingsEntry("簡訊精靈參數設定", "簡訊精靈"),
                                        {"客戶簡訊整批發送", "smsgctm"},
                                        {"廠商簡訊整批發送", "smsgsup"}}});
    // Two subjects share this menu, customers and goods, so it holds two settings entries, each
    // standing directly before the import job of its own subject.
    addModuleMenu(windows, {.name = "ctminmodule",
                            .title = "匯入功能選擇視窗",
                            .entries = {settingsEntry("客戶匯入精靈參數", "客戶匯入"),
                                        {"客戶匯入處理作業", "ctmin"},
                                        settingsEntry("貨品匯入精靈參數", "貨品匯入"),
                                        {"貨品匯入處理作業", "goodsin"}}});
    addModuleMenu(windows, {.name = "pointmodule",
                            .title = "點數模組功能選擇視窗",
                            .entries = {settingsEntry("點數精靈參數設定", "點數精靈"),
                                        {"點數異動管理系統", "adpoint"},
                                        {"客戶點數餘額明細", "pctmpoint"},
                                        {"客戶點數異動明細", "ppointio"},
                                        {"客戶點數檢核計算", "chkctmpoint"},
                                        {"期間點數異動明細", "pdchgpoint"}}});
    addModuleMenu(windows, {.name = "preoutmodule",
                            .title = "預收精靈功能選擇視窗",
                            .entries = {settingsEntry("預數參數設定", "預收精靈"),
                                        {"預收管理系統", "preout"},
                                        {"期間預收明細", "pdpreout"},
                                        {"客戶預收餘額", "pctmprepay"},
                                        {"預收狀況報表", "ppreoutio"},
                                        {"預收檢核處理", "chkpreout"}}});
}
