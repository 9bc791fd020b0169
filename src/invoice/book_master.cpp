/*
 * Describes the record window in which invoice books are added, changed and deleted, with its
 * pickers and query dialog. A save passes two stages: mayChange puts questions to the user about a
 * stored book, then checkBook has InvoiceBooks admit the new book or correct the stored one. The
 * questions and the delete warning rest on hasInvoices or InvoiceBooks::skipQuestion, so they
 * appear only where issued or skipped numbers are at stake. The fetch button only fills the form,
 * and its numbers go through the same save as typed ones.
 */
#include "core/accounts.h"
#include "framework/forms/field_extras.h"
#include "framework/kinds/help_buttons.h"
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"
#include "invoice/book_months.h"
#include "invoice/number_service.h"
#include "trade/invoice/invoice_use.h"

using namespace field;

namespace {
// The order of the list is the order on the form. The month fields come from monthFields and must
// be appended before the number fields.
std::vector<FormField> fields() {
    std::vector<FormField> all{
        section("基本資料"), key("序        號", "tradeno").opens("seekrecpseq").keeping(),
        date("建檔日期", "datadate"),
        lookup("公司代號", "titleno", "", "company").shows("titlename").readOnly().span(12),
        section("發票號碼")};
    std::ranges::move(monthFields(), std::back_inserter(all));
    // The last field at this point is erecpmoth, because monthFields ends with it. Anything
    // appended before this line would receive the hint instead.
    all.back() = all.back().note(monthHint);
    all.insert(all.end(),
               {text("發票字軌", "rphead3").span(4), text("啟始號碼", "init3").span(4),
                text("~", "final3").span(4),
                text("目前號碼", "nowcount3").note("(三聯式最後開出的號碼)").span(12),
                text("二聯號碼", "nowcount2").note("(二聯式與電子發票最後開出的號碼)").readOnly().span(12)});
    return all;
}

// Starts a new book with today's date and the company that comes first by titleno. The company
// field is read-only, so the user cannot type another.
void fresh(RecordWindow &window, Row &book) {
    book.set("datadate", window.shop().clock.today());
    book.set("titleno",
             window.shop().store.readValue("SELECT titleno FROM company ORDER BY titleno LIMIT 1").text());
}

/// The book's number and date are filled in already, so typing begins with the months.
void beginWithMonths(RecordWindow &window) {
    if (!numberIsTyped(window.shop().settings, Document::InvoiceBook)) window.form().focusOn("brecpmoth");
}

// Looks in the period of the given book for a used number within its two-part range, then within
// its three-part range. One hit in either is enough, and the second search is skipped after a hit
// in the first.
bool hasInvoices(RecordWindow &window, const Row &book) {
    const UsedNumbers used(window.shop().store, InvoicePeriod::ofBook(book));
    return used.lowest(NumberRange::ofBook(book, "2")) || used.lowest(NumberRange::ofBook(book, "3"));
}

/// The invoices that a book has issued stay in the months of their sales.
bool mayMoveMonths(RecordWindow &window, const Row &before, const Row &after) {
    // The months are compared first, so an ordinary change does not search the invoices. The
    // search uses the book as it was before, because its invoices were issued under the old
    // months.
    if ((after["brecpmoth"] == before["brecpmoth"] && after["erecpmoth"] == before["erecpmoth"]) ||
        !hasInvoices(window, before))
        return true;
    return window.shop().messages.ask(QString("N這一本在%1~%2已開過發票,改了月份,那些發票就不屬於任何一本。\n"
                                              "新的一期請另外購買設定。是否仍要更改月份")
                                          .arg(before["brecpmoth"].text(), before["erecpmoth"].text()));
}

// Only nowcount3 is compared, as nowcount2 is read-only on this form. If skipQuestion has no
// question, the change goes ahead without asking.
bool maySkipNumbers(RecordWindow &window, const Row &before, const Row &after) {
    if (after["nowcount3"] == before["nowcount3"]) return true;
    const auto question = InvoiceBooks(window.shop()).skipQuestion(before, after["nowcount3"].text());
    return !question || window.shop().messages.ask(*question);
}

// Adding a book passes without questions, since there is no earlier state to compare with. For a
// change, a refusal on the months ends the matter and the question about numbers is not asked.
bool mayChange(RecordWindow &window, Row &after) {
    const Row &before = window.record();
    return window.state() != Editing::Changing ||
           (mayMoveMonths(window, before, after) && maySkipNumbers(window, before, after));
}

/// An empty text for a book that nobody will miss.
QString deleteQuestion(RecordWindow &window, const Row &book) {
    if (!hasInvoices(window, book)) return {};
    return "N這一本開過發票。刪除以後,那些發票不能再補印或轉檔,剩下的號碼也不會列入空白發票。\n"
           "是否仍要刪除?";
}

/// An end that stays as it was stored has all eight digits, however short the other one is typed.
void checkBook(RecordWindow &window, const Row &before, Row &after, Rows &) {
    // A new book has both typed ends checked. A stored one is checked only if both ends changed:
    // with 12345600 kept and the last number typed as 49, the two differ in length although the
    // entry is meant to be accepted.
    if (!before || (after["init3"] != before["init3"] && after["final3"] != before["final3"]))
        InvoiceBooks::checkTypedEnds(after["init3"].text(), after["final3"].text());
    InvoiceBooks books(window.shop());
    // An empty earlier row means the book is new. Both calls get the row that is being saved, and
    // a stored book also brings its earlier state for comparison.
    before ? books.correct(before, after) : books.admit(after);
}

// Asks online for the track and numbers of the months typed on the form and fills them in. Nothing
// is stored until the user saves.
void fetch(RecordWindow &window) {
    Form &form = window.form();
    const InvoicePeriod period =
        InvoicePeriod::of(form.value("brecpmoth").text(), form.value("erecpmoth").text());
    // Both months must be valid before the request goes out, because the numbers are fetched for
    // exactly that period.
    if (!period.first.isValid() || !period.last.isValid()) throw Refusal("S 始迄月份輸入有問題,請檢查");
    const Shop &shop = window.shop();
    const InvoiceNumbers numbers = fetchNumbers(
        shop.devices, shop.settings.text(Setting::einv_roll_fetch_url), period, R"(<span id="Label1">)");
    form.setValue("rphead3", numbers.track);
    form.setValue("init3", numbers.first);
    form.setValue("final3", numbers.last);
    // The counter holds the last number issued, so an untouched book stands one before its first:
    // 12345600 gives 12345599. The lower bound keeps a first number of zero from giving a negative
    // counter.
    form.setValue("nowcount3", NumberRange::digits(qMax(numbers.first.toLongLong() - 1, qint64(0))));
}

// The right to add records is required before the import window opens. If that window answers
// nothing, the list stays as it is; otherwise it is read again and topbtn is pressed.
void importTracks(RecordWindow &window) {
    requireRight(window.shop(), Session::New);
    if (!window.desk().open("getrecpseq2")) return;
    window.refresh();
    window.press("topbtn");
}

// Fetching works while a record is edited, because it fills the form; importing works while
// browsing, because it refreshes the window afterwards. Each has a condition on the settings:
// fetching needs einv_roll_fetch on, importing needs einv_upload_channel off.
std::vector<RecordButton> buttons() {
    const auto fetches = [](const Shop &shop) { return shop.settings.on(Setting::einv_roll_fetch); };
    const auto imports = [](const Shop &shop) { return !shop.settings.on(Setting::einv_upload_channel); };
    std::vector<RecordButton> all{{"fetch", "線上取號", fetch, RecordButton::Editing, fetches},
                                  {"import", "匯入字軌", importTracks, RecordButton::Browsing, imports}};
    std::ranges::copy(helpButtons(), std::back_inserter(all));
    return all;
}

// Reads the books whatever their clsmark, so closed ones can be browsed as well.
Rows allBooks(const Desk &desk, const Values &) {
    return desk.shop.store.read("SELECT * FROM recpseq ORDER BY tradeno");
}

// Joins the three-part track and first number, for example AB and 12345600 to AB12345600.
QString numbersOf(const Shop &, const Row &book) { return book["rphead3"].text() + book["init3"].text(); }

// Adds the two pickers and the query dialog that the record window and its fields open by name, so
// these names must stay in step with the ones used there. The company column is shared by both
// pickers and finds the name through titleno.
void addBookPickers(WindowTable &windows) {
    const ListColumn company{"公司名稱", "", 20, ListColumn::Plain,
                             lookedUp("company", "titlename", "titleno")};
    addPicker(windows, {
                           .name = "seekrecpseq",
                           .title = "自動發票管理瀏覽視窗",
                           .key = "tradeno",
                           .columns = {{"序        號", "tradeno", 10},
                                       {"建檔日期", "datadate", 11},
                                       {"公司代號", "titleno", 9},
                                       company,
                                       {"發票月份(起)", "brecpmoth", 12},
                                       {"發票月份(終)", "erecpmoth", 12}},
                           .view = "recpseq_sv",
                           .touch = PickerSpec::Double,
                           .cancel = PickerSpec::AnswersNothing,
                       });
    addPicker(windows, {
                           .name = "lookrecpbrs",
                           .title = "發票購買設定資料瀏覽",
                           .key = "tradeno",
                           .columns = {{"序號", "tradeno", 10},
                                       {"建檔日期", "datadate", 11},
                                       {"申報年月", "monthno", 9},
                                       {"公司代號", "titleno", 9},
                                       company,
                                       {"發票月份(起)", "brecpmoth", 12},
                                       {"發票月份(迄)", "erecpmoth", 12}},
                           .rows = allBooks,
                           .touch = PickerSpec::Double,
                           .cancel = PickerSpec::AnswersNothing,
                           .sorts = {"tradeno", "datadate", "monthno", "titleno"},
                       });
    addQueryDialog(windows,
                   {
                       .name = "recpisfmt",
                       .title = "銷項發票經辦人指定查詢",
                       .table = "recpseq",
                       .key = "tradeno",
                       .fields = {lookup("序  號", "tradeno", "seekrecpseq", "recpseq").anyCode().span(12)},
                   });
}
}

