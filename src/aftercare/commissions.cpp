#include "framework/kinds/field_popup.h"
#include "framework/kinds/module_menu.h"
#include "framework/printing/report_window.h"
#include "store/slices.h"
#include "store/sorted_read.h"
#include "trade/sale/new_sale.h"

using namespace field;
using enum ReportColumn::Show;

namespace {
/// The five who may share a commission: the caption, and the fields of the rate and of the amount.
constexpr struct {
    const char *caption, *rate, *amount;
} parties[] = {{"佣金(一)", "rate1", "comm1"},
               {"佣金(二)", "rate2", "comm2"},
               {"佣金(三)", "rate3", "comm3"},
               {"佣金(四)", "rate4", "comm4"},
               {"佣金(五)", "rate5", "comm5"}};

std::optional<Value> changeRates(const Desk &desk, const Values &) {
    FieldPopupSpec popup{.name = "outpcomm", .title = "佣金率輸入視窗", .table = "outp", .fields = {}};
    for (const auto &party : parties)
        popup.fields.push_back(number(party.caption, party.rate).note("％ ").span(6));
    const Row typed = showFields(desk, popup, desk.sale().header(), Editing::Changing);
    for (const auto &party : parties) desk.sale().set(party.rate, typed[party.rate]);
    return std::nullopt;
}

std::vector<ReportColumn> withCommissions(std::vector<ReportColumn> columns) {
    for (const auto &party : parties) columns.push_back({party.caption, party.amount, 20, Amount, true});
    return columns;
}

/// A select list of all fields of a sale, with the amount before tax; it reckons with 5 % whatever the rate
/// of the sale. With `summed`, numbers are added up and their names go there.
Condition saleFields(Names *summed = nullptr) {
    QStringList list;
    for (const schema::Field &field : schema::table("outp")->fields) {
        const QString name = field.name;
        const bool whole = field.type == schema::Type::Integer,
                   adds = summed && (whole || field.type == schema::Type::Number);
        const QString value =
            name == "amount" ? "iratio(o.amount, ?, iif(o.taxmark = ?, ?, ?), 4)" : "o." + name;
        if (adds) summed->push_back(field.name);
        if (adds || name == "amount")
            list << QString("%1(%2) AS [%3:%4]")
                        .arg(adds ? "sum" : "", value, name, whole ? "count" : "amount");
        else
            list << value;
    }
    list << "(SELECT ctmname FROM ctm WHERE ctmno = o.ctmno) AS ctmname";
    return {list.join(", "), {Decimal(100), Decimal(int(TaxKind::Included)), Decimal(105), Decimal(100)}};
}

Rows customerDay(const Desk &desk, const Row &chosen) {
    if (chosen["ctmno"].isBlank()) throw Refusal("S 客戶代號不可為空白");
    auto [list, values] = saleFields();
    values.insert(values.end(), {chosen["ctmno"], chosen["day"]});
    return orRefuse(
        desk.shop.store.read(
            "SELECT " + list +
                " FROM outp o WHERE o.ctmno = ? AND o.tradedate = ? AND o.outmark = 0 ORDER BY o.id",
            values),
        "S 查無資料");
}

Rows customerTotals(const Desk &desk, const Row &chosen, const Going &going) {
    Names summed;
    auto [list, values] = saleFields(&summed);
    values.insert(values.end(), {chosen["xbctmno"], chosen["xectmno"]});
    Sums customers({"ctmno"}, summed);
    const auto add = [&](const Row &row) { customers.add(row); };
    if (!readInSlices(desk.shop.store, slicesOf("outp", "o", chosen),
                      "SELECT " + list +
                          " FROM outp o WHERE {slice} AND +o.ctmno BETWEEN ? AND ? GROUP BY +o.ctmno",
                      values, add, going))
        return {};
    Rows rows = customers.rows();
    sortRows(rows, {"ctmno"}, going);
    return orRefuse(rows, "S 查無資料");
}

Rows goodsLines(const Desk &desk, const Row &chosen, const Going &going) {
    Rows rows;
    const auto add = [&](const Row &line) {
        Row &row = rows.emplace_back(line);
        for (const auto &party : parties) // a line stores the commission of one unit
            row.set(party.amount,
                    Decimal::ratio(lineAmount(desk.shop.settings, line), line[party.rate].number(), 100));
    };
    QString fields = "i.id, i.tradeno, i.tradedate, i.goodno, i.tradeqty, i.saleprice";
    for (const auto &party : parties) fields += QString(", i.%1, i.%2").arg(party.rate, party.amount);
    if (!chosen.has("onlycolumns")) fields = "i.*";
    if (!readInSlices(
            desk.shop.store, slicesOf("opitem", "i", chosen),
            "SELECT " + fields +
                ", g.goodname, o.amount, o.tradetime FROM opitem i "
                "LEFT JOIN outp o ON o.tradeno = i.tradeno LEFT JOIN goods g ON g.goodno = i.goodno "
                "WHERE {slice} AND +i.goodno BETWEEN ? AND ?",
            {chosen["xbgoodno"], chosen["xegoodno"]}, add, going))
        return {};
    sortRows(rows, {"tradeno", "id"}, going);
    blankRepeats(rows, "tradeno", {"tradeno", "tradedate", "tradetime", "amount"});
    return orRefuse(std::move(rows), "S 查無資料");
}

Criteria periodAnd(const Criterion &codes) {
    return {fromDate("銷貨期間 從", "outp", "tradedate"), upToDate("至", "outp", "tradedate"), codes};
}
}

