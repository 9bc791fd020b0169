#include "core/format.h"
#include "core/lookup.h"
#include "framework/printing/report_window.h"
#include "reports/sold_lines.h"
#include "store/sorted_read.h"
#include "trade/sale/sale.h"

using enum ReportColumn::Show;
using List = ListColumn;

namespace {
constexpr criterion::Ends days{"ldbdate", "ldedate"};

Criterion period() { return criterion::period("交易日期 從", nullptr, criterion::Since::Ever, days); }

Criteria saleChoice(const char *customer) {
    return {period(), criterion::shift("o.schno"), criterion::staff("o.salesno"),
            criterion::customer(customer)};
}

Rows linesOfSales(const Desk &desk, const Row &chosen, const Going &going) {
    const Settings &settings = desk.shop.settings;
    Rows rows;
    QHash<QString, Value> known; // most texts come again and again
    const auto shared = [&](const QString &text) {
        const auto found = known.constFind(text);
        return found != known.cend() ? *found : *known.insert(text, text);
    };
    const SoldLines lines{"i.tradedate, i.tradeno, o.schno, o.tradetime, (SELECT goodname FROM goods WHERE "
                          "goodno = i.goodno) AS goodname, "
                          "i.tradeqty, i.gamount, o.amount, iif(i.recpno = '', o.recpno, i.recpno) AS "
                          "recpno, o.tax, o.tamount, "
                          "'' AS tradedate2, '' AS tamount2, i.ctmno, i.goodno, o.taxmark, o.cashpay, "
                          "o.crdpay, i.tradeno AS tradeno2, "
                          "o.tax AS tax2, i.line_no, '' AS payment, o.debtamt, iround(o.tamount, 0) AS "
                          "[tamount3:amount], i.rem",
                          saleChoice("i.ctmno").where(chosen), "ORDER BY i.tradedate, i.id"};
    const auto add = [&](const Row &line) {
        Row &row = rows.emplace_back(line);
        row.set("goodname", shared((line["goodname"].text().trimmed() + ' ' + line["rem"].text()).trimmed()));
        row.set("tradedate2", shared(dateText(settings, line["tradedate"].date())));
        const int decimals = settings.number(Setting::sys_amount_decimals);
        row.set("tamount2", shared(line["tamount"].number().text(decimals).rightJustified(14)));
        for (const char *field : {"goodno", "ctmno", "schno", "tradetime"})
            row.set(field, shared(line[field].text()));
        row.set("tradeno2", line["tradeno"]);
    };
    lines.read(desk.shop.store, slicesOf("opitem", "i", chosen, days), add, going);
    if (!chosen["prepeat"].on())
        blankRepeats(
            rows, "tradeno2",
            {"tradedate2", "tradeno", "tamount2", "schno", "tradetime", "recpno", "amount", "tax", "tamount"},
            going);
    return rows;
}

ReportSpec lineQuery() {
    return {.name = "chkgoods",
            .title = "交易明細查詢系統",
            .fields = saleChoice("i.ctmno"),
            .layout = "rpchkgoods",
            .columns = {{"銷售日期", "tradedate2", 23},
                        {"單據單號", "tradeno", 26},
                        {"發票號碼", "recpno", 27},
                        {"班別", "schno", 22},
                        {"時間", "tradetime", 13},
                        {"商品名稱", "goodname", 54, Wrapped},
                        {"數量", "tradeqty", 17, Quantity, true},
                        {"小計金額", "gamount", 24, Amount, true},
                        {"單據金額", "amount", 24, Amount, true},
                        {"外加稅金", "tax", 20, Amount, true},
                        {"含稅金額", "tamount", 24, Amount, true}},
            .list = {{"銷售日期", "tradedate2", 10},
                     {"單據單號", "tradeno", 11},
                     {"發票號碼", "recpno", 11},
                     {"班別", "schno", 6},
                     {"時間", "tradetime", 5},
                     {"商品名稱", "goodname", 17},
                     {"小計金額", "gamount", 7, List::Amount},
                     {"單據金額", "amount", 7, List::Amount},
                     {"數量", "tradeqty", 5, List::Quantity},
                     {"外加稅金", "tax", 7, List::Amount},
                     {"含稅金額", "tamount", 8, List::Amount}},
            .rows = linesOfSales,
            .switches = {"prepeat"}};
}

Rows sales(const Desk &desk, const Row &chosen, const Going &going) {
    const Condition where = saleChoice("o.ctmno").where(chosen);
    Rows rows;
    readInSlices(
        desk.shop.store, slicesOf("outp", "o", chosen, days),
        QString("SELECT o.tradedate, o.tradeno, o.tradetime, (SELECT ctmname FROM ctm WHERE ctmno = o.ctmno) "
                "AS ctmname, "
                "o.tamount, o.discount, o.billpay, o.crdpay, o.othpay1, o.othpay2, o.othpay3, "
                "iround(o.cashpay - o.retcash, %1) AS [rcash:amount], o.salesno "
                "FROM outp o WHERE {slice} AND o.outmark = 0 AND %2")
            .arg(QString::number(desk.shop.settings.number(Setting::sys_amount_decimals)), where.sql),
        where.values, [&](const Row &row) { rows.push_back(row); }, going);
    sortRows(rows, {"tradedate", "tradeno"}, going);
    return rows;
}

void nameOwnTenders(const Shop &shop, ReportSpec &spec) {
    for (const TenderFacts &each : tenders()) {
        const QString name = ownTenderName(shop.settings, each);
        if (name.isEmpty()) continue;
        for (ReportColumn &column : spec.columns)
            if (column.field == each.field) column.caption = name;
        for (List &column : spec.list)
            if (column.field == each.field) column.caption = name;
    }
}

/// nSumtamount and so on.
void addSums(const Desk &, const Row &, ReportData &data) {
    for (const std::string field :
         {"tamount", "discount", "billpay", "crdpay", "othpay1", "othpay2", "othpay3", "rcash"})
        data.values = joined(data.values, {{("nsum" + field).c_str(), sumOf(data.rows, field)}});
}

ReportSpec saleQuery() {
    return {.name = "chkgoods2",
            .title = "交易總表查詢系統",
            .fields = saleChoice("o.ctmno"),
            .layout = "rpchkgoods2",
            .columns = {{"銷售單號", "tradeno", 25},
                        {"日期", "tradedate", 22},
                        {"時間", "tradetime", 13},
                        {"客戶名稱", "ctmname", 28, Wrapped},
                        {"員工", "salesno", 15},
                        {"銷貨總計", "tamount", 24, Amount, true},
                        {"銷貨折讓", "discount", 20, Amount, true},
                        {"禮券", "billpay", 20, Amount, true},
                        {"刷卡", "crdpay", 23, Amount, true},
                        {"其他一", "othpay1", 20, Amount, true},
                        {"其他二", "othpay2", 20, Amount, true},
                        {"其他三", "othpay3", 20, Amount, true},
                        {"實收現金", "rcash", 24, Amount, true}},
            .list = {{"銷售單號", "tradeno", 11},
                     {"日期", "tradedate", 10},
                     {"其他一", "othpay1", 6, List::Amount},
                     {"時間", "tradetime", 5},
                     {"客戶名稱", "ctmname", 12},
                     {"銷貨總計", "tamount", 7, List::Amount},
                     {"銷貨折讓", "discount", 7, List::Amount},
                     {"禮券", "billpay", 5, List::Amount},
                     {"刷卡", "crdpay", 6, List::Amount},
                     {"其他二", "othpay2", 6, List::Amount},
                     {"其他三", "othpay3", 6, List::Amount},
                     {"實收現金", "rcash", 7, List::Amount},
                     {"員工", "salesno", 5}},
            .rows = sales,
            .complete = addSums,
            .adapt = nameOwnTenders};
}

Criteria goodsChoice() {
    Criterion goods = criterion::goodsCodes("+i.goodno");
    goods.fields[0] = goods.fields[0].startingWith("");
    return {goods, period(), criterion::shift("o.schno"), criterion::staff("o.salesno"),
            field::options("排序方式", "order", {"金額", "數量"}).note("(大->小)").span(4)};
}

Rows goodsSold(const Desk &desk, const Row &chosen, const Going &going) {
    const SaleRules rules = SaleRules::from(desk.shop.settings);
    const SoldLines lines{QString("i.goodno, sum(i.tradeqty) AS [tradeqty:amount], "
                                  "sum(imul(i.tradeqty, i.saleprice, %1)) AS [saleprice:amount]")
                              .arg(rules.amountDecimals),
                          goodsChoice().where(chosen), "GROUP BY +i.goodno"};
    Sums sums({"goodno"}, {"tradeqty", "saleprice"});
    const auto add = [&](const Row &row) { sums.add(row); };
    if (!lines.read(desk.shop.store, slicesOf("opitem", "i", chosen, days), add, going)) return {};
    Rows rows = sums.rows();
    if (rows.empty()) throw Refusal("S查無資料");
    std::erase_if(rows, [](const Row &row) { return row["tradeqty"].isBlank(); });
    if (!addGoodsFields(desk.shop.store, rows, {"goodname", "unit", "cost"}, going)) return {};
    addFields(rows, {"aveprice"});
    for (Row &row : rows)
        row.set("aveprice",
                Decimal::ratio(row["saleprice"].number(), 1, row["tradeqty"].number(), rules.priceDecimals));
    sortRows(rows, {chosen["order"].on() ? "-tradeqty" : "-saleprice", "goodno"}, going);
    return rows;
}

ReportSpec goodsQuery() {
    return {.name = "chktran",
            .title = "商品統計查詢系統",
            .fields = goodsChoice(),
            .layout = "rpchktran",
            .columns = {{"商品代號", "goodno", 32},
                        {"商品名稱", "goodname", 62, Wrapped},
                        {"數量累計", "tradeqty", 24, Quantity, true},
                        {"單位", "unit", 13},
                        {"平均售價", "aveprice", 24, Price},
                        {"金額總計", "saleprice", 30, Amount, true}},
            .list = {{"商品代號", "goodno", 16},
                     {"商品名稱", "goodname", 32},
                     {"數量累計", "tradeqty", 10, List::Quantity},
                     {"單位", "unit", 5},
                     {"平均售價", "aveprice", 10, List::Price},
                     {"金額總計", "saleprice", 13, List::Amount}},
            .rows = goodsSold,
            .listing = {.takesNothing = true}};
}
}

void addSalesQueries(WindowTable &windows) {
    addReportWindow(windows, lineQuery());
    addReportWindow(windows, saleQuery());
    addReportWindow(windows, goodsQuery());
}
