#include "core/lookup.h"
#include "framework/forms/criteria.h"
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"
#include "trade/customers/ledger.h"

// Point adjustments and prepayments: the two kinds of document that move a customer's balances.
using namespace field;

namespace {
/// What the pickers and the query of a kind of document are made from.
struct Searches {
    Balance balance;
    const char *table, *key, *date;
    const char *numberCaption, *dateCaption;
    const char *picker, *pickerTitle, *view;
    const char *query, *queryTitle, *periodCaption;
    const char *hits, *hitsTitle;
    std::vector<ListColumn> figures;
    const char *order; ///< of the hits
    PickerSpec::Touch touch, hitsTouch;
    PickerSpec::Cancel cancel;
    bool alwaysLists = false; ///< also lists a single match, or none
};

FormField customer() {
    return lookup("客戶代號", "ctmno", "seekctm", "ctm").searches("ctmsfmt").shows("ctmname").span(12);
}

std::vector<ListColumn> columnsOf(const Searches &kind, bool withFigures) {
    std::vector<ListColumn> columns{
        {kind.numberCaption, kind.key, 12},
        {kind.dateCaption, kind.date, 10},
        {"客戶代號", "ctmno", 10},
        {.caption = "客戶名稱", .characters = 20, .text = lookedUp("ctm", "ctmname", "ctmno")}};
    if (withFigures) columns.insert(columns.end(), kind.figures.begin(), kind.figures.end());
    return columns;
}

void addSearches(WindowTable &windows, const Searches &kind) {
    addPicker(windows, {.name = kind.picker,
                        .title = kind.pickerTitle,
                        .key = kind.key,
                        .columns = columnsOf(kind, kind.balance == Balance::Prepaid),
                        .view = kind.view,
                        .touch = kind.touch,
                        .cancel = kind.cancel});
    const auto find = [kind](const Desk &desk, const Row &asked) {
        return desk.shop.store.read(
            QString("SELECT * FROM %1 WHERE %2 AND %3 BETWEEN ? AND ? AND ? IN ('', ctmno) ORDER BY %4, id")
                .arg(kind.table, realDocuments(kind.balance), kind.date, kind.order),
            {asked["xbeginno"], asked["xendno"], asked["ctmno"].text()});
    };
    const auto watch = [kind](Form &form, const Desk &desk) {
        followNumber(
            form, kind.key, "ctmno", kind.date, [&store = desk.shop.store, kind](const Value &number) {
                return number.text() == openingNumber ? Row() : store.find(kind.table, kind.key, number);
            });
    };
    addQueryDialog(
        windows,
        {.name = kind.query,
         .title = kind.queryTitle,
         .table = kind.table,
         .key = kind.key,
         .fields = {lookup(kind.numberCaption, kind.key, kind.picker, kind.table).span(12), customer(),
                    section(kind.periodCaption), fromDate("從:").starting(criterion::firstOfToday),
                    upToDate("至:").starting(criterion::lastOfToday)},
         .rows = find,
         .hits = {.name = kind.hits,
                  .title = kind.hitsTitle,
                  .key = kind.key,
                  .columns = columnsOf(kind, true),
                  .touch = kind.hitsTouch},
         .alwaysLists = kind.alwaysLists,
         .opened = watch,
         .nothing = kind.alwaysLists ? "" : "S 查無資料"});
}

/// What both document windows do alike.
RecordSpec booking(Balance balance, RecordSpec spec) {
    spec.keyMissing = "S 異動單號未輸入";
    spec.document = true;
    spec.only = realDocuments(balance);
    spec.beforeSave = [key = spec.key](RecordWindow &, Row &document) {
        document.set(key, document[key].text().trimmed());
        return true;
    };
    spec.inSave = [balance](RecordWindow &window, const Row &before, Row &after, Rows &) {
        requireCustomer(window.shop().store, after["ctmno"].text());
        postDocument(window.shop().store, balance, after, before);
    };
    return spec;
}

void followPoints(RecordWindow &window, const std::string &) {
    Form &form = window.form();
    form.setValue("pointchg", form.value("addpoint").number() - form.value("usepoint").number());
}

/// Deleting a point adjustment leaves the balance as it is, until the next recompute.
RecordSpec pointAdjustments() {
    return {
        .name = "adpoint",
        .title = "點數異動管理系統",
        .table = "adpoint",
        .key = "tradeno",
        .order = "id",
        .fields = {key("異動單號", "tradeno").opens("seekadp"), date("異動日期", "tradedate"), customer(),
                   section("點數"), number("加值點數", "addpoint").quantity(),
                   number("扣點點數", "usepoint").quantity(),
                   number("異動點數", "pointchg").quantity().readOnly(), section(""),
                   memo("備        註", "remark").phrases()},
        .list = {{"異動單號", "tradeno", 11}, {"客戶代號", "ctmno", 11}},
        .query = "adpsfmt",
        .series = DocumentSeries{Document::PointAdjustment, "tradedate"},
        .keypad = KeypadSpec{.target = KeypadSpec::Focus},
        .start = "usepoint",
        .fresh = [](RecordWindow &window,
                    Row &document) { document.set("tradedate", window.shop().clock.today()); },
        .filled = followPoints,
        .deleteQuestion = [](RecordWindow &, const Row &) { return QString("N是否確定刪除?"); },
        .adjustment = {"客戶資料建立系統調整劃面"},
    };
}

void showContact(RecordWindow &window) {
    const Row contact = recordOrBlank(window.shop().store, "ctm", "ctmno", window.form().value("ctmno"));
    window.form().show({{"attention", contact["attention"]}, {"mobtel", contact["mobtel"]}});
}

void beginPrepayment(RecordWindow &window, Row &document) {
    const QDateTime now = window.shop().clock.now();
    document.set("datadate", now.date());
    document.set("tradetime", now.toString("HH:mm"));
}

void followPrepayment(RecordWindow &window, const std::string &column) {
    Form &form = window.form();
    if (column == "ctmno") showContact(window);
    form.setValue("preamt", form.value("cashpay").number() + form.value("subpay").number());
}

RecordSpec prepayments() {
    return {
        .name = "preout",
        .title = "預收款管理系統",
        .table = "preout",
        .key = "cashino",
        .fields = {key("收款單號", "cashino").opens("seekpreout").span(12), date("收款日期", "datadate"),
                   text("收款時間", "tradetime"), customer(), text("聯  絡  人", "attention").readOnly(),
                   text("行動電話", "mobtel").readOnly(), text("統一編號", "ctmidno"),

                   section("金額"), number("預收金額", "cashpay").amount(),
                   number("贈送金額", "subpay").amount(), number("合計預收", "preamt").amount().readOnly(),

                   section(""), text("發票號碼", "recpno"),
                   text("班　　別", "schno").opens("seekpossch").picked().keeping(),
                   // The till stores who is signed in, and an account needs no staff record.
                   lookup("收銀人員", "salesno", "seeksales", "sales").anyCode().shows("salesname").span(12),
                   memo("備        註", "remark").phrases()},
        .list = {{"收款單號", "cashino", 11}, {"客戶代號", "ctmno", 11}},
        .query = "preoutsfmt",
        .print = "ppreout",
        .series = DocumentSeries{Document::Prepayment, "datadate"},
        .fresh = beginPrepayment,
        .adding = showContact,
        .shown = [](RecordWindow &window, const Row &) { showContact(window); },
        .filled = followPrepayment,
        .inDelete =
            [](RecordWindow &window, const Row &stored) {
                takeBackDocument(window.shop().store, Balance::Prepaid, stored);
            },
    };
}
}

