/*
 * Prints barcode labels from a dialog that takes either a range of goods with a category and a
 * count, or a purchase number. The choice becomes rows with one label and its count each. A script
 * of the shop's own, where there is one, takes over from there; otherwise the user reviews the
 * counts, and the rows go to the label printer or to a report preview, depending on the method in
 * the settings. The buttons for layout and script edit the same two names that printing uses.
 */
#include "core/attempt.h"
#include "devices/label_printers.h"
#include "framework/adjust/adjust.h"
#include "framework/forms/criteria.h"
#include "framework/forms/dialog.h"
#include "framework/forms/name_check.h"
#include "framework/kinds/count_list.h"
#include "framework/printing/report_output.h"
#include "framework/scripts/script.h"
#include "framework/widgets/theme.h"
#include "merchandise/label_script.h"
#include "store/sorted_read.h"
#include <QLabel>

using namespace field;

namespace {
// Shared by printing and by the buttons that edit them, so that what is edited is what gets
// printed.
const char *const layout = "lplabelg2", *const ownScript = "plabelset";

std::vector<FormField> fields() {
    std::vector<FormField> all{section("基本資料")};
    for (const FormField &end : criterion::goodsCodes(nullptr).fields) {
        all.push_back(end.searches("goodsfmt"));
        all.back().tip = "按滑鼠二下可瀏覽資料,按滑鼠右鍵可查詢貨品資料";
    }
    all.insert(
        all.end(),
        {text("貨品類別", "kindno").width(25).opens("lookkind").keeping().note("(空白表全部)").span(12),
         number("列印數量", "nw").between(0, 9999).startingWith(1).span(6),
         lookup("進貨單號", "tradeno", "seekinp", "inp").width(10).when([](const Shop &shop) {
             return !shop.settings.is(Setting::pur_enabled, '0');
         })});
    return all;
}

// Each label starts as a copy of this row, so these columns exist even where the source doesn't
// bring them: the range query reads neither supno nor note1.
const Row &blankLabel() {
    static const Row blank =
        blankRow({"nw", "goodno", "goodname", "gbarcode", "listprice", "spec", "size1", "supno", "note1"});
    return blank;
}

/// A label for each unit that was bought.
Rows ofPurchase(Store &store, const Value &number) {
    Rows labels;
    for (const Row &line :
         store.read("SELECT * FROM ipitem WHERE tradeno=? ORDER BY line_no, id", {number})) {
        Row &label = labels.emplace_back(blankLabel());
        // Goods that can no longer be found still get a label with the code from the purchase
        // line. The line's own values are set after the goods' and so win over them.
        if (const Row goods = store.find("goods", "goodno", line["goodno"])) label.take(goods);
        label.set("goodno", line["goodno"]);
        label.set("supno", line["supno"]);
        label.set("note1", line["rem"]);
        // Labels come in whole numbers and never below none: 2.8 bought gives 3, and a line of -4
        // gives 0.
        label.set("nw", std::max<qint64>(0, line["tradeqty"].number().rounded(0).whole()));
    }
    return labels;
}

/// Nothing when there are no goods at all; a category that none of them has only leaves the list empty.
std::optional<Rows> selection(Store &store, const Row &chosen) {
    // A purchase number comes first: the range, the category and the count of the dialog then play
    // no part in the selection.
    if (!chosen["tradeno"].isBlank()) {
        const Rows labels = ofPurchase(store, chosen["tradeno"]);
        return labels.empty() ? std::nullopt : std::optional(labels);
    }
    const Rows range =
        readSorted(store, {"goods"},
                   "SELECT goodno, goodname, gbarcode, kindno, listprice, spec, size1 FROM goods "
                   "WHERE {slice} AND goodno BETWEEN ? AND ?",
                   {chosen["xbgoodno"].text(), chosen["xegoodno"].text()}, {});
    if (range.empty()) return std::nullopt;
    const QString kind = chosen["kindno"].text().trimmed();
    Rows labels;
    for (const Row &goods : range) {
        // The whole category must match once outer spaces are gone, so A doesn't select A1. A
        // blank one lets all goods of the range through.
        if (!kind.isEmpty() && goods["kindno"].text().trimmed() != kind) continue;
        labels.emplace_back(blankLabel()).take(goods);
        labels.back().set("nw", chosen["nw"]);
    }
    return labels;
}

void print(const Desk &desk, const Row &chosen) {
    Shop &shop = desk.shop;
    std::optional<Rows> rows = selection(shop.store, chosen);
    // Looked for before the test for missing rows, so a script also runs when nothing was
    // selected, and then gets an empty list.
    if (const QString script = findScript(shop, ownScript); !script.isEmpty())
        return runLabelScript(shop, script, chosen, rows.value_or(Rows()));
    if (!rows) throw Refusal("W無此資料");

    const LabelSettings settings(shop.settings);
    const bool byLayout = settings.method == LabelMethod::Layout;
    const CountListSpec list{.name = "plabbrog2",
                             .title = "貨品標籤列印",
                             .code = "goodno",
                             .columns = {{number("列印數量", "nw").between(0, 9999), 8},
                                         {text("貨品代號", "goodno").width(20), 16},
                                         {text("貨品名稱", "goodname").width(98), 32},
                                         {text("條碼編號", "gbarcode").width(25), 18},
                                         {number("標準售價", "listprice").width(14).price(), 10}},
                             .copies = false,
                             .confirmed = [&](Rows &labels) {
                                 // Every row goes through labelRow first. Only the layout path
                                 // then repeats rows by nw; sendLabels gets them unrepeated.
                                 for (Row &label : labels) label = labelRow(settings, label);
                                 if (byLayout) labels = repeatedRows(labels, "nw");
                             }};
    // The rows are moved into the review and replaced by its result. Without a result neither path
    // below prints, and the layout path also skips an empty list.
    rows = reviewCounts(desk, list, std::move(*rows));
    if (rows && !byLayout) sendLabels(shop, settings, *rows);
    if (rows && byLayout && !rows->empty())
        xReport2(desk, {.layout = layout, .rows = std::move(*rows), .title = list.title},
                 ReportOutput::Preview);
}

void changeLayout(const Desk &desk) {
    // Printing uses the layout only with this method, so with another one an edit would have no
    // effect.
    if (LabelSettings(desk.shop.settings).method != LabelMethod::Layout)
        throw Refusal("W服務程式採條碼字型者,才能使用!,請調整參數!");
    desk.shop.messages.msgbox("W採條碼字型者,因字型不同須自行依字型檔使用方法或由原廠調整但須酌收費用!");
    editLayout(desk, layout);
}

void changeScript(const Desk &desk) {
    // Only a script that exists can be edited; without one, printing follows the settings.
    if (findScript(desk.shop, ownScript).isEmpty()) throw Refusal("S檔案不存在,執行預設程式!");
    editScript(desk, ownScript, {});
}

std::optional<Value> show(const Desk &opener, const Values &) {
    Dialog dialog(opener, "plabelg2", "貨品條碼列印");
    const Desk &desk = dialog.desk;
    auto *form = dialog.add(new Form(desk, fields()));
    form->setState(Editing::Changing);
    dialog.add(
        theme::label("*條碼服務程式因原廠版本不同,列印版面有異,版面調整,須洽條碼機廠商處理*", "caption"));
    // These lambdas refer to locals of this function, which last until ask has returned.
    dialog.buttons->add("報表格式(&A)", "L&ayout", [&] { attempt(desk.shop, [&] { changeLayout(desk); }); });
    dialog.buttons->add("程式調整(&P)", "Scri&pt", [&] { attempt(desk.shop, [&] { changeScript(desk); }); });
    dialog.buttons->add("參數調整(&G)", "Settin&gs", [&] { desk.open("barcodeset"); });
    dialog.buttons->stretch();
    dialog.buttons->addLeave("結束離開(&H)", "Exit (&H)");
    dialog.buttons->addMain("條碼列印(&W)", "Print (&W)", [&] {
        // Printing starts only when the form's check passes, and a refusal thrown on the way goes
        // to attempt.
        if (form->check()) attempt(desk.shop, [&] { print(desk, form->values()); });
    });
    dialog.setMinimumWidth(theme::px(800));
    dialog.ask(form);
    return std::nullopt;
}
}

/// 貨品條碼列印: price labels with a barcode, for a range of goods or for what a purchase brought.
void addGoodsLabels(WindowTable &windows) {
    // This window is added directly and not through one of the window kinds, so its fields are
    // handed over separately for the checks on lookups and pickers.
    checkLookups("plabelg2", fields());
    mentionPickers(windows, fields());
    windows.add("plabelg2", show);
}
