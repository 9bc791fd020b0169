/*
 * Registers the windows in which a serial number or a sale is found and chosen. The lists of
 * serial numbers share the columns built by columns(), so they look alike and differ in where
 * their rows come from. The query dialog passes what was typed to matches, which builds a
 * condition, reads the records through serialsWithNames and returns them for the list of hits.
 */
#include "framework/kinds/query_dialog.h"
#include "merchandise/serial_rows.h"
#include "store/sorted_read.h"

using namespace field;

namespace {
// Puts the start of a long text on one line. The cut to 200 characters comes first, which bounds
// the work; simplified() then turns line breaks and runs of blanks into single spaces, so the
// result may be shorter. The function keeps the pointer `memo`, so a literal is expected.
ListColumn beginningOf(const char *caption, const char *memo) {
    return {caption, memo, 16, ListColumn::Plain,
            [memo](const Shop &, const Row &unit) { return unit[memo].text().left(200).simplified(); }};
}

/// What all lists of serial numbers show, with `more` before the remark.
std::vector<ListColumn> columns(const std::vector<ListColumn> &more = {}) {
    // Columns given by a caption and `.text` have no field of their own in the record: their names
    // are looked up from the code.
    std::vector<ListColumn> all{
        {"商品序號", "sno", 27},
        {"保固止日", "wddate", 10},
        {"商品代號", "goodno", 12},
        {.caption = "商品名稱", .characters = 16, .text = lookedUp("goods", "goodname", "goodno")},
        {"客戶代號", "ctmno", 9},
        {.caption = "客戶名稱", .characters = 12, .text = lookedUp("ctm", "ctmname", "ctmno")},
        {"廠商代號", "supno", 9},
        {.caption = "廠商名稱", .characters = 12, .text = lookedUp("sup", "supname", "supno")}};
    all.insert(all.end(), more.begin(), more.end());
    all.push_back(beginningOf("備　　註", "rem"));
    return all;
}

Rows matches(const Desk &desk, const Row &typed) {
    // Grows by one test for each field that was filled in. With nothing typed it stays as it was
    // built and adds no restriction.
    Condition where;
    const auto test = [&](const QString &sql, const char *field) {
        // The same name picks the typed value and goes into the SQL, so the dialog's fields must
        // be named like the columns. What was typed is bound as a value: C01 under `ctmno` becomes
        // `s.ctmno=?` with C01.
        if (const QString wanted = typed[field].text().trimmed(); !wanted.isEmpty())
            where = where && Condition{sql.arg(field), {wanted}};
    };
    // Codes must match as a whole.
    for (const char *code : {"goodno", "ctmno", "supno"}) test("s.%1=?", code);
    // Words may stand anywhere: instr gives the position found, 2 for BC in ABC, and 0, which is
    // false, when there is none. Unlike with LIKE, % and _ are ordinary characters. The names have
    // no `s.` before them because `ctmname` and `supname` are made by serialsWithNames and aren't
    // columns of `pdsn`.
    for (const char *words : {"chgmemo", "rem", "ctmname", "supname"}) test("instr(%1, ?)", words);
    return serialsWithNames(desk.shop.store, where);
}

Rows everySerial(const Desk &desk, const Values &) {
    // `{slice}` is no SQL as it stands: readSorted has to put its own condition there, so the mark
    // must stay in the statement.
    return readSorted(desk.shop.store, {"pdsn"}, "SELECT * FROM pdsn WHERE {slice}", {}, {"sno"});
}
}

/// The ways to a serial number, and to the sale under which it goes out.
void addSerialPickers(WindowTable &windows) {
    // Fields in the register and in the batch window open this picker by its name, and `sno` is
    // the key it answers with.
    addPicker(windows, {.name = "seekpdsn",
                        .title = "商品序號資料查詢視窗",
                        .key = "sno",
                        .columns = columns(),
                        .view = "pdsn_sv",
                        .touch = PickerSpec::Double,
                        .cancel = PickerSpec::AnswersNothing});
    // The register names this window as its query. matches reads the typed values by field name,
    // so a field renamed here must be renamed there too, or its test would no longer see the
    // input.
    addQueryDialog(
        windows,
        {
            .name = "pdsnsfmt",
            .title = "產品序號查詢視窗",
            .table = "pdsn",
            .key = "sno",
            .fields = {lookup("商品序號", "sno", "seekpdsn", "pdsn"),
                       lookup("商品代號", "goodno", "seekgood", "goods"),
                       lookup("客戶代號", "ctmno", "seekctm", "ctm"), text("客戶名稱", "ctmname").width(50),
                       lookup("廠商代號", "supno", "seeksup", "sup"), text("廠商名稱", "supname").width(50),
                       text("出庫說明", "chgmemo").phrases(), text("備　　註", "rem").phrases()},
            .rows = matches,
            .hits = {.name = "lookpdsn",
                     .title = "商品序號資料瀏覽視窗",
                     .key = "sno",
                     .columns = columns(),
                     .touch = PickerSpec::Double},
        });
    // The register's browse list, with the documents and dates of coming in and going out added
    // before the remark. The sorts name only fields of the record itself, not the looked-up names.
    addPicker(windows, {.name = "lookpdsnbrs",
                        .title = "商品序號資料瀏覽",
                        .key = "sno",
                        .columns = columns({{"出庫單號", "otradeno", 11},
                                            {"出庫日期", "outdate", 10},
                                            {"入庫單號", "itradeno", 11},
                                            {"入庫日期", "indate", 10},
                                            beginningOf("出庫說明", "chgmemo")}),
                        .rows = everySerial,
                        .touch = PickerSpec::Double,
                        .cancel = PickerSpec::AnswersNothing,
                        .sorts = {"sno", "wddate", "goodno", "ctmno", "supno"}});
    // The batch window for sales uses this picker for its document field, so the key must be the
    // sale's number.
    addPicker(
        windows,
        {.name = "seekoutp",
         .title = "客戶銷貨單查詢視窗",
         .key = "tradeno",
         .columns = {{"銷貨單號 ", "tradeno", 12},
                     {"銷貨日期", "tradedate", 10},
                     {"客戶代號", "ctmno", 10},
                     {.caption = "客戶名稱", .characters = 20, .text = lookedUp("ctm", "ctmname", "ctmno")},
                     {"銷貨金額", "tamount", 10, ListColumn::Amount},
                     {"發票號碼 ", "recpno", 12}},
         .view = "outp_sv",
         .cancel = PickerSpec::AnswersNothing});
}