void addLedgerDocuments(WindowTable &windows) {
    addRecordWindow(windows, booking(Balance::Points, pointAdjustments()));
    addSearches(windows, {.balance = Balance::Points,
                          .table = "adpoint",
                          .key = "tradeno",
                          .date = "tradedate",
                          .numberCaption = "異動單號",
                          .dateCaption = "異動日期",
                          .picker = "seekadp",
                          .pickerTitle = "點數異動選擇視窗",
                          .view = "adpoint_sv",
                          .query = "adpsfmt",
                          .queryTitle = "點數異動查詢處理",
                          .periodCaption = "查詢異動日期範圍",
                          .hits = "lookadp",
                          .hitsTitle = "點數異動資料瀏覽視窗",
                          .figures = {{"加值點數", "addpoint", 10, ListColumn::Quantity},
                                      {"扣點點數", "usepoint", 10, ListColumn::Quantity}},
                          .order = "tradedate",
                          .touch = PickerSpec::KeyAndName,
                          .hitsTouch = PickerSpec::Double,
                          .cancel = PickerSpec::AnswersEmpty});

    addRecordWindow(windows, booking(Balance::Prepaid, prepayments()));
    addSearches(windows, {.balance = Balance::Prepaid,
                          .table = "preout",
                          .key = "cashino",
                          .date = "datadate",
                          .numberCaption = "收款單號",
                          .dateCaption = "收款日期",
                          .picker = "seekpreout",
                          .pickerTitle = "預收款資料瀏覽",
                          .view = "preout_sv",
                          .query = "preoutsfmt",
                          .queryTitle = "預收款單據查詢",
                          .periodCaption = "查詢收款日期範圍",
                          .hits = "lookpreout",
                          .hitsTitle = "預收款單據流覽",
                          .figures = {{"合計預收", "preamt", 12, ListColumn::Amount}},
                          .order = "cashino",
                          .touch = PickerSpec::KeyCell,
                          .hitsTouch = PickerSpec::KeyCell,
                          .cancel = PickerSpec::AnswersNothing,
                          .alwaysLists = true});
}
