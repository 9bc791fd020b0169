#include "trade/inventory/count.h"
#include "core/accounts.h"
#include "core/format.h"
#include "framework/kinds/help_buttons.h"
#include "framework/kinds/import_window.h"
#include "framework/kinds/record_window.h"
#include "framework/widgets/progress.h"
#include "inventory/goods_choice.h"
#include "store/rows.h"
#include "trade/inventory/count_file.h"
#include "trade/inventory/purchase_line.h"

using namespace field;

namespace {
LinesSpec countLines() {
    return {
        .table = "sgitem",
        .link = "tradeno",
        .order = "pkno, id",
        .columns = {{.field = text("貨品代號", "goodno").opens("seekgood"),
                     .characters = 13,
                     .search = "getgoods1"},
                    {text("貨品名稱", "goodname"), 18, lookedUp("goods", "goodname", "goodno")},
                    {.field = lookup("庫     別", "stno", "seekstock", "stock"),
                     .characters = 8,
                     .passedFilled = true},
                    {.field = number("目前庫存", "baseqty").quantity(), .characters = 8, .passed = true},
                    {.field = number("實際盤點", "factqty").quantity(),
                     .characters = 8,
                     .downward = true,
                     .confirms = true},
                    {number("盤盈(+)/虧(-)", "tradeqty").quantity().readOnly(), 12},
                    {.field = number("成本", "cost").price().when(seesCost), .characters = 7, .passed = true},
                    {.field = number("序", "pkno"), .characters = 4, .passed = true}},
    };
}

BookStock bookOf(RecordWindow &window) {
    return {window.shop(), window.state() == Editing::Changing ? window.record() : Row()};
}

void markProposed(Rows &lines) {
    addFields(lines, {proposedCount});
    for (Row &line : lines) line.set(proposedCount, true);
}

void forgetProposed(const Row &blank, Rows &lines) {
    for (Row &line : lines) {
        if (!line.has(proposedCount)) continue;
        Row plain = line.has("id") ? joined({{"id", line["id"]}}, blank) : blank;
        plain.take(line);
        line = std::move(plain);
    }
}

bool hasGoods(const Row &line) { return !line["goodno"].isBlank(); }

/// Fills lines below a bar; false when the user has stopped it.
bool prepare(RecordWindow &window, const std::function<void(const Going &)> &fill) {
    return withProgress(&window, "資料整理中,請稍候...", [&](const Going &going) {
        fill(going);
        return going(1);
    });
}

void setLines(RecordWindow &window, Rows lines, bool renumbered) {
    Row header = window.draft();
    renumbered ? renumberLines(header, lines) : numberNewLines(header, lines);
    window.setDraft(header);
    window.lines()->setLines(std::move(lines));
}

void takeGoods(const Shop &shop, Row &line) {
    if (!hasGoods(line)) return;
    const Row goods = typedGoods(shop, line["goodno"].text());
    if (!goods)
        throw Refusal(shop.settings.is(Setting::goods_match_mode, '0') ? "S查無資料"
                                                                       : "S 資料不存,在請重新輸入");
    line.set("goodno", goods["goodno"]);
}

void fillLine(RecordWindow &window, Row &line, const std::string &column) {
    if (column == "goodno") takeGoods(window.shop(), line);
    // Without a warehouse the book quantity is 0, and all that was counted would be added to the stock.
    if (column == "goodno" && line["stno"].isBlank()) line.set("stno", window.form().value("stno"));
    if (!line.has(proposedCount)) { // never filled before, stored or imported
        const bool isNew = line["pkno"].isBlank() && line["factqty"].isBlank();
        line = joined(line, {{proposedCount, isNew}});
    }
    if (column == "factqty") line.set(proposedCount, false);
    if (column == "goodno" || column == "stno") {
        line.set("baseqty", bookOf(window).quantity(line["stno"].text(), line["goodno"].text()));
        if (line[proposedCount].on()) line.set("factqty", line["baseqty"]);
    }
    compareCount(line);
    if (column == "goodno" || (column == "factqty" && line["cost"].isBlank()))
        line.set("cost", countCost(window.shop(), line["goodno"].text()));
    if (!line["pkno"].isBlank()) return;
    Row header = window.draft();
    numberNewLines(header, {&line, 1});
    window.setDraft(header);
}

/// A copy was not counted yet.
void startCopy(RecordWindow &window, Row &line) {
    if (!hasGoods(line)) return;
    Rows copy{line};
    markProposed(copy);
    line = copy.front();
    fillLine(window, line, "stno");
}

void fillFromWarehouse(RecordWindow &window) {
    if (std::ranges::any_of(window.lines()->lines(), hasGoods) &&
        !window.shop().messages.ask("Y此盤點單已有資料,是否刪除重新抓入"))
        return;
    Rows lines;
    const QString warehouse = window.form().value("stno").text();
    const auto read = [&](const Going &going) { lines = bookOf(window).lines(warehouse, going); };
    if (!prepare(window, read)) return;
    if (lines.empty()) throw Refusal("W無此資料");
    markProposed(lines);
    setLines(window, std::move(lines), true);
}

void pickManyGoods(RecordWindow &window) {
    const std::optional<Rows> ticked = tickGoodsToCount(window.desk());
    if (!ticked) return;
    const QString warehouse = window.form().value("stno").text();
    Rows lines = window.lines()->lines(), more;
    std::erase_if(lines, std::not_fn(hasGoods));
    const auto read = [&](const Going &going) { more = bookOf(window).lines(warehouse, *ticked, going); };
    if (!prepare(window, read)) return;
    markProposed(more);
    lines.insert(lines.end(), more.begin(), more.end());
    setLines(window, std::move(lines), false);
}

/// `what` has a place for their number.
void tellSome(Messages &messages, const QString &what, const QStringList &some) {
    if (!some.isEmpty()) messages.msgbox(what.arg(some.size()) + ":\n" + firstOf(some));
}

/// A column that the settings leave out looks like a count of nothing, or of goods that lie nowhere.
void tellLeftOut(Shop &shop) {
    if (!shop.settings.on(Setting::stock_imp_qty_sel))
        shop.messages.msgbox("W盤點匯入參數未選擇數量,實際盤點皆為 0,存檔前請核對");
    if (!shop.settings.on(Setting::stock_imp_wh_sel))
        shop.messages.msgbox("W盤點匯入參數未選擇庫別,庫別皆為空白,存檔前請核對");
}

void importCounts(RecordWindow &window) {
    Shop &shop = window.shop();
    bool merges = false;
    QString warehouse;
    const auto ask = [&](const Desk &desk, const QString &file) {
        if (std::ranges::any_of(window.lines()->lines(), hasGoods)) {
            const Answer replace = shop.messages.msgbox("Z此盤點單已有資料,是否刪除重新抓入");
            if (replace != Answer::Yes && replace != Answer::No) return false;
            merges = replace == Answer::No;
        }
        checkCountFile(shop.settings, file);
        if (countFormat(shop.settings) != CountFormat::Tabs) return true;
        const auto chosen = desk.open("chostno", {QFileInfo(file).completeBaseName().toUpper()});
        if (chosen) warehouse = chosen->text();
        return chosen.has_value();
    };
    std::optional<CountFile> counted;
    const auto read = [&](const ImportRun &run) {
        counted = readCountFile(shop, bookOf(window), run.file, warehouse, run.going);
    };
    showImport(window.desk(), {.name = "chkstockin",
                               .title = "盤點資料匯入",
                               .run = read,
                               .done = "",
                               .closes = true,
                               .asks = ask});
    if (!counted) return;
    Rows lines = merges ? window.lines()->lines() : Rows();
    mergeCounts(lines, counted->lines);
    setLines(window, std::move(lines), true);
    tellSome(shop.messages, "S 匯入檔內有 %1 個代號查無貨品", counted->unknown);
    tellSome(shop.messages, "S 匯入檔內有 %1 個代號查無庫別", counted->unknownWarehouses);
    tellSome(shop.messages, "W匯入檔內有 %1 行的數量不是數字,以 0 計算,存檔前請核對", counted->uncounted);
    tellLeftOut(shop);
}

void noteBeginning(RecordWindow &window) {
    window.setProperty("countedBefore", QVariant::fromValue(movedByCounts(window.shop().store)));
}

void startCount(RecordWindow &window, Row &header) {
    noteBeginning(window);
    const Shop &shop = window.shop();
    header.set("datadate", shop.clock.today());
    header.set("stno", counterWarehouse(shop.store, shop.settings));
}

/// Two counts that are open at once find the same difference, and the stock would move twice.
bool mayMoveAgain(RecordWindow &window) {
    const QStringList codes = bookOf(window).countedSince(window.property("countedBefore").value<Stocks>(),
                                                          window.lines()->lines());
    return codes.isEmpty() ||
           window.shop().messages.ask(
               "N另一張盤點單在此期間已調整下列貨品的庫存,存檔會再調整一次,是否繼續?\n" + firstOf(codes));
}

void tellCounted(RecordWindow &window, const Row &header, const Rows &lines) {
    if (const auto notice = recountNotice(window.shop(), Document::Stocktake, window.record(), header, lines))
        window.shop().messages.msgbox(*notice);
}

bool maySave(RecordWindow &window, Row &header) {
    Rows lines = window.lines()->lines();
    const QStringList boxes = countedInOtherUnits(window.shop(), lines);
    if (!boxes.isEmpty() &&
        !window.shop().messages.ask("N下列貨品的庫存記在單件。請折成單件,填在單件那一行,這一行填0:\n" +
                                    firstOf(boxes) + "\n是否仍要存檔?"))
        return false;
    const QStringList codes = addUpCounts(lines);
    if (!codes.empty() && !window.shop().messages.ask(
                              "Y下列貨品在同一庫別盤點了多次,是否將實際盤點相加為一行?\n" + firstOf(codes)))
        return false;
    if (lines.size() != window.lines()->lines().size()) window.lines()->setLines(std::move(lines));
    if (!mayMoveAgain(window)) return false;
    if (window.state() == Editing::Changing) tellCounted(window, header, window.lines()->lines());
    return true;
}

bool imports(const Shop &shop) { return shop.settings.on(Setting::stock_import_enabled); }

std::vector<RecordButton> buttons() {
    std::vector<RecordButton> all{
        {"fill", "代庫別&W", fillFromWarehouse, RecordButton::Editing, {}, "按左鍵由庫別抓取資料"},
        {"import", "匯入&T", importCounts, RecordButton::Editing, imports},
        {"batch", "整批代入&G", pickManyGoods, RecordButton::Editing, {}, "整批代入資料做代入"}};
    // Their usual names belong to the buttons of the lines here.
    const char *names[] = {"calculator", "help", "calendar"};
    for (const char **name = names; RecordButton button : helpButtons()) {
        button.name = *name++;
        all.push_back(button);
    }
    return all;
}

void lockStaff(RecordWindow &window) {
    window.form().setLocked("salesno", window.shop().settings.on(Setting::stock_count_staff_locked));
}
}

