/*
 * Builds three stock reports and registers them: stock by warehouse, stock by goods, and the
 * sheets of a stock count. In each, rows fetches the records and complete then sets the values
 * around the table; for stock by goods it also drops rows. Stock by warehouse has two sources, the
 * quantities stored in dgoods or a reckoning from the documents up to a day, and both lead into
 * the same filter and sort. Where a report has several faces, a number worked out from the user's
 * choices picks one.
 */
#include "base/big5.h"
#include "core/format.h"
#include "core/lookup.h"
#include "framework/printing/report_window.h"
#include "store/sorted_read.h"
#include "trade/inventory/movements.h"
#include <QRegularExpression>

using namespace field;
using enum ReportColumn::Show;

namespace {
// Two reports share this criterion. stockOfDay() also reads its answer directly as kindno, with
// blank meaning all categories, so the name can't be changed here alone.
Criterion kind() {
    return criterion::equal(text("類　　別", "kindno").width(25).opens("lookkind").keeping(), "kindno");
}

// This and isStopped() must keep the same signature, because stockByWarehouse() picks one of the
// two with a conditional expression.
bool isEmpty(const Row &row) { return row["quantity"].isBlank(); }
bool isStopped(const Row &row) { return row["stopmark"].integer() == 1; }

// Both ends belong to the range. Codes are ranked by big5::compare() and not by QString's own
// order, which goes by Unicode. A range the wrong way round lets nothing through: from B to A, the
// code B passes the first test and fails the second.
bool within(const Value &code, const Value &first, const Value &last) {
    const auto inOrder = [](const Value &a, const Value &b) {
        return big5::compare(a.text(), b.text()) <= 0;
    };
    return inOrder(first, code) && inOrder(code, last);
}

/// The stock at the end of the chosen day, in the rows of storedStock(). Nothing when it was stopped.
std::optional<Rows> stockOfDay(Shop &shop, const Row &chosen, const Going &going) {
    Rows rows;
    // No day gives an empty list, not nullopt, so the caller doesn't take it for a stopped run.
    if (chosen["lastday"].isBlank()) return rows;
    const auto stocks = stockByDocuments(shop.store, shop.settings, chosen["lastday"].date(), going);
    if (!stocks) return std::nullopt;
    rows = rowsOf(*stocks);
    // stockByDocuments() is given only the day, so the ranges of goods and warehouses are applied
    // afterwards. Doing it before the lookups below spares them the rows that won't be shown.
    std::erase_if(rows, [&](const Row &row) {
        return !within(row["goodno"], chosen["xbgoodno"], chosen["xegoodno"]) ||
               !within(row["stno"], chosen["xbstno"], chosen["xestno"]);
    });
    addFields(rows, {"tradeqty", "stname"});
    const Names ofGoods{"goodname", "listprice", "unit", "kindno", "stopmark"};
    if (!addGoodsFields(shop.store, rows, ofGoods, going)) return std::nullopt;
    for (Row &row : rows) {
        row.set("tradeqty", row["quantity"]);
        // This is one query for each row, which is another reason to cut the rows down first.
        row.set("stname", shop.store.readValue("SELECT stname FROM stock WHERE stno=?", {row["stno"]}));
    }
    // The category can't be tested earlier, since kindno only comes into the rows with
    // addGoodsFields().
    if (!chosen["kindno"].isBlank())
        std::erase_if(rows, [&](const Row &row) { return row["kindno"] != chosen["kindno"]; });
    return rows;
}

// Reads the stored quantities with the conditions of the window. The quantity is written as
// d.quantity because goods has a field of that name too, and the bare name would be ambiguous.
std::optional<Rows> storedStock(Store &store, const Condition &where, const Going &going) {
    Rows rows;
    const QString sql =
        "SELECT stno, goodno, d.quantity, goodname, listprice, unit, kindno, stopmark, stname "
        "FROM dgoods d LEFT JOIN goods USING (goodno) LEFT JOIN stock USING (stno) "
        "WHERE {slice} AND " +
        where.sql;
    const auto keep = [&](const Row &row) { rows.push_back(row); };
    // A run that was stopped gives nullopt, and the rows gathered so far are dropped, so that a
    // partial list isn't printed as if it were whole.
    return readInSlices(store, {"dgoods", "d"}, sql, where.values, keep, going) ? std::optional(rows)
                                                                                : std::nullopt;
}

ReportSpec stockByWarehouse() {
    // Only the value '0' of the setting hides the box for recomputing.
    const auto offered = [](const Shop &shop) {
        return !shop.settings.is(Setting::rpt_stock_recalc_option, '0');
    };
    const Criteria choice{criterion::goodsCodes("+goodno"),
                          criterion::warehouseCodes("+stno"),
                          kind(),
                          date("計算止日", "lastday").today(),
                          options("列印方式", "omitted", {"庫存為零不印", "停產不印"}).startingWith(1),
                          check("不印小計", "plain").span(6),
                          check("重新計算庫存量", "recompute").span(6).when(offered)};
    const auto stock = [choice](const Desk &desk, const Row &chosen, const Going &going) {
        // Only the stored stock is filtered by choice.where(). stockOfDay() applies the ranges and
        // the category itself, so a criterion added to choice needs a matching test there.
        std::optional<Rows> rows = chosen["recompute"].on()
                                       ? stockOfDay(desk.shop, chosen, going)
                                       : storedStock(desk.shop.store, choice.where(chosen), going);
        // A stopped run ends with an empty list and without the message that orRefuse() carries
        // for one that found nothing.
        if (!rows) return Rows();
        // The option leaves out one sort of row or the other, not both: 0 drops empty stock and
        // keeps stopped goods, 1 drops stopped goods and keeps empty stock.
        std::erase_if(*rows, chosen["omitted"].on() ? isStopped : isEmpty);
        // The list is grouped by goodno, so the warehouses of one article must stand together.
        sortRows(*rows, {"goodno", "stno"});
        return orRefuse(std::move(*rows), "W無此資料");
    };
    const auto complete = [](const Desk &, const Row &chosen, ReportData &data) {
        data.values =
            joined(data.values, {{"cK", chosen["kindno"].isBlank() ? Value("全部") : chosen["kindno"]}});
        if (!chosen["recompute"].on())
            data.criteria.remove(QRegularExpression("計算止日 \\S*")); // it's today's stock
    };
    // The value of the box plain is the number of the face: 0 is this spec with its subtotals by
    // goods, 1 is rpdgqty2, which has no groups.
    return {
        .name = "pdgqty",
        .title = "貨品分倉庫存列印",
        .fields = choice,
        .layout = "rpdgqty",
        .columns = {{"貨品代號", "goodno", 32},
                    {"貨品名稱", "goodname", 62, Wrapped},
                    {"庫別代號", "stno", 22},
                    {"庫別名稱", "stname", 30},
                    {"庫存數量", "quantity", 27, Quantity, true},
                    {"單位", "unit", 13}},
        .groups = {{"貨品代號", "goodno", 0}},
        .rows = stock,
        .faces = {{"rpdgqty2", [](ReportData &list) { list.groups.clear(); }}},
        .face = [](const Row &chosen) { return chosen["plain"].integer(); },
        .complete = complete,
        .adjustment = {.choices = {{"格式", "kind", {"庫存表", "不印小計"}}}},
    };
}

ReportSpec stockOfGoods() {
    // Both options list 是 first, so 否 has the value 1. A field that is on therefore means that
    // such goods are not printed, as its name says and its caption does not.
    const Criteria choice{criterion::goodsCodes("+goodno"), kind(), section(""),
                          options("庫存為零是否列印", "noempty", {"是", "否"}).span(6),
                          options("停產是否列印", "nostopped", {"是", "否"}).span(6)};
    const auto goods = [choice](const Desk &desk, const Row &chosen, const Going &going) {
        const Condition where = choice.where(chosen);
        // The refusal looks at the goods that were found, before complete removes any from the
        // list.
        return orRefuse(readSorted(desk.shop.store, {"goods"},
                                   "SELECT * FROM goods WHERE {slice} AND " + where.sql, where.values,
                                   {"goodno"}, going),
                        "W無此資料");
    };
    // The two sums are of all chosen goods, also of those that aren't printed.
    const auto complete = [](const Desk &, const Row &chosen, ReportData &data) {
        // Each sum adds the field once for each article, whatever its quantity: costs of 10 and 20
        // give 30. They must be taken before the two steps below shorten the rows.
        data.values = joined(data.values, {{"nTotcost", sumOf(data.rows, "cost")},
                                           {"nTotprice", sumOf(data.rows, "listprice")}});
        // Here the two tests are independent, so both can apply to one list, unlike the single
        // option in stockByWarehouse().
        if (chosen["noempty"].on()) std::erase_if(data.rows, isEmpty);
        if (chosen["nostopped"].on()) std::erase_if(data.rows, isStopped);
    };
    return {
        .name = "pgqty",
        .title = "貨品庫存報表列印",
        .fields = choice,
        .layout = "rpgqty",
        .columns = {{"貨品代號", "goodno", 30},
                    {"貨品名稱", "goodname", 55, Wrapped},
                    {"類別", "kindno", 22, Wrapped},
                    {"庫存數量", "quantity", 25, Quantity, true},
                    {"單位", "unit", 12},
                    {"平均成本", "cost", 21, Price},
                    {"標準售價", "listprice", 21, Price}},
        .rows = goods,
        .complete = complete,
        .costs = {"ntotcost"},
    };
}

/// Goods have no brand, so the last two orders go by their category.
Rows countedLines(const Desk &desk, const Row &chosen, const Going &going) {
    // The position matches the choices of the order field in countSheets(). The last two begin
    // with kindno, and countSheet() relies on that when it treats 3 and above as grouped by
    // category.
    const Names orders[] = {{"pkno"},
                            {"stno", "goodno"},
                            {"goodno", "stno"},
                            {"kindno", "stno", "goodno"},
                            {"kindno", "goodno", "stno"}};
    // A sheet covers one count in one warehouse, as both must match. The cost of the goods is read
    // as gcost, so that it doesn't take the place of the line's own cost, which the report prints.
    return orRefuse(readSorted(desk.shop.store, {"sgitem", "l"},
                               "SELECT l.*, goodname, kindno, g.cost AS gcost FROM sgitem l "
                               "LEFT JOIN goods g USING (goodno) WHERE {slice} AND tradeno=? AND stno=?",
                               {chosen["tradeno"], chosen["stno"]}, orders[chosen["order"].integer()], going),
                    "S無資料");
}

/// The sheet to count from has room to write in, and tells no result.
void leaveRoom(ReportData &list) {
    // Keeps the number, code, name and present stock, and drops the counted quantity, the
    // difference and the cost. This depends on the order of the columns in countSheets(). The new
    // column shows blank, the rule to write on that addHeadOfCount() supplies.
    list.columns.resize(4);
    list.columns.push_back({"實際盤點", "blank", 34});
}

void groupByKind(ReportData &list) { list.groups = {{"類別", "kindno", 0}}; }

// Adds 1 for a sheet to count from and 2 for grouping by category. A counted sheet in order 0
// gives 0, the plain spec; a sheet to count from in order 3 gives 1 + 2 = 3, the last entry of
// faces.
qint64 countSheet(const Row &chosen) {
    const bool toCountFrom = !chosen["counted"].on(), byKind = chosen["order"].integer() >= 3;
    return toCountFrom + 2 * byKind;
}

void addHeadOfCount(const Desk &desk, const Row &chosen, ReportData &data) {
    const Row header = desk.shop.store.find("sgoods", "tradeno", chosen["tradeno"]);
    if (header) {
        data.values = joined(data.values, {{"lddatadate", header["datadate"]}, {"lcRem", header["remark"]}});
        // Replaces the whole line of criteria with the number, date and warehouse of the count.
        // When no count is found, the line stays as it was, while the title and the blank are
        // still set below.
        data.criteria =
            QString("盤點單號 %1  盤點日期 %2  庫別 %3")
                .arg(header["tradeno"].text(), dateText(desk.shop.settings, header["datadate"].date()),
                     chosen["stno"].text());
    }
    data.title = chosen["counted"].on() ? "實盤表" : "預盤表";
    data.values = joined(data.values, {{"blank", "＿＿＿＿＿＿＿"}});
}

ReportSpec countSheets() {
    // When the window is opened with the number of a count, the form starts with that record. An
    // unknown number leaves the form as it is.
    const auto ofCount = [](Form &form, const Desk &desk, const Values &arguments) {
        if (arguments.empty()) return;
        if (const Row header = desk.shop.store.find("sgoods", "tradeno", arguments.front()))
            form.show(header);
    };
    return {
        .name = "pchkstock",
        .title = "貨品盤點列印",
        .fields = {lookup("盤點單號", "tradeno", "seekchkst", "sgoods").width(15),
                   lookup("庫       別", "stno", "seekstock", "stock").width(10),
                   options("報表格式", "counted", {"預盤表", "實盤表"}).span(6).startingWith(1),
                   choice("排序方式", "order",
                          {"依建立順序", "庫別+貨號", "貨號+庫別", "廠牌+庫別+貨號", "廠牌+貨號+庫別"})},
        .layout = "rpchkst1",
        .columns = {{"序", "pkno", 13, Whole},
                    {"貨品代號", "goodno", 30},
                    {"貨品名稱", "goodname", 52, Wrapped},
                    {"目前庫存", "baseqty", 23, Quantity, true},
                    {"實際盤點", "factqty", 23, Quantity, true},
                    {"盤盈/虧", "tradeqty", 23, Quantity, true},
                    {"成本", "cost", 21, Price}},
        .rows = countedLines,
        .faces = {{"rpchkst", leaveRoom},
                  {"rpchkst1m", groupByKind},
                  {"rpchkstm",
                   [](ReportData &list) {
                       // The two changes touch different parts, the columns and the groups, so
                       // they combine freely.
                       leaveRoom(list);
                       groupByKind(list);
                   }}},
        .face = countSheet,
        .complete = addHeadOfCount,
        .opened = ofCount,
        .adjustment = {.choices = {{"格式", "kind", {"實盤表", "預盤表"}}, {"廠牌", "brand"}}},
    };
}
}

void addStockReports(WindowTable &windows) {
    for (const ReportSpec &report : {stockByWarehouse(), stockOfGoods(), countSheets()})
        addReportWindow(windows, report);
}
