/*
 * Lets staff clock in and out and reports what has been recorded. The dialog gets one button for
 * each entry of clockKeys; a press runs pressClock, which verifies the person, settles the time
 * and records the punch, and then the list of those at work is read again. The report window reads
 * tsclasslog through the shared query in records. Its fields and its condition both come from
 * choice, so they cannot drift apart.
 */
#include "core/attempt.h"
#include "core/format.h"
#include "framework/forms/dialog.h"
#include "framework/kinds/staff_check.h"
#include "framework/printing/report_window.h"
#include "framework/widgets/theme.h"
#include "trade/staff/attendance.h"
#include <QLabel>
#include <QPushButton>
#include <QTableView>

using theme::px;

namespace {
// One button and its wording: caption and english label it, verb completes the refusal, and done
// stands in the confirmation.
struct ClockKey {
    Punch punch;
    const char *name, *caption, *english, *verb, *done;
};
// The order is that of the buttons, and the shortcuts 1 to 4 in the captions follow it.
constexpr ClockKey clockKeys[] = {
    {Punch::In, "clockIn", "上班打卡(&1)", "Clock in (&1)", "上班", "上班登入"},
    {Punch::Out, "clockOut", "下班打卡(&2)", "Clock out (&2)", "下班", "下班登出"},
    {Punch::OvertimeStart, "overtimeStart", "加班開始(&3)", "Start overtime (&3)", "開始加班", "加班開始"},
    {Punch::OvertimeEnd, "overtimeEnd", "加班結束(&4)", "End overtime (&4)", "結束加班", "加班結束"}};

/// Work begins when the person has been verified, but ends as soon as they press the key.
void pressClock(const Desk &desk, const ClockKey &key) {
    Shop &shop = desk.shop;
    // Taken before the verification, which may keep the person waiting. Pressed at 17:59 and
    // verified at 18:01, clocking out records 17:59, while clocking in records 18:01.
    const QDateTime pressed = shop.clock.now();
    const std::optional<Person> person = verifyStaff(desk);
    // Nothing has been recorded yet when this refusal is thrown.
    if (!person) throw Refusal(QString("S 請輸入正確的資訊,否則無法") + key.verb);
    const bool ends = key.punch == Punch::Out || key.punch == Punch::OvertimeEnd;
    const QDateTime when = ends ? pressed : shop.clock.now();
    // Recording comes before the message, so a punch that throws is never confirmed as done.
    punch(shop, key.punch, person->account, when);
    shop.messages.msgbox("S " + person->session.userName + " 您好\n\n" + key.done + "OK!\n\n" +
                         dateText(shop.settings, when.date()) + when.toString("  HH:mm"));
}

std::optional<Value> showClock(const Desk &desk, const Values &) {
    Shop &shop = desk.shop;
    Dialog dialog(desk, "punch", "員工打卡系統");
    dialog.add(theme::label("營  業  日  " + dateText(shop.settings, shop.clock.today()), "caption"));
    // The row of buttons is added first to stand above the list, but filled only later, because
    // the buttons' actions need the list.
    auto *keys = dialog.add(new ButtonRow);
    auto *list = new RowList(shop,
                             {{"員工編號", "salesno", 12},
                              {"員工名稱", "salesname", 20},
                              {"狀態", "worktype", 8},
                              {"起始時間", "mtime", 10}},
                             &dialog);
    QTableView *view = dialog.add(makeListView(list), 1);
    const auto listAgain = [&] { list->setRows(atWork(shop)); };
    for (const ClockKey &key : clockKeys) {
        // Capturing by reference works because the keys are static and the other locals live until
        // the dialog has been answered.
        QPushButton *button = keys->add(key.caption, key.english, [&] {
            attempt(shop, [&] {
                // A refusal leaves before the list is read again, so the list is renewed only
                // after a successful punch.
                pressClock(dialog.desk, key);
                listAgain();
            });
        });
        button->setObjectName(key.name);
    }
    addPagingButtons(*dialog.buttons, view);
    dialog.buttons->stretch();
    dialog.buttons->addLeave("離　　開", "Close");
    listAgain();
    dialog.resize(px(720), px(600));
    dialog.ask();
    // The clock is opened for its effect and has no value to hand back.
    return std::nullopt;
}

// Ends with the table's alias so that a condition or an order can be appended. The name comes from
// a subquery and not a join, so salesno and id stay unambiguous there, and records of staff who no
// longer exist are still listed.
const QString records = QStringLiteral(
    "SELECT *, (SELECT salesname FROM sales WHERE salesno = t.salesno) AS salesname FROM tsclasslog t");

Criteria choice() {
    // The code is bound twice, for its length and for the comparison: A1 finds A1 and A12. A blank
    // code has length 0 and so matches everybody, as the note beside the field promises.
    const auto beginning = [](const Row &chosen) -> Condition {
        const QString code = chosen["lcsalesno"].text().trimmed();
        return {"substr(salesno, 1, length(?)) = ?", {code, code}};
    };
    const FormField staff =
        field::text("員工選擇", "lcsalesno").width(20).opens("seeksales").keeping().note("( 空白表全部 )");
    return {criterion::period("出勤日期 從", "datadate"), {{staff}, beginning}};
}

/// Right-aligned like any number, but with its own decimals: half an hour must not be rounded away.
ListColumn hoursColumn(const char *caption, const char *field) {
    // The row's own text is shown, so 0.5 stays 0.5; the kind Amount serves only the alignment.
    return {caption, field, 9, ListColumn::Amount,
            [field](const Shop &, const Row &row) { return row[field].text(); }};
}

Rows attendance(const Desk &desk, const Row &chosen) {
    // The SQL text and its values belong together: the values fill the placeholders in the order
    // in which the conditions were joined.
    const Condition where = choice().where(chosen);
    const Rows found =
        desk.shop.store.read(records + " WHERE " + where.sql + " ORDER BY datadate, id", where.values);
    // The message does not end the call; the empty result is still returned.
    if (found.empty()) desk.shop.messages.msgbox("S查無資料");
    return found;
}
}

