#include "framework/kinds/query_dialog.h"

using namespace field;

static const PickerSpec found{
    .name = "lookctm",
    .title = "客戶資料瀏覽視窗",
    .key = "ctmno",
    .columns = {{"客戶代號", "ctmno", 10},
                {"客  戶  名  稱", "ctmname", 24},
                {"電      話", "tel1", 14},
                {"出生日期", "birthdate", 10},
                {"公  司  地  址", "addressc", 36}},
    .touch = PickerSpec::Double,
};

void addCustomerPickers(WindowTable &windows) {
    const FormField code = lookup("客戶代號", "ctmno", "seekctm", "ctm").span(12);
    const FormField phone = text("電        話", "tel1"), name = text("客戶名稱", "ctmname"),
                    where = address("地　　址", "addressc").phrases(), born = date("出生日期", "birthdate");

    addPicker(windows, {.name = "seekctm",
                        .title = "客戶選擇視窗",
                        .key = "ctmno",
                        .columns = {{"客戶代號", "ctmno", 12}, {"客戶名稱", "ctmname", 40}},
                        .view = "ctm_sv"});
    addQueryDialog(windows, {
                                .name = "ctmsfmt",
                                .title = "客戶查詢視窗",
                                .table = "ctm",
                                .key = "ctmno",
                                .fields = {code, phone, name, where, born, text("會員卡號", "membno"),
                                           text("客戶類別", "ctmkname").opens("lookctmkind").keeping()},
                                .tests = {{"membno", QuerySpec::Begins}, {"ctmkname", QuerySpec::Begins}},
                                .hits = found,
                            });
    // In this query a part of the code is enough.
    addQueryDialog(windows, {
                                .name = "ctmsfmt2",
                                .title = "客戶查詢視窗",
                                .table = "ctm",
                                .key = "ctmno",
                                .fields = {code.anyCode(), phone, name, where, born},
                                .tests = {{"ctmno", QuerySpec::Contains}},
                                .hits = found,
                                .wildcards = false,
                            });
    addQueryDialog(
        windows,
        {.name = "ctmcopy", .title = "客戶資料拷貝視窗", .table = "ctm", .key = "ctmno", .fields = {code}});
}
