#include "framework/kinds/picker.h"
#include "framework/printing/report_window.h"

using namespace field;
using enum ReportColumn::Show;

static Rows customers(const Desk &desk, const Row &chosen) {
    const Value &kind = chosen["ctmkname"];
    return desk.shop.store.read("SELECT * FROM ctm WHERE ctmno BETWEEN ? AND ? AND (? = '' OR ctmkname = ?) "
                                "ORDER BY ctmno",
                                {chosen["xbeginno"], chosen["xendno"], kind, kind});
}

static Rows categories(const Desk &desk, const Values &) {
    return desk.shop.store.read("SELECT DISTINCT ctmkname FROM ctm ORDER BY ctmkname");
}

/// 客戶基本資料列印, and the picker of customer categories that it shares with other windows.
void addCustomerReports(WindowTable &windows) {
    addReportWindow(windows,
                    {
                        .name = "pctm",
                        .title = "客戶基本資料列印",
                        .fields = {from("客戶代號 從", "seekctm", "ctm", "ctmno").byTouch(),
                                   upTo("至", "seekctm", "ctm", "ctmno").byTouch(),
                                   text("客戶類別", "ctmkname").opens("lookctmkind").width(20).keeping()},
                        .layout = "rpctm",
                        .columns = {{"客戶代號", "ctmno", 24},
                                    {"客戶名稱", "ctmname", 50, Wrapped},
                                    {"類別", "ctmkname", 24, Wrapped},
                                    {"電話", "tel1", 30, Wrapped},
                                    {"行動電話", "mobtel", 30, Wrapped},
                                    {"統一編號", "ctmidno", 24},
                                    {"地址", "addressc", 70, Wrapped}},
                        .rows = customers,
                    });
    addPicker(windows, {
                           .name = "lookctmkind",
                           .title = "客戶類別選擇視窗",
                           .key = "ctmkname",
                           .columns = {{"類別", "ctmkname", 20}},
                           .rows = categories,
                       });
}