/// 發票配號資料: the invoice books as the back office keeps them. It edits the three-part range of each,
/// and shows both counters.
void addBookMaster(WindowTable &windows) {
    addRecordWindow(windows, {
                                 .name = "recpseq",
                                 .title = "發票購買設定管理系統",
                                 .table = "recpseq",
                                 .key = "tradeno",
                                 .fields = fields(),
                                 .list = {{"序號", "tradeno", 7},
                                          {"月份", "erecpmoth", 6},
                                          {"啟始號碼", "", 12, ListColumn::Plain, numbersOf}},
                                 .query = "recpisfmt",
                                 .browse = "lookrecpbrs",
                                 .keyMissing = "S序號未輸入",
                                 .series = DocumentSeries{Document::InvoiceBook, "datadate"},
                                 .start = "brecpmoth",
                                 .buttons = buttons(),
                                 .opened =
                                     [](RecordWindow &window) {
                                         offerToday(window.form(), window.shop().clock, "datadate");
                                     },
                                 .fresh = fresh,
                                 .adding = beginWithMonths,
                                 .filled =
                                     [](RecordWindow &window, const std::string &column) {
                                         // Only the first month triggers the proposal; filling
                                         // another field leaves the last month alone.
                                         if (column == "brecpmoth") proposeLastMonth(window.form());
                                     },
                                 .beforeSave = mayChange,
                                 .inSave = checkBook,
                                 .deleteQuestion = deleteQuestion,
                             });
    addBookPickers(windows);
}
