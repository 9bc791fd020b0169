/*
 * Builds four purchase reports and registers each as a report window: the printed form of one
 * purchase, the purchase lines of a period, the payments of a period, and supplier statements. A
 * builder function returns a ReportSpec, and its callbacks do the work later: rows reads records
 * for the values chosen in the window, while complete or each adds the values that stand outside
 * the table. Both item reports take their fields from lineFields() and their amounts from
 * addAmounts(), so a change to either shows in both. The callbacks keep nothing between runs and
 * work only from the Desk and the chosen row.
 */
#include "base/dates.h"
#include "core/format.h"
#include "core/lookup.h"
#include "framework/paper/layout_file.h"
#include "framework/printing/report_window.h"
#include "store/sorted_read.h"
#include "trade/inventory/supplier_statement.h"
#include "trade/sale/sale_line.h"

using namespace field;
using enum ReportColumn::Show;

namespace {
/// The fields of a purchase line i, without its record number.
QString lineFields() {
    // The list comes from the schema, so a field added to ipitem is read without a change here.
    // The prefix ties the text to the alias i: a query that uses it must say "ipitem i", and the
    // prefix keeps these fields apart from those of joined tables.
    QStringList names;
    for (const schema::Field &field : schema::tableNamed("ipitem").fields)
        names << QString("i.") + field.name;
    return names.join(", ");
}

/// Gives each line its amount, as gamount.
void addAmounts(const Settings &settings, Rows &lines) {
    // The amount is worked out from the line and the settings through lineAmount(), not summed or
    // rounded in SQL, so both reports show the same figure for the same line.
    addFields(lines, {"gamount"});
    for (Row &line : lines) line.set("gamount", lineAmount(settings, line));
}

// Reads the lines of the one purchase whose number is in ctradeno, in the order of line_no. The
// LEFT JOIN keeps a line whose goods record is gone; it then has no name, spec or barcode, but
// still prints.
Rows linesOfForm(const Desk &desk, const Row &chosen) {
    Rows lines = desk.shop.store.read("SELECT " + lineFields() +
                                          ", goodname, spec, gbarcode, g.unit AS gunit FROM ipitem i "
                                          "LEFT JOIN goods g USING (goodno) WHERE tradeno=? ORDER BY line_no",
                                      {chosen["ctradeno"]});
    addAmounts(desk.shop.settings, lines);
    // Comes after the amounts, so that whatever it adds to the rows never passes through
    // lineAmount().
    fillLastPage(lines);
    return lines;
}

// Adds the values around the table. The header has to be read first, because the supplier is
// looked up by the supno found in it and not by anything the user chose.
void addHeadOfForm(const Desk &desk, const Row &chosen, ReportData &data) {
    const Row header = recordOrBlank(desk.shop.store, "inp", "tradeno", chosen["ctradeno"]);
    const Row supplier = recordOrBlank(desk.shop.store, "sup", "supno", header["supno"]);
    // The header keeps amount and tax apart, so the total is made here: 1000 with a tax of 50
    // gives 1050. Both nTotal and cCapprice are made from this one value and so can't differ.
    const Decimal total = header["amount"].number() + header["tax"].number();
    data.values =
        joined(data.values, {{"cSupno", header["supno"]},
                             {"dTradedate", header["tradedate"]},
                             {"cSupname", supplier["supname"]},
                             {"cTel", supplier["tel1"]},
                             {"cFax", supplier["fax1"]},
                             {"cPayment", header["payment"]},
                             {"cRecpno", header["recpno"]},
                             {"cAddresss", header["addresss"]},
                             {"cStno", header["stno"]},
                             {"nAmount", header["amount"]},
                             {"nTax", header["tax"]},
                             {"nTotal", total},
                             {"cCapprice", capprice(total)},
                             {"cCurtype", header["curtype"]},
                             {"cMonthsec", header["monthsec"]},
                             {"cMonth", monthText(desk.shop.settings, monthOf(header["monthsec"].text()))},
                             {"cSendtype", header["sendtype"]},
                             {"cRemark", header["remark"]},
                             {"cIIsod", ""},
                             {"cIIsos", ""}});
}

// The number can't be typed, as its field is read-only. It comes from the first argument given
// when the window is opened; without arguments the field is left as it was.
ReportSpec purchaseForm() {
    return {
        .name = "pinput",
        .title = "進貨單列印",
        .fields = {text("進貨單號", "ctradeno").readOnly().span(12)},
        .layout = "rpinpfmt2",
        .rows = linesOfForm,
        .complete = addHeadOfForm,
        .opened =
            [](Form &form, const Desk &, const Values &arguments) {
                if (!arguments.empty()) form.setValue("ctradeno", arguments.front());
            },
        .adjustment = {.title = "調整劃面", .report = "進貨單格式調整(Report)"},
    };
}

/// The tax of a purchase stands on its last line only, so that a sum counts it once.
Rows linesOfPeriod(const Desk &desk, const Row &chosen, const Going &going) {
    Rows lines;
    // Without an end date there is no period to cut into slices, so the list stays empty and no
    // query is run.
    if (chosen["xendno"].isBlank()) return lines;
    // The period is read piece by piece on i.tradedate, and {slice} marks where the condition for
    // a piece goes, ahead of the two supplier codes. BETWEEN includes both codes. The LEFT JOINs
    // keep lines whose supplier, goods or header is missing. h.tax is the tax of the whole
    // purchase, so the join repeats it on each of its lines.
    readInSlices(
        desk.shop.store, {"ipitem", "i", "tradedate", chosen["xbeginno"].date(), chosen["xendno"].date()},
        "SELECT " + lineFields() +
            ", supname, goodname, g.unit AS gunit, h.tax FROM ipitem i "
            "LEFT JOIN sup s ON s.supno=i.supno LEFT JOIN goods g ON g.goodno=i.goodno "
            "LEFT JOIN inp h ON h.tradeno=i.tradeno WHERE {slice} AND i.supno BETWEEN ? AND ?",
        {chosen["xbsupno"], chosen["xesupno"]}, [&](const Row &line) { lines.push_back(line); }, going);
    // The loop below compares neighbours only, so the lines of one purchase must stand together
    // before it runs; tradeno in the sort sees to that.
    sortRows(lines, {"tradedate", "tradeno", "line_no"}, going);
    // A purchase of three lines with a tax of 50 arrives with 50 on each, which would add up to
    // 150. The first two are set to zero and the third keeps 50. Writing i + 1 < size() also copes
    // with an empty list, where size() - 1 would wrap round to a huge number.
    for (size_t i = 0; i + 1 < lines.size(); ++i)
        if (lines[i]["tradeno"] == lines[i + 1]["tradeno"]) lines[i].set("tax", Decimal());
    addAmounts(desk.shop.settings, lines);
    return lines;
}

// linesOfPeriod() reads the supplier codes as xbsupno and xesupno, the names given to the two
// fields here, so a name must be changed in both places.
ReportSpec purchaseDetails() {
    return {
        .name = "pdayia",
        .title = "期間進貨資料列印",
        .fields = {fromDate("進貨期間 從", "inp", "tradedate"), upToDate("至", "inp", "tradedate"),
                   from("廠商代號 從", "seeksup", "sup", "supno", "xbsupno").byTouch(),
                   upTo("至", "seeksup", "sup", "supno", "xesupno").byTouch()},
        .layout = "rpdayia",
        .columns = {{"進貨日期", "tradedate", 23},
                    {"進貨單號", "tradeno", 25},
                    {"廠商名稱", "supname", 42, Wrapped},
                    {"貨品代號", "goodno", 32},
                    {"貨品名稱", "goodname", 52, Wrapped},
                    {"數量", "tradeqty", 22, Quantity, true},
                    {"單位", "gunit", 12},
                    {"單價", "saleprice", 21, Price},
                    {"金額", "gamount", 25, Amount, true},
                    {"稅額", "tax", 19, Whole, true}},
        .rows = linesOfPeriod,
    };
}

// The position of a text is the value of kind: 0 by day, 1 by supplier, 2 plain. That number
// indexes orders[] in payments() and picks the face, so a text can't be moved or added alone.
const QStringList paymentOrders{"依日小計", "依廠商做小計", "一般"};

ReportSpec payments() {
    const Criteria choice{criterion::period("付款期間 從", "paydate"), criterion::supplierCodes("supno"),
                          options("查詢方式", "kind", paymentOrders)};
    // choice is captured by value because the callback runs after payments() has returned.
    const auto paid = [choice](const Desk &desk, const Row &chosen, const Going &going) {
        const Condition where = choice.where(chosen);
        // A grouped list must be sorted by its group first, or one group would show up in several
        // pieces. Kind 0 groups by paydate and kind 1 by supno, and each sort begins with that
        // field. Kind 2 has no groups.
        const Names orders[] = {
            {"paydate", "tradeno"}, {"supno", "paydate", "tradeno"}, {"paydate", "supno", "tradeno"}};
        return readSorted(desk.shop.store, {"inp"},
                          "SELECT inp.*, supname FROM inp LEFT JOIN sup USING (supno) WHERE {slice} AND " +
                              where.sql,
                          where.values, orders[chosen["kind"].integer()], going);
    };
    // The spec itself is the list by day, face 0. The entries of faces follow as 1 and 2: the
    // first swaps the group for the supplier, the second removes it.
    return {
        .name = "pdaysis",
        .title = "期間付款明細表",
        .fields = choice,
        .layout = "rpdaysid",
        .columns = {{"付款日期", "paydate", 23},
                    {"進貨單號", "tradeno", 25},
                    {"進貨日期", "tradedate", 23},
                    {"廠商代號", "supno", 22},
                    {"廠商名稱", "supname", 50, Wrapped},
                    {"總計金額", "tamount", 26, Amount, true},
                    {"折讓", "discount", 22, Amount, true},
                    {"實付", "moneypay", 26, Amount, true},
                    {"付款說明", "payrem", 50, Wrapped}},
        .groups = {{"付款日期", "paydate", 0}},
        .rows = paid,
        .faces = {{"rpdaysis",
                   [](ReportData &list) {
                       list.groups = {{"廠商代號", "supno", 0}};
                   }},
                  {"rpdaysig", [](ReportData &list) { list.groups.clear(); }}},
        .face = [](const Row &chosen) { return chosen["kind"].integer(); },
        .adjustment = {.choices = {{"格式", "kind", paymentOrders}}},
    };
}

// Gives one row for each supplier, and stateSupplier() then gets such a row as its subject. The
// codes come from inp and not from sup, so a supplier in the range without purchases gets no
// statement. The month doesn't narrow this list.
Rows suppliersWithPurchases(const Desk &desk, const Row &chosen) {
    chosenMonth(chosen); // refused before the first supplier is read
    Rows suppliers =
        desk.shop.store.read("SELECT DISTINCT supno FROM inp WHERE supno BETWEEN ? AND ? ORDER BY supno",
                             {chosen["lxbeginno"], chosen["lxendno"]});
    if (suppliers.empty()) throw Refusal("S無此查詢資料");
    return suppliers;
}

// Fills the statement of one supplier, with its own rows and its own values.
void stateSupplier(const Desk &desk, const Row &chosen, const Row &subject, ReportData &data) {
    const Row supplier = recordOrBlank(desk.shop.store, "sup", "supno", subject["supno"]);
    SupplierStatement statement = supplierStatement(desk.shop, subject["supno"].text(), chosenMonth(chosen));
    // Only the rows are moved out. The sums read below are other members of statement and are
    // still intact.
    data.rows = std::move(statement.rows);
    // The balance is what was owed earlier plus what is unpaid now: 300 and 200 give 500. Amount,
    // tax and paid are shown beside it but don't enter into it.
    data.values =
        joined(data.values, {{"cPmark", desk.shop.settings.raw(Setting::rpt_supplier_statement_mark)},
                             {"lcMonth", monthText(desk.shop.settings, chosenMonth(chosen))},
                             {"lcSupno", subject["supno"]},
                             {"lcSupname", supplier["supname"]},
                             {"lcTel", supplier["tel1"]},
                             {"lcFax", supplier["fax1"]},
                             {"lcAddresss", supplier["addresss"]},
                             {"lnPredebt", statement.earlier},
                             {"lnPredent", statement.unpaid},
                             {"lnAmount", statement.amount},
                             {"lnTax", statement.tax},
                             {"lnTotpay", statement.paid},
                             {"lnBalance", statement.earlier + statement.unpaid}});
}

ReportSpec statements() {
    return {
        .name = "psupde3",
        .title = "廠商對帳單查詢列印",
        .fields = {from("廠商代號 從", "seeksup", "sup", "supno", "lxbeginno"),
                   upTo("至", "seeksup", "sup", "supno", "lxendno"), criterion::statementMonth()},
        .layout = "rpsupde3",
        .rows = suppliersWithPurchases,
        .each = stateSupplier,
    };
}
}

void addPurchaseReports(WindowTable &windows) {
    // The specs are temporaries that end with the loop, so nothing may hold a reference to one of
    // them afterwards.
    for (const ReportSpec &report : {purchaseForm(), purchaseDetails(), payments(), statements()})
        addReportWindow(windows, report);
}
