/*
 * Registers the small windows that find or choose goods, categories, units and the stock in each
 * warehouse. Others open them by name: the goods record opens goodref to copy from and looksqty
 * for stock, and its fields use seekgood, lookkind and lookunit. A picker takes its rows from a
 * named view or from a function here that gets the desk and the opener's arguments. Names and the
 * order of arguments are therefore a contract with the callers.
 */
#include "framework/kinds/query_dialog.h"
#include "trade/goods/goods_code.h"

using namespace field;

namespace {
const std::vector<ListColumn> codeAndName{{"商品代號", "goodno", 20}, {"商品名稱", "goodname", 40}};

FormField goodsCode() { return lookup("商品代號", "goodno", "seekgood", "goods").span(12); }

/// What the goods have in this field, each once. Goods without any don't count.
auto inUse(const char *column) {
    // The statement is put together once, at registration, and kept in the lambda. A column name
    // can't be bound as a parameter, so only fixed names from the code belong here. For unit it
    // reads SELECT DISTINCT unit FROM goods WHERE unit<>'' ORDER BY unit, which leaves out NULL as
    // well.
    return [sql = QString("SELECT DISTINCT %1 FROM goods WHERE %1<>'' ORDER BY %1").arg(column)](
               const Desk &desk, const Values &) { return desk.shop.store.read(sql); };
}

// The first argument is the goods code, and at() throws if the opener passes none.
Rows perWarehouse(const Desk &desk, const Values &arguments) {
    return desk.shop.store.read("SELECT stno, quantity FROM dgoods WHERE goodno=? ORDER BY stno, id",
                                {arguments.at(0)});
}

// Needs the goods code as its first argument too, here as text.
Rows units(const Desk &desk, const Values &arguments) {
    return unitsOf(desk.shop.store, arguments.at(0).text());
}

/// Asks for one goods code.
void addCodeDialog(WindowTable &windows, const QString &name, const QString &title) {
    // The code field is the same lookup as in goodsfmt, so the dialogs made here differ only in
    // name and title.
    addQueryDialog(
        windows, {.name = name, .title = title, .table = "goods", .key = "goodno", .fields = {goodsCode()}});
}
}

void addGoodsPickers(WindowTable &windows) {
    addPicker(windows, {.name = "seekgood",
                        .title = "商品選擇視窗",
                        .key = "goodno",
                        .columns = codeAndName,
                        .view = "goods_sv"});
    // The category has a test of its own, Begins, while the other fields keep the default. The
    // list of hits carries its own name, lookgood, apart from the dialog's.
    addQueryDialog(
        windows, {
                     .name = "goodsfmt",
                     .title = "商品查詢視窗",
                     .table = "goods",
                     .key = "goodno",
                     .fields = {goodsCode(), text("類　　別", "kindno").span(12).opens("lookkind").keeping(),
                                text("貨品名稱", "goodname").span(12), text("貨品規格", "spec").span(12),
                                text("原廠貨號", "sgoodno").span(12)},
                     .tests = {{"kindno", QuerySpec::Begins}},
                     .hits = {.name = "lookgood",
                              .title = "商品資料瀏覽視窗",
                              .key = "goodno",
                              .columns = {{"商品代號", "goodno", 16},
                                          {"商品名稱", "goodname", 30},
                                          {"商品規格", "spec", 20},
                                          {"類別", "kindno", 12},
                                          {"單位", "unit", 6}},
                              .touch = PickerSpec::Double},
                     .wildcards = false,
                 });
    addCodeDialog(windows, "chogood", "商品選擇視窗");
    // copyGoods opens this one and takes the code it returns as the goods to copy from.
    addCodeDialog(windows, "goodref", "商品基本拷貝資料輸入");
    addPicker(windows, {.name = "lookpgood",
                        .title = "貨品銷售單位瀏覽視窗",
                        .key = "goodno",
                        .columns = {{"貨品代號", "goodno", 16},
                                    {"貨品名稱", "goodname", 24},
                                    {"銷售單位", "unit", 8},
                                    {"換算數值", "pqty", 10, ListColumn::Quantity},
                                    {"庫存單位", "ounit", 8}},
                        .rows = units,
                        .touch = PickerSpec::Double,
                        .startCaption = "貨品代號"});
    // Offers the categories that goods already have, so a new one appears here once some goods
    // carry it. The same goes for the units below.
    addPicker(windows, {.name = "lookkind",
                        .title = "商品類別選擇視窗",
                        .key = "kindno",
                        .columns = {{"類別", "kindno", 25}},
                        .rows = inUse("kindno")});
    addPicker(windows, {.name = "lookunit",
                        .title = "商品單位選擇視窗",
                        .key = "unit",
                        .columns = {{"單位", "unit", 4}},
                        .rows = inUse("unit"),
                        .nothing = "S 查無資料"});
    // Opened from the goods record just to look: the caller there ignores the result. Goods
    // without a row in dgoods bring the message under nothing.
    addPicker(windows,
              {.name = "looksqty",
               .title = "分倉庫存查詢",
               .key = "stno",
               .columns = {{"庫別代號", "stno", 12}, {"分倉庫存", "quantity", 14, ListColumn::Quantity}},
               .rows = perWarehouse,
               .touch = PickerSpec::Double,
               .canCancel = false,
               .nothing = "S 無分倉庫存"});
}
