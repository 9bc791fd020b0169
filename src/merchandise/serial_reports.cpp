/*
 * Registers three reports on serial numbers: warranty certificates, a list unit by unit and a
 * count by goods. Each report uses one list of criteria twice, as the fields of its window and in
 * the function that reads its rows, so what is asked is also what is tested. unitsOf turns the
 * choice into a condition and reads the units; countsOf builds on it and adds them up.
 */
#include "framework/printing/report_window.h"
#include "merchandise/serial_rows.h"
#include "trade/goods/serials.h"

using namespace field;
using enum ReportColumn::Show;

namespace {
// The column is written with `s`, the alias that serialsWithNames gives the record. The last two
// names are the fields for the lower and upper bound; startWithoutLowerBounds reaches the lower
// one by its name.
Criterion serials() {
    return criterion::codes("商品序號 從", "seekpdsn", "pdsn", "sno", "s.sno", {"xbsno", "xesno"});
}
Criterion goods() {
    return criterion::codes("商品代號 從", "seekgood", "goods", "goodno", "s.goodno",
                            {"xbgoodno", "xegoodno"});
}
// `query` names the window for a wider search. The count by goods passes one, the list unit by
// unit leaves it empty.
Criterion customer(const QString &query = {}) {
    return criterion::equal(lookup("客戶代號", "ctmno", "seekctm", "ctm").width(10).searches(query),
                            "s.ctmno");
}
Criterion supplier(const QString &query = {}) {
    return criterion::equal(lookup("廠商代號", "supno", "seeksup", "sup").width(10).searches(query),
                            "s.supno");
}
Criterion goneOut() {
    return {{options("資料型態", "kind", {"已出庫", "未出庫", "全部"}).startingWith(0)},
            [](const Row &chosen) {
                // A unit is out when it has a document of going out and hasn't come back. The
                // outer parentheses are needed for the line below: NOT binds tighter than AND, so
                // without them it would negate the first comparison alone.
                const QString isOut = "(s.otradeno<>'' AND NOT " + unitIsBack + ')';
                // The order follows the options: 0 takes the units that are out, 1 the others, and
                // 2 the constant 1, which is true for each record. A new or moved option needs the
                // same change here.
                return Condition{QStringList{isOut, "NOT " + isOut, "1"}.at(chosen["kind"].integer())};
            }};
}
/// A period that starts with the earliest date of going out, which is blank as long as any unit is in stock.
Criterion outDates() {
    // Keeps the test that period builds on `s.outdate` and replaces only the two fields in which
    // the dates are entered.
    Criterion days = criterion::period("", "s.outdate");
    days.fields = {fromDate("出庫日期 從", "pdsn", "outdate"), upToDate("至", "pdsn", "outdate")};
    return days;
}

auto unitsOf(const Criteria &choice) {
    // Holds a copy of the criteria, because those in addSerialReports are locals and gone by the
    // time a report is run.
    return [choice](const Desk &desk, const Row &chosen, const Going &going) {
        Rows units = serialsWithNames(desk.shop.store, choice.where(chosen), going);
        // An empty result ends here, so countsOf gets at least one unit to count.
        if (units.empty()) throw Refusal("W無此資料");
        return units;
    };
}

auto countsOf(const Criteria &choice) {
    // Reads through unitsOf and so shares its condition and its refusal. If `going` stops the
    // reading early, the counts cover only the units read so far.
    return [units = unitsOf(choice)](const Desk &desk, const Row &chosen, const Going &going) {
        Rows rows = units(desk, chosen, going);
        addFields(rows, {"qty"});
        // The units arrive by serial number, with the same goods scattered among them; sorting
        // brings them together before they are added up.
        sortRows(rows, {"goodno"});
        Sums counts({"goodno"}, {"qty"});
        for (Row &unit : rows) {
            // Each unit counts as 1, so the sum is the number of units: three of G1 and two of G2
            // give two rows, with 3 and 2.
            unit.set("qty", Decimal(1));
            counts.add(unit);
        }
        return counts.rows();
    };
}

void startWithoutLowerBounds(Form &form, const Desk &, const Values &) {
    // Blanks only the two lower bounds; the upper ones keep what the form has put there. The names
    // must be those given in serials() and goods().
    form.show({{"xbsno", ""}, {"xbgoodno", ""}});
}
}

/// Warranty certificates, and the serial numbers one by one or counted by goods.
void addSerialReports(WindowTable &windows) {
    const Criteria range{serials()}, stock{goods(), customer("ctmsfmt"), supplier("supsfmt"), goneOut()},
        detail{outDates(), serials(), goods(), customer(), supplier(), goneOut()};
    addReportWindow(windows, {.name = "ppdsn",
                              .title = "保固證書列印處理",
                              .fields = range,
                              .layout = "rppdsn",
                              .rows = unitsOf(range)});
    addReportWindow(windows, {.name = "pdsnqty",
                              .title = "貨品序號明細表",
                              .fields = stock,
                              .layout = "rpdsnqty",
                              .columns = {{"商品代號", "goodno", 44},
                                          {"商品名稱", "goodname", 110, Wrapped},
                                          {"數量", "qty", 28, Whole, true}},
                              .rows = countsOf(stock)});
    // The names of goods, supplier and customer come with the rows from serialsWithNames, so these
    // columns need no lookup of their own.
    addReportWindow(windows, {.name = "pdaysn",
                              .title = "貨品序號明細表",
                              .fields = detail,
                              .layout = "rpdaysn",
                              .columns = {{"商品序號", "sno", 36, Wrapped},
                                          {"商品代號", "goodno", 26, Wrapped},
                                          {"商品名稱", "goodname", 38, Wrapped},
                                          {"廠商名稱", "supname", 36, Wrapped},
                                          {"入庫單號", "itradeno", 24},
                                          {"入庫日期", "indate", 21},
                                          {"客戶名稱", "ctmname", 26, Wrapped},
                                          {"出庫單號", "otradeno", 24},
                                          {"出庫日期", "outdate", 21},
                                          {"保固止日", "wddate", 21}},
                              .rows = unitsOf(detail),
                              .opened = startWithoutLowerBounds});
}
