#include "framework/kinds/module_menu.h"
#include "framework/printing/report_window.h"
#include "reports/day_summary.h"
#include "trade/goods/stock.h"
#include "trade/sale/new_sale.h"

using namespace field;
using enum ReportColumn::Show;

namespace {
FormField day() { return date("營業日期", "day").starting(presentBusinessDay); }

FormField smallLayout() {
    return check("小版面", "small").starting([](const Shop &shop) {
        return printsSmallReceipts(shop.settings);
    });
}

const Adjustment largeOrSmall{.choices = {{"小版面", "small"}}};
qint64 isSmall(const Row &chosen) { return chosen["small"].integer(); }

void putSummary(const DaySummary &summary, ReportData &data) {
    data.rows = summary.rows;
    data.values = joined(summary.values, data.values);
}

ReportSpec dayReport() {
    const auto complete = [](const Desk &desk, const Row &chosen, ReportData &data) {
        putSummary(daySummary(desk.shop, chosen["day"].date()), data);
        if (chosen["pengmark"].on()) translateLabels(data.rows);
    };
    return {.name = "pdateclass2",
            .title = "日銷貨統計表",
            .fields = {day(), smallLayout()},
            .layout = "rpdateclass2",
            .faces = {{"rpdateclass2s"}},
            .face = isSmall,
            .complete = complete,
            .adjustment = largeOrSmall,
            .switches = {"pengmark"}};
}

ReportSpec shiftReport() {
    const auto complete = [](const Desk &desk, const Row &chosen, ReportData &data) {
        putSummary(daySummary(desk.shop, chosen["day"].date(), chosen["lcschno"].text()), data);
    };
    const auto current = [](const Shop &shop) { return shop.session.shift; };
    return {.name = "pdateclass3",
            .title = "班別報表",
            .fields = {day(), smallLayout(), text("班　　別", "lcschno").readOnly().starting(current)},
            .layout = "rpdateclass3",
            .faces = {{"rpdateclass3s"}},
            .face = isSmall,
            .complete = complete,
            .adjustment = largeOrSmall};
}

/// Besides the sums and what the goods' record says, a row has the fields of one of its lines.
Rows goodsOfDay(const Desk &desk, const Row &chosen) {
    const Condition where =
        Condition{"o.tradedate = ? AND o.outmark = 0", {chosen["day"]}} &&
        (chosen["lcctmno"].isBlank() ? Condition() : Condition{"+i.ctmno = ?", {chosen["lcctmno"]}});
    Rows rows = desk.shop.store.read(
        QString("SELECT i.*, g.kindno, g.goodname, g.pqty, g.pgoodno, g.unit AS gunit, o.outmark, "
                "coalesce((SELECT nullif(unit, '') FROM goods WHERE goodno = g.pgoodno), g.unit) AS ounit, "
                "sum(i.tradeqty) AS [sendqty1:amount], sum(imul(i.saleprice, i.tradeqty, %1)) AS "
                "[sendamo1:amount], "
                "0 AS [stockqty:amount] FROM outp o CROSS JOIN opitem i ON i.tradeno = o.tradeno "
                "LEFT JOIN goods g ON g.goodno = i.goodno WHERE %2 GROUP BY +i.goodno ORDER BY g.kindno, "
                "i.goodno")
            .arg(QString::number(desk.shop.settings.number(Setting::sys_amount_decimals)), where.sql),
        where.values);
    if (rows.empty()) throw Refusal("S 查無資料");
    for (Row &row : rows) {
        row.set("pqty", stockUnitsIn(row["pqty"]));
        row.set("stockqty", row["sendqty1"].number() * row["pqty"].number());
    }
    return rows;
}

ReportSpec dayGoods() {
    const auto complete = [](const Desk &desk, const Row &chosen, ReportData &data) {
        const Value trait =
            desk.shop.store.readValue("SELECT hobby FROM ctm WHERE ctmno = ?", {chosen["lcctmno"]});
        const Decimal percent = Decimal::leading(trait.text());
        data.values = joined(data.values, {{"nrate", percent.isZero() ? Decimal(1) : percent / 100}});
    };
    const auto withStockUnits = [](const Shop &shop, ReportSpec &spec) {
        if (!shop.settings.on(Setting::goods_unit_conv)) return;
        spec.layout = "rpdaygoods2";
        spec.columns.insert(spec.columns.end() - 1,
                            {{"換算數量", "stockqty", 22, Quantity}, {"單位", "ounit", 13}});
    };
    return {
        .name = "pdaygoods",
        .title = "日商品統計表",
        .fields =
            {day(), smallLayout(),
             lookup("客戶代號", "lcctmno", "seekctm", "ctm", "ctmno").shows("ctmname").width(10).span(12)},
        .layout = "rpdaygoods",
        .columns = {{"商品代號", "goodno", 32},
                    {"商品名稱", "goodname", 56, Wrapped},
                    {"數量", "sendqty1", 20, Quantity, true},
                    {"單位", "gunit", 13},
                    {"金額", "sendamo1", 28, Amount, true}},
        .groups = {{"類別", "kindno", 0}},
        .rows = goodsOfDay,
        .faces = {{"rpdaygoodss"}},
        .face = isSmall,
        .complete = complete,
        .adjustment = largeOrSmall,
        .adapt = withStockUnits};
}

MenuEntry::Test sendsInvoices(bool asFiles) {
    return [asFiles](const Settings &settings) {
        return settings.on(Setting::einv_upload_enabled) &&
               settings.is(Setting::einv_upload_channel, '0') == asFiles;
    };
}
}

void addDayReports(WindowTable &windows) {
    addModuleMenu(windows, {.name = "dateopt",
                            .title = "日報表操作視窗",
                            .entries = {{"日銷貨統計", "pdateclass2"},
                                        {"日商品統計", "pdaygoods"},
                                        MenuEntry{"日發票傳輸", "erecpup1"}.when(sendsInvoices(true)),
                                        MenuEntry{"日發票傳輸", "erecpup"}.when(sendsInvoices(false))},
                            .leave = "結束作業"});
    addReportWindow(windows, dayReport());
    addReportWindow(windows, shiftReport());
    addReportWindow(windows, dayGoods());
}