/// 盤點單: what was counted beside what the books say. Its rules are in trade/inventory/count.h.
void addCountWindow(WindowTable &windows) {
    addRecordWindow(
        windows,
        {
            .name = "chkstock",
            .title = "貨品盤點管理系統",
            .table = "sgoods",
            .key = "tradeno",
            .fields = {key("盤點單號", "tradeno").opens("seekchkst").keeping(), date("盤點日期", "datadate"),
                       lookup("代入庫別", "stno", "seekstock", "stock").shows("stname"),
                       lookup("盤點人員", "salesno", "seeksales", "sales").shows("salesname"),
                       memo("備　　註", "remark").phrases()},
            .list = {{"盤點單號", "tradeno", 11}, {"盤點日期", "datadate", 10}},
            .query = "chkstsfmt",
            .print = "pchkstock",
            .browse = "lookchsbrs",
            .keyMissing = "S 盤點單號無法為空白,故不可存檔",
            .lines = countLines(),
            .series = DocumentSeries{Document::Stocktake, "datadate"},
            .document = true,
            .logsSave = true,
            .buttons = buttons(),
            .opened = lockStaff,
            .fresh = startCount,
            .editing = noteBeginning,
            .lineAdded = startCopy,
            .lineFilled = fillLine,
            .beforeSave = maySave,
            .inSave =
                [](RecordWindow &window, const Row &stored, Row &header, Rows &lines) {
                    forgetProposed(window.shop().store.blank("sgitem"), lines);
                    bookCount(window.shop(), stored, header, lines);
                },
            .beforeDelete =
                [](RecordWindow &window, const Row &stored) {
                    tellCounted(window, stored, {});
                    return true;
                },
            .inDelete = [](RecordWindow &window, const Row &stored) { takeBackCount(window.shop(), stored); },
        });
}
