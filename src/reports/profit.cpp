#include "core/lookup.h"
#include "framework/kinds/module_menu.h"
#include "framework/printing/report_window.h"
#include "reports/sold_lines.h"
#include "store/sorted_read.h"

using enum ReportColumn::Show;

namespace {
Criteria choice(const Criterion &codes) {
    return {criterion::period("銷售期間 從", nullptr), codes, criterion::shift("o.schno"),
            field::check("標準成本", "lchk")};
}

/// The profit goes by today's cost of the goods, not by that on the day of the sale.
void setProfit(const Settings &settings, const Row &chosen, Row &row) {
    const Decimal sold = row["gamount"].number();
    const Decimal cost =
        Decimal::ratio(row["tradeqty"].number(), row[chosen["lchk"].on() ? "scost" : "cost"].number(), 1,
                       settings.number(Setting::sys_amount_decimals));
    row.set("totcost", cost);
    row.set("profit", sold - cost);
    if (!sold.isZero()) row.set("margin", Decimal::ratio(sold - cost, 100, sold, 1));
}

/// Because the statement has min(), SQLite takes the columns that aren't summed from the first line of each
/// goods.
Rows profitOfGoods(const Desk &desk, const Row &chosen, const Going &going) {
    const SoldLines lines{"i.goodno, sum(i.tradeqty) AS [tradeqty:amount], i.saleprice, "
                          "sum(i.gamount) AS [gamount:amount], i.tradedate, o.schno, min(i.id) AS [id:count]",
                          choice(criterion::goodsCodes("+i.goodno")).where(chosen), "GROUP BY +i.goodno"};
    Sums sums({"goodno"}, {"tradeqty", "gamount"});
    lines.read(
        desk.shop.store, slicesOf("opitem", "i", chosen), [&](const Row &row) { sums.add(row); }, going);
    Rows rows = sums.rows();
    addGoodsFields(desk.shop.store, rows, {"goodname", "kindno", "unit", "quantity", "cost", "scost"}, {},
                   going);
    addFields(rows, {"totcost", "profit", "margin"});
    for (Row &row : rows) setProfit(desk.shop.settings, chosen, row);
    sortRows(rows, {"kindno", "goodno"}, going);
    return rows;
}

Rows profitOfLines(const Desk &desk, const Row &chosen, const Going &going) {
    const SoldLines lines{
        "i.id, i.ctmno, i.tradeqty, i.saleprice, i.gamount, i.tradedate, i.tradeno, i.goodno, "
        "o.schno, (SELECT ctmname FROM ctm WHERE ctmno = i.ctmno) AS ctmname, "
        "(SELECT goodname FROM goods WHERE goodno = i.goodno) AS goodname, "
        "(SELECT cost FROM goods WHERE goodno = i.goodno) AS [cost:amount], "
        "(SELECT scost FROM goods WHERE goodno = i.goodno) AS [scost:amount], "
        "NULL AS totcost, NULL AS profit, NULL AS margin",
        choice(criterion::customerCodes("+i.ctmno")).where(chosen),
        {}};
    Rows rows;
    const auto add = [&](const Row &line) { setProfit(desk.shop.settings, chosen, rows.emplace_back(line)); };
    if (!lines.read(desk.shop.store, slicesOf("opitem", "i", chosen), add, going)) return {};
    sortRows(rows, {"tradeno", "id"}, going);
    return rows;
}

/// Sales without a customer come before the first code.
void withStrangers(Form &form, const Desk &, const Values &) { form.setValue("xbctmno", ""); }

/// Adds what both reports have in common.
ReportSpec withProfit(ReportSpec spec) {
    spec.columns.insert(spec.columns.end(),
                        {{"銷貨金額", "gamount", 25, Amount, true},
                         {"銷貨成本", "totcost", 25, Amount, true},
                         {"毛利", "profit", 24, Amount, true},
                         {.caption = "毛利率%", .field = "margin", .width = 18, .decimals = "1"}});
    spec.complete = [](const Desk &, const Row &chosen, ReportData &data) {
        if (chosen["lchk"].on()) data.layout += '2';
        data.values = joined(data.values, {{"lcrptname", data.layout}});
    };
    spec.costs = {"totcost", "margin"};
    spec.adjustment = {.choices = {{"標準成本", "cost"}}, .layouts = {spec.layout, spec.layout + '2'}};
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
                                         .columns = {{"貨品代號", "goodno", 28},
                                                     {"貨品名稱", "goodname", 48, Wrapped},
                                                     {"數量", "tradeqty", 19, Quantity, true}},
                                         .groups = {{"類別", "kindno", 0}},
                                         .rows = profitOfGoods}));
    addReportWindow(windows, withProfit({.name = "pcprofit",
                                         .title = "期間客戶銷貨毛利表",
                                         .fields = choice(criterion::customerCodes(nullptr)),
                                         .layout = "rpcprofit",
                                         .columns = {{"銷貨單號", "tradeno", 26},
                                                     {"日期", "tradedate", 23},
                                                     {"客戶名稱", "ctmname", 36, Wrapped},
                                                     {"貨品名稱", "goodname", 58, Wrapped},
                                                     {"單價", "saleprice", 20, Price},
                                                     {"數量", "tradeqty", 18, Quantity, true}},
                                         .rows = profitOfLines,
                                         .opened = withStrangers}));
}
