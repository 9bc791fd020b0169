#include "framework/kinds/picker.h"
#include "framework/printing/report_window.h"
#include "store/sorted_read.h"

using namespace field;
using enum ReportColumn::Show;

static Criteria choice() {
    Criterion codes =
        criterion::codes("客戶代號 從", "seekctm", "ctm", "ctmno", "ctmno", {"xbeginno", "xendno"});
    for (FormField &end : codes.fields) end = end.byTouch();
    return {codes, criterion::equal(text("客戶類別", "ctmkname").opens("lookctmkind").width(20).keeping(),
                                    "ctmkname")};
}

static Rows customers(const Desk &desk, const Row &chosen, const Going &going) {
    const Condition where = choice().where(chosen);
    return readSorted(desk.shop.store, {"ctm"}, "SELECT * FROM ctm WHERE {slice} AND " + where.sql,
                      where.values, {"ctmno"}, going);
}

static Rows categories(const Desk &desk, const Values &) {
    return desk.shop.store.read("SELECT DISTINCT ctmkname FROM ctm ORDER BY ctmkname");
}

/// 客戶基本資料列印, and the picker of customer categories that it shares with other windows.
void addCustomerReports(WindowTable &windows) {
    addReportWindow(windows, {
                                 .name = "pctm",
                                 .title = "客戶基本資料列印",
                                 .fields = choice(),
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