void addCommissions(WindowTable &windows) {
    windows.add("outpcomm", changeRates);
    addModuleMenu(windows, {.name = "commmodule",
                            .title = "佣金分攤精靈功能選擇視窗",
                            .entries = {settingsEntry("佣金分攤參數設定", "佣金分攤"),
                                        {"客戶佣金明細報表", "pdctmcomm"},
                                        {"客戶佣金明細總表", "ptotctmm"},
                                        {"貨品佣金明細總表", "ptotgoodsm"}}});
    addReportWindow(
        windows,
        {.name = "pdctmcomm",
         .title = "客戶佣金明細表",
         .fields = {date("營業日期", "day").starting(presentBusinessDay),
                    lookup("客戶代號", "ctmno", "seekctm", "ctm").shows("ctmname").width(10).span(12)},
         .layout = "rpdctmcomm",
         .columns = withCommissions({{"銷貨單號", "tradeno", 28},
                                     {"時間", "tradetime", 16},
                                     {"未稅金額", "amount", 28, Amount, true}}),
         .groups = {{"客戶名稱", "ctmname", 0}},
         .rows = customerDay});
    addReportWindow(windows, {.name = "ptotctmm",
                              .title = "客戶佣金明細總表",
                              .fields = periodAnd(criterion::customerCodes(nullptr)),
                              .layout = "rptotctmm",
                              .columns = withCommissions({{"客戶代號", "ctmno", 22},
                                                          {"客戶名稱", "ctmname", 38, Wrapped},
                                                          {"未稅金額", "amount", 26, Amount, true}}),
                              .rows = customerTotals});
    addReportWindow(windows, {.name = "ptotgoodsm",
                              .title = "貨品佣金明細總表",
                              .fields = periodAnd(criterion::goodsCodes(nullptr)),
                              .layout = "rptotgoodsm",
                              .columns = withCommissions({{"銷貨單號", "tradeno", 25},
                                                          {"日期", "tradedate", 22},
                                                          {"時間", "tradetime", 13},
                                                          {"貨品名稱", "goodname", 52, Wrapped},
                                                          {"數量", "tradeqty", 16, Quantity},
                                                          {"單價", "saleprice", 20, Price},
                                                          {"單據金額", "amount", 25, Amount, true}}),
                              .rows = goodsLines});
}