/// 員工打卡系統, and the list of what it has recorded.
void addTimeClock(WindowTable &windows) {
    windows.add("punch", showClock);
    // At the start the list shows every record in the order of its id, without the criteria;
    // attendance applies them and sorts by date first. Overtime has one decimal in the printed
    // columns, while regular hours are whole, and both are summed.
    addReportWindow(
        windows,
        {
            .name = "chkpunch",
            .title = "出勤明細查詢作業",
            .fields = choice(),
            .layout = "rpchkpunch",
            .columns =
                {{"日期", "datadate", 22},
                 {"員工編號", "salesno", 22},
                 {"員工名稱", "salesname", 24},
                 {"上班時間", "mtime", 19},
                 {"下班時間", "mltime", 19},
                 {"加班開始", "ovmtime", 19},
                 {"加班結束", "ovmltime", 19},
                 {"上班時數", "mhour", 20, ReportColumn::Whole, true},
                 {.caption = "加班時數", .field = "ovmhour", .width = 20, .sum = true, .decimals = "1"}},
            .list = {{"員工編號", "salesno"},
                     {"員工名稱", "salesname", 14},
                     {"日期", "datadate"},
                     {"上班時間", "mtime", 9},
                     {"下班時間", "mltime", 9},
                     {"加班開始", "ovmtime", 9},
                     {"加班結束", "ovmltime", 9},
                     hoursColumn("上班時數", "mhour"),
                     hoursColumn("加班時數", "ovmhour")},
            .rows = attendance,
            .quiet = true,
            .listing = {.atStart =
                            [](const Desk &desk) { return desk.shop.store.read(records + " ORDER BY id"); },
                        .clear = "清除資料(&R)"},
        });
}
