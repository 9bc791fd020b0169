#include "framework/kinds/query_dialog.h"

using namespace field;

namespace {

void showPurchaseOfNumber(Form &form, const Desk &desk) {
    followNumber(form, "tradeno", "supno", "tradedate", [&shop = desk.shop](const Value &number) {
        const Row purchase = shop.store.find("inp", "tradeno", number);
        if (!purchase) shop.messages.msgbox("W此資料不在檔內");
        return purchase;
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
            .opened = showPurchaseOfNumber,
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
