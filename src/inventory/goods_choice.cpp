#include "inventory/goods_choice.h"
#include "framework/forms/criteria.h"
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/tick_picker.h"
#include "store/sorted_read.h"
#include <QLineEdit>

using namespace field;

namespace {
/// A criterion with the condition `sql`, whose ? is what was typed into the field. A blank field admits all
/// goods.
Criterion unlessBlank(FormField field, const char *sql) {
    const auto condition = [sql, name = field.column](const Row &chosen) {
        const QString typed = chosen[name].text().trimmed();
        return typed.isEmpty() ? Condition() : Condition{sql, {typed}};
    };
    return {{std::move(field)}, condition};
}

Criterion firstCode() {
    return unlessBlank(from("貨品代號從", "seekgood", "goods", "goodno"), "goodno >= ?");
}
Criterion lastCode() { return unlessBlank(upTo("至", "seekgood", "goods", "goodno"), "goodno <= ?"); }
Criterion nameContains() { return unlessBlank(text("貨品名稱", "goodname").width(60), "instr(goodname, ?)"); }

/// A range of categories. Without its end it admits all of them.
Criterion kinds() {
    const auto between = [](const Row &chosen) {
        if (chosen["xekindno"].isBlank()) return Condition();
        return Condition{"kindno BETWEEN ? AND ?", {chosen["xbkindno"], chosen["xekindno"]}};
    };
    return {{from("貨品類別從", "lookkind", "", "", "xbkindno").width(25),
             upTo("至", "lookkind", "", "", "xekindno").width(25)},
            between};
}

std::optional<Rows> tickGoods(const Desk &desk, TickPickerSpec spec, const Criteria &choice,
                              FormField quantity) {
    spec.title = "貨品基本檔整批代入";
    spec.criteria = choice;
    spec.columns = {{check("選擇", "chktype"), 4},
                    {text("貨品代號", "goodno").readOnly(), 14},
                    {text("貨品名稱", "goodname").readOnly(), 28},
                    {number("目前庫存", "quantity").quantity().readOnly(), 10},
                    {.field = quantity.quantity().width(9), .characters = 11, .confirms = true},
                    {text("單位", "unit").readOnly(), 5},
                    {number("標準售價", "listprice").price().readOnly(), 10}};
    spec.rows = [&](const Desk &, const Row &chosen) {
        const Condition where = choice.where(chosen);
        Rows goods = readSorted(desk.shop.store, {"goods"},
                                "SELECT goodno, goodname, quantity, unit, listprice, cost FROM goods "
                                "WHERE {slice} AND " +
                                    where.sql,
                                where.values, {"goodno"});
        addFields(goods, {"chktype", "tradeqty"});
        return goods;
    };
    const std::optional<Rows> ticked = pickTicked(desk, spec);
    if (!ticked) desk.shop.messages.msgbox("S 無資料代入");
    return ticked;
}

/// The first of barcode, category and name that is filled in decides.
Rows searchGoods(const Desk &desk, const Row &criteria) {
    Store &store = desk.shop.store;
    const QString fields = "SELECT goodno, goodname, spec, gbarcode, quantity FROM goods ";
    const auto typed = [&](const char *field) { return criteria[field].text().trimmed(); };
    const auto search = [&](const char *condition, const char *field, const char *order) {
        return readSorted(store, {"goods"}, fields + "WHERE {slice} AND " + condition, {typed(field)},
                          {order});
    };
    if (!typed("gbarcode").isEmpty())
        return store.read(fields + "WHERE gbarcode = ? ORDER BY id LIMIT 1", {typed("gbarcode")});
    if (!typed("kindno").isEmpty()) return search("instr(kindno, ?) = 1", "kindno", "goodno");
    if (!typed("goodname").isEmpty()) return search("instr(goodname, ?)", "goodname", "goodname");
    return {};
}

/// What is typed into one field locks the others.
void typeIntoOneField(Form &form, const Desk &) {
    for (const std::string &typed : form.columns())
        QObject::connect(static_cast<QLineEdit *>(form.editor(typed)), &QLineEdit::textEdited, &form,
                         [&form, typed](const QString &text) {
                             for (const std::string &other : form.columns())
                                 form.setLocked(other, other != typed && !text.isEmpty());
                         });
}
}

std::optional<Rows> tickGoodsToPurchase(const Desk &desk) {
    return tickGoods(desk, {.name = "ipgoodadd", .all = "全部選取", .none = "全部取消", .script = "stdforms"},
                     {firstCode(), lastCode(), nameContains()}, number("本次進貨數", "tradeqty"));
}

std::optional<Rows> tickGoodsToCount(const Desk &desk) {
    // Goods have no supplier of their own: a supplier stands for all that was ever bought from them.
    const Criteria choice{firstCode(),
                          lastCode(),
                          kinds(),
                          nameContains(),
                          unlessBlank(text("規        格", "spec").width(60), "instr(spec, ?)"),
                          unlessBlank(lookup("主供應商", "supno", "seeksup", "sup").width(10).span(4),
                                      "goodno IN (SELECT goodno FROM ipitem WHERE supno = ?)"),
                          criterion::equal(text("原廠貨號", "sgoodno").width(40).span(4), "sgoodno"),
                          criterion::equal(text("條碼編號", "gbarcode").width(25).span(4), "gbarcode")};
    return tickGoods(desk, {.name = "ogoodadd"}, choice, number("本次數量", "tradeqty").readOnly());
}

/// The search that a right click on the goods code of a line opens.
void addGoodsSearch(WindowTable &windows) {
    addQueryDialog(
        windows, {
                     .name = "getgoods1",
                     .title = "貨品資料查詢選擇",
                     .table = "goods",
                     .key = "goodno",
                     .fields = {text("條碼編號", "gbarcode").span(12), text("貨品名稱", "goodname").span(12),
                                text("貨品類別", "kindno").opens("lookkind").keeping().span(12)},
                     .rows = searchGoods,
                     .hits = {.name = "lookgetg",
                              .title = "貨品資料瀏覽視窗",
                              .key = "goodno",
                              .columns = {{"貨品代號", "goodno", 16},
                                          {"貨品名稱", "goodname", 30},
                                          {"規     格", "spec", 16},
                                          {"條碼編號", "gbarcode", 15},
                                          {"目前庫存", "quantity", 9, ListColumn::Quantity}},
                              .touch = PickerSpec::Double},
                     .opened = typeIntoOneField,
                 });
}
