/*
 * Builds the seven report windows on customer points and prepayments. Each spec function returns
 * plain data: the fields to fill in, the columns, a function that reads the rows and, for some, a
 * completing step that adds values for the layout. List reports turn the filled form into an SQL
 * condition and read through readSorted, while the statements walk the lines of statementOf and
 * carry its running balance. The desk and the filled form reach these functions only when a report
 * runs, so the specs themselves hold no shop state.
 */
#include "customers/prepayment_papers.h"
#include "framework/printing/report_window.h"
#include "store/sorted_read.h"
#include "trade/customers/ledger.h"

// For points and for prepayments alike: the balances, the statement of one customer, the documents of a
// period.
using namespace field;
using enum ReportColumn::Show;

namespace {
/// In the reports of points a touch on a code opens the picker; in those of prepayments a right click
/// searches.
Criterion customers(Balance balance, const char *column, criterion::Ends names) {
    Criterion codes = criterion::codes("客戶代號 從", "seekctm", "ctm", "ctmno", column, names);
    for (FormField &end : codes.fields) {
        end = balance == Balance::Points ? end.byTouch() : end.searches("ctmsfmt");
        if (balance == Balance::Prepaid) end.tip = "按滑鼠二下可瀏覽資料,按滑鼠右鍵可查詢客戶資料";
    }
    return codes;
}

FormField oneCustomer() {
    return lookup("客戶代號", "lcctmno", "seekctm", "ctm", "ctmno").width(10).shows("ctmname").span(12);
}

/// A period that at first runs from the first prepayment to the last.
Criterion paymentDays(const char *column) {
    Criterion days =
        criterion::period("收款期間 從", column, criterion::Since::Ever, {"lcbdayno", "lcedayno"});
    // Each end gets its own query: min for the beginning of the period, max for its end. The word
    // is chosen here, but the query waits until it is given a shop.
    for (FormField &end : days.fields)
        end = end.starting(
            [extreme = end.range == FormField::Begin ? "min" : "max"](const Shop &shop) -> Value {
                // Only documents that pass realDocuments count, the same test documentsWhere
                // applies, so the first period offered spans what the report can list. With no
                // such document the query still yields one row, holding null.
                return shop.store
                    .readValue(QString("SELECT %1(datadate) FROM preout WHERE %2")
                                   .arg(extreme, realDocuments(Balance::Prepaid)))
                    .date();
            });
    return days;
}

// The mark {slice} must stay in the text, as readSorted works through the table in parts. The
// condition follows AND without brackets, so it must not be empty or have an OR at its top level.
Rows customersWhere(Store &store, const Condition &where, const Going &going) {
    return readSorted(store, {"ctm"}, "SELECT * FROM ctm WHERE {slice} AND " + where.sql, where.values,
                      {"ctmno"}, going);
}

/// The documents with `more` fields of their customers, which are blank where there is no record.
Rows documentsWhere(Store &store, Balance balance, const Condition &where, const QString &more,
                    const Names &order, const Going &going) {
    // The table is named d in the query, so criteria on documents can write d.ctmno whichever of
    // the two tables is read.
    const QString table = balance == Balance::Points ? "adpoint" : "preout";
    // Joining on the lowest id keeps a document single when a code has several customer records:
    // with ids 3 and 8 for one code, it appears once, with the fields of 3. The left join keeps
    // documents whose customer has no record. All four texts go in with one call of arg, so a
    // percent sign inside one of them is not taken for a place marker.
    return readSorted(store, {table, "d"},
                      QString("SELECT d.*, %1 FROM %2 d LEFT JOIN ctm c "
                              "ON c.id = (SELECT min(id) FROM ctm WHERE ctmno = d.ctmno) "
                              "WHERE {slice} AND %3 AND (%4)")
                          .arg(more, table, realDocuments(balance), where.sql),
                      where.values, order, going);
}

/// What came in during the period. The field for all that was added also has what is brought forward, which
/// would count in its total.
Decimal cameIn(const StatementLine &line, Decimal added) {
    // With 500 brought forward and 200 added in the period, the column adds up to 200, not 700.
    return line.kind == StatementLine::BroughtForward ? Decimal() : added;
}

// The customer is named once, in the title and as lcctmname for the layout, because the columns of
// the statements do not show the name.
void addCustomerName(const Desk &desk, const Row &chosen, ReportData &data) {
    const Value name =
        desk.shop.store.readValue("SELECT ctmname FROM ctm WHERE ctmno = ?", {chosen["lcctmno"]});
    data.values = joined({{"lcctmname", name.text()}}, data.values);
    data.title += "　" + name.text();
}

// Hands the layout its own name as lcptype.
void nameLayout(const Desk &, const Row &, ReportData &data) {
    data.values = joined({{"lcptype", data.layout}}, data.values);
}

ReportSpec pointBalances() {
    // The choice serves twice: its fields make up the form, and its where turns the filled form
    // into SQL. The rows function holds a copy, because this local is gone when the report runs.
    const Criteria choice{customers(Balance::Points, "ctmno", {"cbctmno", "cectmno"}),
                          criterion::period("出生日期 從", "birthdate", criterion::Since::Ever,
                                            {"dbbirthdate", "debirthdate"})};
    return {.name = "pctmpoint",
            .title = "客戶點數異動明細",
            .fields = choice,
            .layout = "rpctmpoint",
            .columns = {{"客戶代號", "ctmno", 26},
                        {"客戶名稱", "ctmname", 44, Wrapped},
                        {"會員卡號", "membno", 34},
                        {"行動電話", "mobtel", 32},
                        {"出生日期", "birthdate", 24},
                        {"剩餘點數", "pointqty", 26, Quantity, true}},
            .rows =
                [choice](const Desk &desk, const Row &chosen, const Going &going) {
                    return orRefuse(customersWhere(desk.shop.store, choice.where(chosen), going),
                                    "S 查無資料");
                },
            .complete = nameLayout};
}

// Turns each line of the statement into a row that looks alike whether it comes from a sale, an
// adjustment or no document at all. A blank member is refused before anything is read.
Rows pointStatement(const Desk &desk, const Row &chosen, const Going &going) {
    Store &store = desk.shop.store;
    const Value &member = chosen["lcctmno"], &first = chosen["ldbdayno"], &last = chosen["ldedayno"];
    if (member.isBlank()) throw Refusal("W請輸入會員代號!");
    // line.kind is the index here, so the order must follow the values of StatementLine's kinds.
    const char *const kinds[] = {"前期", openingNumber, "異動單", "銷貨單"};
    // Every row starts as a copy of this one, so fields that a line's record lacks are still
    // present. The three names added are worked out here and do not come from a record.
    const Row blank = joined(store.blank("outp"), blankRow({"pointstat", "camein", "balance"}));
    Rows rows;
    for (const StatementLine &line :
         statementOf(store, Balance::Points, member.text(), first.date(), last.date(), going)) {
        // The reference holds only within this turn of the loop, as the next emplace_back may move
        // the rows.
        Row &row = rows.emplace_back(blank);
        // A line without a record, such as a balance brought forward, shows its change as added
        // points. This has to come before the next step, which reads addpoint from the row to fill
        // camein.
        row.take(line.record ? line.record : Row{{"addpoint", line.change}});
        row.take({{"pointstat", kinds[line.kind]},
                  {"camein", cameIn(line, row["addpoint"].number())},
                  {"balance", line.balance}});
    }
    // The text passed in runs straight on into the ctmno condition, so it must bring its own WHERE
    // and end where a condition can follow.
    const auto hasAny = [&](const QString &records) {
        return bool(
            store.readOne("SELECT id FROM " + records + " ctmno = ? AND tradedate BETWEEN ? AND ? LIMIT 1",
                          {member, first.date(), last.date()}));
    };
    // An empty statement is refused only if the customer also has no unvoided sale and no
    // adjustment in the period. If either exists, the report comes out without lines. The second
    // query runs only when the first finds nothing.
    if (rows.empty() && !hasAny("outp WHERE outmark = 0 AND") && !hasAny("adpoint WHERE"))
        throw Refusal("S查無資料");
    return rows;
}

ReportSpec pointStatements() {
    // These criteria are used for their fields alone. pointStatement reads the customer and both
    // days from the form itself, so the period names no column.
    return {.name = "ppointio",
            .title = "客戶點數異動明細",
            .fields =
                Criteria{oneCustomer(), criterion::period("查詢期間 從", nullptr, criterion::Since::Ever,
                                                          {"ldbdayno", "ldedayno"})},
            .layout = "rppointio",
            .columns = {{"日期", "tradedate", 24},
                        {"類別", "pointstat", 18},
                        {"單號", "tradeno", 32},
                        {"備註", "remark", 44, Wrapped},
                        {"加值點數", "camein", 22, Quantity, true},
                        {"扣點點數", "usepoint", 22, Quantity, true},
                        {"結餘點數", "balance", 24, Quantity}},
            .rows = pointStatement,
            .complete = [](const Desk &desk, const Row &chosen, ReportData &data) {
                // The spec has room for one completing step, so both are called from here.
                addCustomerName(desk, chosen, data);
                nameLayout(desk, chosen, data);
            }};
}

ReportSpec pointAdjustments() {
    // instr looks for the typed text literally, where LIKE would treat percent signs and
    // underscores as wildcards: 5% finds only remarks that contain those two characters. Spaces
    // around the typed text are dropped first.
    const Criterion remark({text("備註", "cremark").width(40).span(12)}, [](const Row &chosen) {
        return Condition{"instr(d.remark, ?) > 0", {chosen["cremark"].text().trimmed()}};
    });
    // ctmno needs its d. because the joined customer table has a column of that name too.
    const Criteria choice{
        customers(Balance::Points, "d.ctmno", {"cbctmno", "cectmno"}),
        criterion::period("查詢期間 從", "tradedate", criterion::Since::Ever, {"dbdate", "dedate"}), remark};
    return {.name = "pdchgpoint",
            .title = "期間點數異動明細",
            .fields = choice,
            .layout = "rpdchgpoint",
            .columns = {{"異動日期", "tradedate", 22},
                        {"異動單號", "tradeno", 26},
                        {"客戶代號", "ctmno", 22},
                        {"客戶名稱", "ctmname", 34, Wrapped},
                        {"備註", "remark", 40, Wrapped},
                        {"加值點數", "addpoint", 21, Quantity, true},
                        {"扣點點數", "usepoint", 21, Quantity, true}},
            .rows =
                [choice](const Desk &desk, const Row &chosen, const Going &going) {
                    return orRefuse(documentsWhere(desk.shop.store, Balance::Points, choice.where(chosen),
                                                   "c.ctmname", {"tradedate"}, going),
                                    "S 查無資料");
                },
            .complete = nameLayout};
}

ReportSpec prepaidBalances() {
    // When ticked, this drops only balances of exactly zero, so a negative one stays in the list.
    // Unticked, it sets no condition.
    const Criterion notEmpty({check("排除無預數餘額", "nonzero").span(12)}, [](const Row &chosen) {
        return chosen["nonzero"].on() ? Condition{"prepay <> 0"} : Condition{};
    });
    const Criteria choice{customers(Balance::Prepaid, "ctmno", {"lcbctmno", "lcectmno"}), notEmpty};
    return {.name = "pctmprepay",
            .title = "客戶預收餘額表",
            .fields = choice,
            .layout = "rpctmprepay",
            .columns = {{"客戶代號", "ctmno", 26},
                        {"客戶名稱", "ctmname", 62, Wrapped},
                        {"電話", "tel1", 34},
                        {"行動電話", "mobtel", 34},
                        {"預收餘額", "prepay", 30, Amount, true}},
            .rows = [choice](const Desk &desk, const Row &chosen, const Going &going) {
                // Unlike in pointBalances, the rows go back as they are, so a choice that matches
                // nobody gives an empty list.
                return customersWhere(desk.shop.store, choice.where(chosen), going);
            }};
}

// Builds each row field by field, since prepayments and sales name their numbers and amounts
// differently.
Rows prepaidStatement(const Desk &desk, const Row &chosen, const Going &going) {
    if (chosen["lcctmno"].isBlank()) throw Refusal("S客戶代號不可為空白!");
    // As in pointStatement, the order must follow the values of StatementLine's kinds.
    const char *const kinds[] = {"前期預收", openingNumber, "預收單", "銷貨單"};
    Rows rows;
    for (const StatementLine &line :
         statementOf(desk.shop.store, Balance::Prepaid, chosen["lcctmno"].text(), chosen["lcbdayno"].date(),
                     chosen["lcedayno"].date(), going)) {
        const bool sale = line.kind == StatementLine::Sale, paid = line.kind == StatementLine::Document;
        // The change of a line goes to one side only. A line brought forward with 1000, a
        // prepayment of 300 and a sale with a change of 200 give preamt 1000, 300, 0, then camein
        // 0, 300, 0 and useprepay 0, 0, 200.
        const Decimal added = sale ? Decimal() : line.change;
        // A sale is numbered by tradeno and other records by cashino; a line without a record gets
        // an empty number. The date is taken from the line, which has one even without a record.
        // cashpay and subpay are read only for prepayments and are zero elsewhere.
        rows.push_back({{"tradeno", line.record ? line.record[sale ? "tradeno" : "cashino"] : Value("")},
                        {"kindno", kinds[line.kind]},
                        {"cashpay", paid ? line.record["cashpay"].number() : Decimal()},
                        {"subpay", paid ? line.record["subpay"].number() : Decimal()},
                        {"preamt", added},
                        {"camein", cameIn(line, added)},
                        {"useprepay", sale ? line.change : Decimal()},
                        {"tradedate", line.date},
                        {"balance", line.balance}});
    }
    return orRefuse(std::move(rows), "S無資料");
}

// The period names no column because prepaidStatement reads lcbdayno and lcedayno itself. The
// column of total receipts shows camein rather than preamt, which keeps the amount brought forward
// out of it.
ReportSpec prepaidStatements() {
    return {.name = "ppreoutio",
            .title = "預收狀況報表",
            .fields = Criteria{oneCustomer(), paymentDays(nullptr)},
            .layout = "rppreoutio",
            .columns = {{"日期", "tradedate", 22},
                        {"類別", "kindno", 20},
                        {"單號", "tradeno", 26},
                        {"預收金額", "cashpay", 23, Amount, true},
                        {"贈送金額", "subpay", 23, Amount, true},
                        {"合計預收", "camein", 23, Amount, true},
                        {"沖銷預收", "useprepay", 23, Amount, true},
                        {"預收餘額", "balance", 26, Amount}},
            .rows = prepaidStatement,
            .complete = addCustomerName};
}

// Sums the columns that prepayments selects under the names totcash, totsub and totamo, so a name
// changed there must change here too. ntotchk is a fixed zero, in step with totchk, which that
// query selects as 0.
void addPrepaidTotals(const Desk &, const Row &, ReportData &data) {
    data.values = joined({{"ntotcash", sumOf(data.rows, "totcash")},
                          {"ntotchk", Decimal()},
                          {"ntotsub", sumOf(data.rows, "totsub")},
                          {"ntotamo", sumOf(data.rows, "totamo")}},
                         data.values);
}

ReportSpec prepayments() {
    const Criteria choice{customers(Balance::Prepaid, "d.ctmno", {"lcbctmno", "lcectmno"}),
                          paymentDays("d.datadate")};
    // These amounts are in d.* already and are selected again under second names, which
    // addPrepaidTotals sums. cashpay, subpay and preamt carry no table name, so the customer table
    // must not gain columns called that.
    const QString more = "c.ctmname, c.tel1, c.mobtel, cashpay AS totcash, 0 AS [totchk:amount], "
                         "subpay AS totsub, preamt AS totamo";
    return {.name = "pdpreout",
            .title = "期間預收明細表",
            .fields = choice,
            .layout = "rpdpreout",
            .columns = {{"收款日期", "datadate", 22},
                        {"收款單號", "cashino", 24},
                        {"客戶代號", "ctmno", 22},
                        {"客戶名稱", "ctmname", 30, Wrapped},
                        {"發票號碼", "recpno", 25},
                        {"預收金額", "cashpay", 21, Amount, true},
                        {"贈送金額", "subpay", 21, Amount, true},
                        {"合計預收", "preamt", 21, Amount, true}},
            .rows =
                [choice, more](const Desk &desk, const Row &chosen, const Going &going) {
                    return orRefuse(documentsWhere(desk.shop.store, Balance::Prepaid, choice.where(chosen),
                                                   more, {"datadate", "ctmno"}, going),
                                    "S無資料");
                },
            .complete = addPrepaidTotals};
}

// Prints a single prepayment document. Its number cannot be typed: the field is read-only and is
// filled from the first argument the window is opened with.
ReportSpec prepaymentReceipt() {
    return {
        .name = "ppreout",
        .title = "預收單列印",
        .fields = {text("預收單號", "lccashino").readOnly()},
        .layout = "rppreout",
        .rows =
            [](const Desk &desk, const Row &chosen) {
                // The completing step takes the first of these rows for the receipt's values, and
                // front on an empty list is undefined, so the refusal of an empty result must
                // stay. Ordering by id settles which row comes first.
                return orRefuse(desk.shop.store.read("SELECT * FROM preout WHERE cashino = ? ORDER BY id",
                                                     {chosen["lccashino"].text()}),
                                "S無資料");
            },
        .complete = [](const Desk &desk, const Row &,
                       ReportData &data) { data.values = receiptValues(desk.shop.store, data.rows.front()); },
        .opened =
            [](Form &form, const Desk &, const Values &arguments) {
                // Opened without arguments, the window leaves the number blank.
                if (!arguments.empty()) form.setValue("lccashino", arguments.front());
            }};
}
}

void addLedgerReports(WindowTable &windows) {
    // The list holds functions, each called once here to build its spec. A new report has to be a
    // function of the same type, taking nothing and returning a ReportSpec, for the list to
    // compile.
    for (const auto describe : {pointBalances, pointStatements, pointAdjustments, prepaidBalances,
                                prepaidStatements, prepayments, prepaymentReceipt})
        addReportWindow(windows, describe());
}
