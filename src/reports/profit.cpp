#include "core/lookup.h"
#include "framework/kinds/module_menu.h"
#include "framework/printing/report_window.h"
#include "reports/sold_lines.h"
#include "store/sorted_read.h"
#include "trade/inventory/average_cost.h"
#include "trade/sale/sale.h"

using enum ReportColumn::Show;

namespace {
Criteria choice(const Criterion &codes) {
    return {criterion::period("銷售期間 從", nullptr), codes, criterion::shift("o.schno"),
            field::check("標準成本", "lchk")};
}

/// A question that has the tax in a line's amount at the place of %1. Lines of another tax class bear none;
/// one that was returned has the class of the one that was sold.
SoldLines withTax(const QString &select, Condition where, const QString &rest = {}) {
    const QString tax =
        "iif(o.taxmark = ? AND coalesce(iif(o.mtradeno = '', i.dtype, (SELECT s.dtype FROM opitem s "
        "WHERE s.tradeno = o.mtradeno AND s.pkno = i.bpkno)), '') = '', "
        "i.gamount - iratio(i.gamount, ?, ? + o.taxrate, 5), 0)";
    const Decimal kind = int(TaxKind::Included), percent = 100;
    where.values.insert(where.values.begin(), {kind, percent, percent});
    return {select.arg(tax), std::move(where), rest};
}

/// The profit goes by today's cost of the goods, not by that on the day of the sale. Nothing is rounded
/// before it is printed, so that both reports have the same totals. False when it was stopped.
bool addProfit(const Shop &shop, const Row &chosen, Rows &rows, const Going &going) {
    const Names ofGoods{"goodname", "kindno", "unit", "quantity", "cost", "scost", "pgoodno", "pqty"};
    if (!addGoodsFields(shop.store, rows, ofGoods, going)) return false;
    addFields(rows, {"totcost", "profit", "margin"}, going);
    QHash<QString, Decimal> costs;
    size_t done = 0;
    for (Row &row : rows) {
        if (++done % 10'000 == 0 && going && !going(1)) return false;
        auto cost = costs.constFind(row["goodno"].text());
        if (cost == costs.cend())
            cost = costs.insert(row["goodno"].text(),
                                chosen["lchk"].on() ? row["scost"].number() : averageCostOf(shop, row));
        const Decimal sold = row["gamount"].number() - row["tax"].number(),
                      total = row["tradeqty"].number() * *cost;
        row.set("totcost", total);
        row.set("profit", sold - total);
        if (!sold.isZero() && !total.isZero()) row.set("margin", Decimal::ratio(sold - total, 100, sold, 1));
    }
    return true;
}

/// Because the statement has min(), SQLite takes the columns that aren't summed from the first line of each
/// goods.
Rows profitOfGoods(const Desk &desk, const Row &chosen, const Going &going) {
    const SoldLines lines = withTax(
        "i.goodno, sum(i.tradeqty) AS [tradeqty:amount], i.saleprice, sum(i.gamount) AS [gamount:amount], "
        "sum(%1) AS [tax:amount], i.tradedate, o.schno, min(i.id) AS [id:count]",
        choice(criterion::goodsCodes("+i.goodno")).where(chosen), "GROUP BY +i.goodno");
    Sums sums({"goodno"}, {"tradeqty", "gamount", "tax"});
    const auto add = [&](const Row &row) { sums.add(row); };
    if (!lines.read(desk.shop.store, slicesOf("opitem", "i", chosen), add, going)) return {};
    Rows rows = sums.rows();
    if (!addProfit(desk.shop, chosen, rows, going)) return {};
    sortRows(rows, {"kindno", "goodno"}, going);
    return rows;
}

Rows profitOfLines(const Desk &desk, const Row &chosen, const Going &going) {
    const SoldLines lines =
        withTax("i.id, i.ctmno, i.tradeqty, i.saleprice, i.gamount, %1 AS [tax:amount], i.tradedate, "
                "i.tradeno, i.goodno, o.schno, (SELECT ctmname FROM ctm WHERE ctmno = i.ctmno) AS ctmname",
                choice(criterion::customerCodes("+i.ctmno")).where(chosen));
    Rows rows;
    const auto add = [&](const Row &line) { rows.push_back(line); };
    if (!lines.read(desk.shop.store, slicesOf("opitem", "i", chosen), add, going) ||
        !addProfit(desk.shop, chosen, rows, going))
        return {};
    sortRows(rows, {"tradeno", "id"}, going);
    return rows;
}

/// Sales without a customer come before the first code.
void withStrangers(Form &form, const Desk &, const Values &) { form.setValue("xbctmno", ""); }

/// Adds what both reports have in common.
ReportSpec withProfit(ReportSpec spec) {
    spec.columns.insert(spec.columns.end(),
                        {{"銷貨金額", "gamount", 24, Amount, true},
                         {"內含稅額", "tax", 21, Amount, true},
                         {"銷貨成本", "totcost", 24, Amount, true},
                         {"毛利", "profit", 23, Amount, true},
                         {.caption = "毛利率%", .field = "margin", .width = 16, .decimals = "1"}});
    spec.faces = {{spec.layout + '2'}};
    spec.face = [](const Row &chosen) { return chosen["lchk"].integer(); };
    spec.complete = [](const Desk &, const Row &, ReportData &data) {
        data.values = joined(data.values, {{"lcrptname", data.layout}});
    };
    spec.costs = {"totcost", "margin"};
    spec.adjustment = {.choices = {{"標準成本", "cost"}}};
    return spec;
}

MenuEntry switchedBy(Setting setting, const QString &caption, const QString &window) {
    return MenuEntry{caption, window}.needs(
        [setting](const Settings &settings) { return settings.on(setting); },
        "S 請至進階參數的報表精靈啟動" + caption);
}
}

void addProfitReports(WindowTable &windows) {
    addModuleMenu(
        windows, {.name = "rptmodule",
                  .title = "報表精靈功能選擇視窗",
                  .entries = {switchedBy(Setting::rpt_profit_total_enabled, "銷貨毛利總計表", "pprofit"),
                              switchedBy(Setting::rpt_profit_detail_enabled, "銷貨毛利明細表", "pcprofit")}});
    addReportWindow(windows, withProfit({.name = "pprofit",
                                         .title = "期間貨品銷貨毛利表",
                                         .fields = choice(criterion::goodsCodes(nullptr)),
                                         .layout = "rpprofit",
                                         .columns = {{"貨品代號", "goodno", 26},
                                                     {"貨品名稱", "goodname", 36, Wrapped},
                                                     {"數量", "tradeqty", 17, Quantity, true}},
                                         .groups = {{"類別", "kindno", 0}},
                                         .rows = profitOfGoods}));
    addReportWindow(windows, withProfit({.name = "pcprofit",
                                         .title = "期間客戶銷貨毛利表",
                                         .fields = choice(criterion::customerCodes(nullptr)),
                                         .layout = "rpcprofit",
                                         .columns = {{"銷貨單號", "tradeno", 26},
                                                     {"日期", "tradedate", 23},
                                                     {"客戶名稱", "ctmname", 36, Wrapped},
                                                     {"貨品名稱", "goodname", 42, Wrapped},
                                                     {"單價", "saleprice", 20, Price},
                                                     {"數量", "tradeqty", 18, Quantity, true}},
                                         .rows = profitOfLines,
                                         .opened = withStrangers}));
}
