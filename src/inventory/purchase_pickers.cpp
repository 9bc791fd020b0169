#include "framework/kinds/query_dialog.h"

using namespace field;

namespace {
constexpr const char *searchFields[] = {"supno", "xbeginno", "xendno"};

/// A number is the answer by itself, so the other fields only show whose purchase it is.
void showPurchase(Form &form, Shop &shop) {
    const Value number = form.value("tradeno");
    for (const char *name : searchFields) form.setLocked(name, !number.isBlank());
    if (number.isBlank()) return;
    Row purchase = shop.store.find("inp", "tradeno", number);
    if (!purchase) {
        shop.messages.msgbox("W此資料不在檔內");
        purchase = shop.store.blank("inp");
    }
    form.show({{"supno", purchase["supno"]},
               {"xbeginno", purchase["tradedate"]},
               {"xendno", purchase["tradedate"]}});
}

void followNumber(Form &form, const Desk &desk) {
    QObject::connect(&form, &Form::left, &form, [&form, &shop = desk.shop](const QString &column) {
        if (column == "tradeno") showPurchase(form, shop);
    });
}

Rows purchasesOf(const Desk &desk, const Row &criteria) {
    return desk.shop.store.read(
        "SELECT tradeno, tradedate, supno, tamount, recpno FROM inp "
        "WHERE tradedate BETWEEN ? AND ? AND ? IN ('', supno) ORDER BY tradedate, tradeno",
        {criteria["xbeginno"], criteria["xendno"], criteria["supno"]});
}
}

void addPurchasePickers(WindowTable &windows) {
    const std::vector<ListColumn> columns{
        {"進貨單號", "tradeno", 11},
        {"進貨日期", "tradedate", 10},
        {"廠商代號", "supno", 10},
        {.caption = "廠商名稱", .characters = 24, .text = lookedUp("sup", "supname", "supno")},
        {"進貨金額", "tamount", 11, ListColumn::Amount},
        {"發票號碼", "recpno", 12}};

    addQueryDialog(
        windows,
        {
            .name = "inpsfmt",
            .title = "廠商進貨查詢處理",
            .table = "inp",
            .key = "tradeno",
            .fields = {lookup("進貨單號", "tradeno", "seekinp", "inp").anyCode().span(12),
                       lookup("廠商代號", "supno", "seeksup", "sup").shows("supname").span(12),
                       section("查詢進貨日期範圍"), fromDate("從:").today(), upToDate("至:").today()},
            .rows = purchasesOf,
            .hits = {.name = "lookinp",
                     .title = "進貨單據瀏覽",
                     .key = "tradeno",
                     .columns = columns,
                     .script = "stdforms"},
            .alwaysLists = true,
            .opened = followNumber,
            .script = "stdforms",
        });
    addPicker(windows, {
                           .name = "seekinp",
                           .title = "廠商進貨單查詢視窗",
                           .key = "tradeno",
                           .columns = columns,
                           .view = "inp_sv",
                           .cancel = PickerSpec::AnswersNothing,
                       });
}
