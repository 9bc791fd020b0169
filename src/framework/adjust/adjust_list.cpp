/*
 * Holds a fixed table of how single windows differ in their adjustment, and looks a window up in
 * it. adjustmentOf() walks the table from top to bottom and takes the first entry whose name and
 * condition fit, so the order of the entries counts. A window that isn't listed gets a plain entry
 * made on the spot.
 */
#include "framework/adjust/adjust_list.h"

using namespace field;

static const std::vector<Adjustment> &list() {
    static const QString reports = "調整處理視窗";
    static const FormField small = check("小版面", "small"), cost = check("標準成本", "cost");
    // The order in `layouts` follows the counting rule of `choice`: for pchkstock the second kind
    // (1) with brand set (1) gives 1 + 2 * 1 = 3, which is rpchkstm. Another choice in the first
    // field would shift the places of the second.
    static const std::vector<Adjustment> all{
        {"goods", "商品資料建立系統調整劃面"},
        {"posgset", "商品目錄設定系統調整劃面"},
        {"ctm", "客戶資料建立系統調整劃面"},
        {"adpoint", "客戶資料建立系統調整劃面"},
        {"sales", "員工資料建立系統調整劃面"},
        {"possch", "班別資料建立系統調整劃面"},
        {"usermark", "密碼資料建立系統調整劃面"},
        {"stock", "庫別資料建立系統調整劃面"},
        {"sup", "廠商資料建立系統調整劃面"},
        {"input", "進貨單管理調整劃面"},
        {.window = "pinput",
         .title = "調整劃面",
         .layouts = {"rpinpfmt2"},
         .report = "進貨單格式調整(Report)"},

        {"plabelc",
         reports,
         {options("標籤紙", "paper", {"連續標籤紙", "A4 標籤紙"})},
         {"lplabelt", "lplabelc"}},
        {"pdaysis",
         reports,
         {options("格式", "kind", {"依日小計", "依廠商做小計", "一般"})},
         {"rpdaysid", "rpdaysis", "rpdaysig"}},
        {"pdgqty", reports, {options("格式", "kind", {"庫存表", "不印小計"})}, {"rpdgqty", "rpdgqty2"}},
        {"pchkstock",
         reports,
         {options("格式", "kind", {"實盤表", "預盤表"}), check("廠牌", "brand")},
         {"rpchkst1", "rpchkst", "rpchkst1m", "rpchkstm"}},
        {"pprofit", reports, {cost}, {"rpprofit", "rpprofit2"}},
        {"pcprofit", reports, {cost}, {"rpcprofit", "rpcprofit2"}},
        {"pdateclass2", reports, {small}, {"rpdateclass2", "rpdateclass2s"}},
        {"pdateclass3", reports, {small}, {"rpdateclass3", "rpdateclass3s"}},
        {.window = "pdaygoods",
         .title = reports,
         .choice = {small},
         .layouts = {"rpdaygoods", "rpdaygoodss"},
         .condition = [](const Settings &s) { return s.is(Setting::goods_unit_conv, '0'); }},
        {"pdaygoods", reports, {small}, {"rpdaygoods2", "rpdaygoodss"}},

        {"output4", ""},
        {"updsys", ""},
        {"downsys", ""},
        {"downsysnv", ""},
    };
    return all;
}

Adjustment adjustmentOf(const QString &window, bool isReport, const Settings &settings) {
    // pdaygoods stands twice: the entry with a condition wins when goods_unit_conv is '0',
    // otherwise the search goes on to the plain one, which must stay behind it.
    for (const Adjustment &each : list())
        if (!each.window.compare(window, Qt::CaseInsensitive) &&
            (!each.condition || each.condition(settings)))
            return each;
    return {window, isReport ? "調整處理視窗" : "調整視窗"};
}
