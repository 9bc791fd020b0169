/*
 * Prints address labels for customers picked by code, by part of the address and, if wanted, by
 * sales in a period. The function customers collects and filters the rows with one copy each, and
 * labels then lets the user review the copies. On confirmation the rows are sorted again, filled
 * out to whole customer records and repeated once per copy. addSender supplies the shop's own
 * details for the layout.
 */
#include "framework/kinds/count_list.h"
#include "framework/printing/report_window.h"
#include "framework/widgets/theme.h"
#include "store/sorted_read.h"
#include <QSet>

using namespace field;

namespace {
// The position in this list is the value of the paper field, 0 for the roll and 1 for A4, and is
// also what picks the face of the layout, so the order matters.
const QStringList papers{"連續標籤紙\n1排(10.10*3.8)cm, 版面配置(10.10*3.8)cm",
                         "A4 標籤紙\n2排(10*3.8cm,前留1.8cm), 版面配置(A4)"};

std::vector<FormField> fields() {
    return {
        options("紙張格式", "paper", papers).startingWith(0),
        from("客戶代號 從", "seekctm", "ctm", "ctmno"),
        upTo("至", "seekctm", "ctm", "ctmno"),
        text("地        址 從", "addressc").width(60).span(12).note("(空白表全部)"),
        check("交易客戶", "buyers").span(12),
        fromDate("銷貨期間 從", "outp", "tradedate", "xbdate").readOnly(),
        upToDate("至", "outp", "tradedate", "xedate").readOnly(),
        options("排序方式", "order", {"客戶代號", "客戶名稱", "地址"}).startingWith(0),
    };
}

/// The period counts only for customers with sales.
void prepare(Form &form, const Desk &desk, const Values &) {
    form.setMinimumWidth(theme::px(860)); // room for the names of the paper sizes
    // Passing the form as context ends the connection with the form, which the handler refers to.
    QObject::connect(&form, &Form::edited, &form, [&form, &shop = desk.shop](const QString &column) {
        if (column != "buyers") return;
        if (!shop.store.readValue("SELECT 1 FROM outp LIMIT 1").on()) {
            shop.messages.msgbox("W無銷貨資料,無法選取此功能");
            form.setValue("buyers", false);
        }
        // The box is read afresh because it may just have been unticked above. The days open only
        // while it is ticked.
        for (const char *day : {"xbdate", "xedate"}) form.setLocked(day, !form.value("buyers").on());
    });
}

/// The customers who bought in the period, even if the sale was voided or they have no record.
Rows buyers(Store &store, const Row &chosen, const Going &going) {
    Rows found;
    // DISTINCT works only within one slice, so a customer who bought in two slices comes back
    // twice; this set keeps the first.
    QSet<QString> seen;
    const auto add = [&](const Row &sale) {
        const QString code = sale["ctmno"].text();
        if (seen.contains(code)) return;
        seen << code;
        const Row customer = store.find("ctm", "ctmno", code);
        // Without a customer record the sale's row stands in, holding nothing but the code.
        found.push_back(customer ? customer : sale);
    };
    // Without a last day there is no period to read, so nobody is found.
    if (chosen["xedate"].isBlank()) return found;
    // The plus sign before ctmno keeps SQLite from using an index on that column, leaving the
    // search to the slice of tradedate.
    readInSlices(store, {"outp", {}, "tradedate", chosen["xbdate"].date(), chosen["xedate"].date()},
                 "SELECT DISTINCT ctmno FROM outp WHERE {slice} AND +ctmno BETWEEN ? AND ?",
                 {chosen["xbeginno"].text(), chosen["xendno"].text()}, add, going);
    return found;
}

Names orderOf(const Row &chosen) {
    // The code settles ties between equal names or addresses. With order 0 it is merely named
    // twice.
    return {Names{"ctmno", "ctmname", "addressc"}.at(chosen["order"].integer()), "ctmno"};
}

Rows customers(const Desk &desk, const Row &chosen, const Going &going) {
    Store &store = desk.shop.store;
    // Neither source needs an order here, since the filtered rows are sorted together below.
    const Rows records = chosen["buyers"].on()
                             ? buyers(store, chosen, going)
                             : readSorted(store, {"ctm"},
                                          "SELECT ctmno, ctmname, addressc, attention FROM ctm "
                                          "WHERE {slice} AND ctmno BETWEEN ? AND ?",
                                          {chosen["xbeginno"].text(), chosen["xendno"].text()}, {}, going);
    const Row blank = blankRow({"ctmno", "ctmname", "outside", "addressc", "attention"});
    const QString address = chosen["addressc"].text().trimmed();
    Rows listed;
    for (const Row &record : records) {
        // Starting from the blank row gives every row all five fields, even one that brings only a
        // code. The count is set after the record is taken, so it begins at one copy.
        Row row = blank;
        row.take(record);
        row.set("outside", 1);
        // The text may stand anywhere in the address. An empty text is contained in every address
        // and so keeps all rows, while a typed one drops customers without an address.
        if (row["addressc"].text().contains(address)) listed.push_back(row);
    }
    sortRows(listed, orderOf(chosen));
    return listed;
}

Rows labels(const Desk &desk, const Row &chosen, Rows listed) {
    // Only the code is put in capitals; other columns stay as typed.
    const auto capitals = [](Row &row, const std::string &column) {
        if (column == "ctmno") row.set(column, row[column].text().toUpper());
    };
    const CountListSpec list{
        .name = "plabbroc",
        .title = "客戶標籤列印",
        .code = "ctmno",
        .columns = {{text("客 戶 代 號", "ctmno").width(10), 11},
                    {text("  客       戶       名       稱", "ctmname").width(50), 22},
                    {number("列印次數", "outside").width(chosen["buyers"].on() ? 1 : 2), 8},
                    {text(" 地             址", "addressc").width(60), 36},
                    {text("連絡人", "attention").width(30), 10}},
        .filled = capitals,
        .confirmed = [&](Rows &rows) {
            // The review can change the rows, so the earlier order may no longer hold.
            sortRows(rows, orderOf(chosen));
            const Row blank = joined(desk.shop.store.blank("ctm"), {{"credit", Decimal()}});
            for (Row &row : rows) { // a layout may name any field of a customer
                // The reviewed row is lifted out, a full blank record takes its place, and the
                // reviewed values are laid over it.
                const Row typed = std::exchange(row, blank);
                row.take(typed);
            }
            // Repeating comes last so that the copies are complete and stay together: counts of 2
            // and 1 give three rows, the first two alike.
            rows = repeatedRows(rows, "outside");
        }};
    // If the review ends without a result, no rows are returned.
    return reviewCounts(desk, list, std::move(listed)).value_or(Rows());
}

// Replaces the values outright instead of joining them to what was there, so anything set before
// this step is lost.
void addSender(const Desk &desk, const Row &, ReportData &data) {
    const Settings &shop = desk.shop.settings;
    data.values = {{"xtitle", shop.named("title")},
                   {"xetitle", shop.named("etitle")},
                   {"xaddress", shop.named("address")},
                   {"xeaddress1", shop.named("eaddress1")},
                   {"xeaddress2", shop.named("eaddress2")},
                   {"xtel", shop.named("tel")},
                   {"xfax", shop.named("fax")},
                   {"xmail", shop.named("mail")}};
}
}

/// 客戶郵寄標籤列印
void addMailingLabels(WindowTable &windows) {
    // The same list of papers feeds the field and the adjustment, so a position means the same
    // paper in both.
    addReportWindow(windows, {.name = "plabelc",
                              .title = "客戶郵寄標籤列印",
                              .fields = fields(),
                              .layout = "lplabelt",
                              .rows = customers,
                              .faces = {{"lplabelc"}},
                              .face = [](const Row &chosen) { return chosen["paper"].integer(); },
                              .complete = addSender,
                              .opened = prepare,
                              .adjustment = {.choices = {{"標籤紙", "paper", papers}}},
                              .labels = labels});
}
