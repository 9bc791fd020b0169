#include "framework/printing/report_window.h"
#include "store/slices.h"

using namespace field;
using enum ReportColumn::Show;

namespace {
/// The lines, i, of one kind of document. Unlike the stock itself, they count also when a sale is voided, and
/// always for their stock goods.
struct Source {
    const char *kind;
    int sign;
    Slices slices;
    QString select; ///< of the lines of one goods, each with tradedate, stno, wtradeqty, remark and voided
};

std::vector<Source> sources(QDate last) {
    const QString traded = "SELECT i.*, h.stno, %4 AS [voided:count], "
                           "(SELECT %3name FROM %3 WHERE %3no = i.%3no) AS remark "
                           "FROM %1 i LEFT JOIN %2 h ON h.tradeno = i.tradeno "
                           "WHERE {slice} AND iif(i.goodno2 = '', i.goodno, i.goodno2) = ?";
    const QString counted = "SELECT i.*, h.datadate AS tradedate, 0 AS [wtradeqty:amount], '' AS remark, "
                            "0 AS [voided:count] "
                            "FROM sgitem i CROSS JOIN sgoods h ON h.tradeno = i.tradeno "
                            "WHERE {slice} AND +i.goodno = ?";
    return {{"進貨", 1, {"ipitem", "i", "tradedate", {}, last}, traded.arg("ipitem", "inp", "sup", "0")},
            {"盤點", 1, {"sgitem", "i"}, counted},
            {"銷貨",
             -1,
             {"opitem", "i", "tradedate", {}, last},
             traded.arg("opitem", "outp", "ctm", "coalesce(h.outmark, 0)")}};
}

/// The stock before the period comes first, in one row. The kind of each movement stands in goodno.
Rows movements(const Desk &desk, const Row &chosen, const Going &going) {
    if (chosen["lcgoodno"].isBlank()) throw Refusal("W貨品代號未輸入!");
    const QDate first = chosen["xbeginno"].date(), last = chosen["xendno"].date();
    const bool stockUnits = desk.shop.settings.on(Setting::goods_unit_conv);
    const Row blank =
        joined(desk.shop.store.blank("opitem"), blankRow({"stno", "remark", "ctmname", "balance"}));
    Rows rows;
    std::optional<Decimal> opening;
    int done = 0;
    for (const Source &source : sources(std::max(last, first.addDays(-1)))) {
        const auto add = [&](const Row &line) {
            if (!chosen["lcstno"].isBlank() && line["stno"] != chosen["lcstno"]) return;
            const bool converted = stockUnits && !line["wtradeqty"].isBlank();
            const Decimal quantity = line[converted ? "wtradeqty" : "tradeqty"].number() * source.sign;
            const QDate day = line["tradedate"].date();
            if (day < first) opening = opening.value_or(0) + quantity;
            if (day < first || day > last) return;
            Row &row = rows.emplace_back(blank);
            row.take(line);
            row.set("goodno", source.kind);
            row.set("tradeqty", quantity);
            if (source.sign < 0) row.set("ctmname", line["remark"]);
            if (line["voided"].on()) row.set("remark", "(作廢) " + line["remark"].text());
        };
        const Going part = stretch(going, done / 3.0, (done + 1) / 3.0);
        if (!readInSlices(desk.shop.store, source.slices, source.select, {chosen["lcgoodno"]}, add, part))
            return {};
        ++done;
    }
    if (opening)
        rows.emplace_back(blank).take(
            {{"goodno", "上期庫存"}, {"tradedate", first.addDays(-1)}, {"tradeqty", *opening}});
    if (rows.empty()) throw Refusal("W無此資料");
    sortRows(rows, {"tradedate"});
    Decimal balance;
    for (Row &row : rows) row.set("balance", balance += row["tradeqty"].number());
    return rows;
}

void offerWarehouses(const Shop &shop, ReportSpec &spec) {
    for (const Row &each : shop.store.read("SELECT stno, stname FROM stock ORDER BY stno"))
        spec.fields.back().choices.emplace_back(each["stno"].text(),
                                                each["stno"].text() + ' ' + each["stname"].text());
}

void nameGoods(const Desk &desk, const Row &chosen, ReportData &data) {
    const Value name =
        desk.shop.store.readValue("SELECT goodname FROM goods WHERE goodno = ?", {chosen["lcgoodno"]});
    data.values = joined(data.values, {{"lcgoodname", name}});
}
}

void addGoodsMovements(WindowTable &windows) {
    FormField warehouse = choice("庫        別", "lcstno", {});
    warehouse.choices = {{"", ""}};
    addReportWindow(
        windows,
        {.name = "pgio",
         .title = "貨品進出狀況列印",
         .fields = Criteria{lookup("貨品代號", "lcgoodno", "seekgood", "goods", "goodno")
                                .shows("goodname")
                                .width(20)
                                .span(12),
                            criterion::period("查詢期間 從", nullptr, criterion::Since::Today), warehouse},
         .layout = "rpgio",
         .columns = {{"日期", "tradedate", 23},
                     {"類別", "goodno", 20},
                     {"單號", "tradeno", 30},
                     {"庫別", "stno", 18},
                     {"客戶/廠商", "remark", 48, Wrapped},
                     {"進出數量", "tradeqty", 23, Quantity},
                     {"結存數量", "balance", 23, Quantity}},
         .groups = {{"貨品名稱", "lcgoodname", 0}},
         .rows = movements,
         .complete = nameGoods,
         .adapt = offerWarehouses});
}
