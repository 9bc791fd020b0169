/*
 * Finds the invoice numbers of a period that were never used, and either lists them as report rows
 * or writes them to a file from the report's export button. Both paths take the period from
 * monthno and search afresh with findBlankNumbers, so the file does not depend on what was listed
 * before. The numbers come in two groups, ahead and passed. The list marks the passed ones with a
 * remark, while the file asks first whether to leave them out.
 */
#include "base/dates.h"
#include "core/attempt.h"
#include "framework/printing/report_window.h"
#include "framework/widgets/progress.h"
#include "trade/invoice/blank_numbers.h"
#include "trade/sale/new_sale.h"

namespace {
Rows ranges(const Desk &desk, const Row &chosen, const Going &going) {
    Rows rows;
    const auto blank = findBlankNumbers(desk.shop.store, chosen["monthno"].text(), going);
    // A search without a result gives an empty list, not an error.
    if (!blank) return rows;
    const auto list = [&](const std::vector<BlankNumbers::Range> &found, const char *remark) {
        for (const BlankNumbers::Range &range : found)
            rows.push_back({{"otradeno", range.book},
                            {"bridno", ""},
                            {"rphead3", range.track},
                            {"init3", NumberRange::digits(range.first)},
                            {"final3", NumberRange::digits(range.last)},
                            {"recpno", range.invoice(range.first)},
                            {"selmk", 0},
                            {"rem", remark}});
    };
    list(blank->ahead, "");
    list(blank->passed, "查無單據");
    return rows;
}

void writeFile(const Desk &desk, const Row &chosen) {
    Shop &shop = desk.shop;
    const QString month = chosen["monthno"].text().trimmed();
    // One month on and one day back gives the last day of the month, whatever its length. The
    // comparison below includes that day, so the question still comes on the closing day itself.
    const QDate end = monthOf(month).addMonths(1).addDays(-1);
    if (presentBusinessDay(shop) <= end &&
        !shop.messages.ask("N" + month + " 這一期還沒有結束,之後仍會開出發票。\n是否現在就轉檔?"))
        return;
    // Declared outside the callback because the search fills it there and the steps after the
    // progress display need it.
    std::optional<BlankNumbers> blank;
    withProgress(desk.parent, "空白發票(" + month + ")轉檔中....", [&](const Going &going) {
        blank = findBlankNumbers(shop.store, month, going);
        return blank.has_value();
    });
    if (!blank) return;
    const QString doubt = "Z其中 %1 個號碼在發票的目前號碼之內,卻查無單據。\n"
                          "若單據已被刪除、清除或因還原備份而遺失,這些號碼其實已經開出,不可申報為空白。\n"
                          "是否略過這些號碼?選「否」則一併申報為空白。";
    // Without passed numbers there is nothing to leave out, so the answer is No without asking and
    // the whole result is written.
    const Answer leaveOut =
        blank->passed.empty() ? Answer::No : shop.messages.msgbox(doubt.arg(blank->passedCount()));
    // An answer other than yes or no ends here, before a file is written.
    if (leaveOut != Answer::Yes && leaveOut != Answer::No) return;
    const auto write = [&] {
        exportBlankNumbers(shop, leaveOut == Answer::Yes ? blank->withoutPassed() : *blank);
    };
    if (attempt(shop, write, "S 轉檔失敗!")) shop.messages.msgbox("S 轉檔完成!");
}

// The text of the last month of today's period, since the field names a period by its closing
// month.
Value thisPeriod(const Shop &shop) {
    return InvoicePeriod::month(InvoicePeriod::of(shop.clock.today()).last);
}
}

/// 空白發票轉檔處理: the numbers of a period that were never used, on paper or as a file.
void addBlankReport(WindowTable &windows) {
    addReportWindow(windows, {
                                 .name = "pblankrecp",
                                 .title = "空白發票轉檔處理",
                                 .fields = {field::text("發票月份", "monthno")
                                                .width(6)
                                                .starting(thisPeriod)
                                                .note("(期別的終止月份)")
                                                .span(12)},
                                 .layout = "rpblankrecp",
                                 .columns = {{"購買序號", "otradeno", 40},
                                             {"字軌", "rphead3", 30},
                                             {"啟始號碼", "init3", 50},
                                             {"終止號碼", "final3", 50},
                                             {"備註", "rem", 30}},
                                 .rows = ranges,
                                 .buttons = {{"export", "轉檔(&B)", "Write the &blanks", writeFile}},
                             });
}
