/*
 * Registers the window in which groups of phrases are kept and two pickers that offer those
 * phrases to fields. A group is a row of phmst, and its phrases are lines of the table phrase,
 * linked by phmstno. Phrase numbers are given twice from the same lastNumber: provisionally when a
 * line is added, and finally inside the save. The picker lookphrase reads the local store or the
 * shared server, depending on its arguments and a setting, while seekphra only reads the view
 * phrase_sv.
 */
#include "setup/phrases.h"
#include "base/text.h"
#include "core/devices.h"
#include "core/server.h"
#include "core/server_calls.h"
#include "framework/kinds/help_buttons.h"
#include "framework/kinds/picker.h"
#include "framework/kinds/record_window.h"
#include <QToolButton>
#include <set>

namespace {
/// The arguments are the field's text and its group, and where it names them a table and a reference value.
Rows serverPhrases(Shop &shop, const Values &arguments) try {
    // Arguments that were not passed read as empty text, so a caller may stop after the group.
    const auto given = [&](size_t at) { return at < arguments.size() ? arguments[at].text().trimmed() : ""; };
    // A table name cannot be a bound value, so it goes through sqlName; the groups and the
    // reference value are bound.
    QString sql = "SELECT phrasename, phraseno FROM " +
                  sqlName(given(2).isEmpty() ? "pub_phrase" : given(2)) + " WHERE phmstno IN (?, ?, ?)";
    Values values{given(1), "共用片語", text("共用片語", "Common")};
    if (!given(3).isEmpty()) {
        sql += " AND phrefdata=?";
        values.push_back(given(3));
    }
    // The order is appended last because the optional phrefdata condition has to stand before it.
    return sharedServer(shop).read(sql + " ORDER BY phrasename", values);
} catch (const DeviceError &) {
    // The try block spans the whole function, so a DeviceError from opening the connection and one
    // from reading both end as this refusal.
    throw Refusal(
        text("W無法連接資料通道,請重新執行", "WThe connection can not be established, please re-enter"));
}

/// The phrases of a field: those of groups whose name begins like its own, and the shared ones.
Rows phrasesFor(const Desk &desk, const Values &arguments) {
    // A third or fourth argument names a table or a reference value, which only serverPhrases
    // evaluates, so it goes to the server whatever the setting says.
    if (arguments.size() > 2 || desk.shop.settings.is(Setting::ui_phrase_lookup_mode, '2'))
        return serverPhrases(desk.shop, arguments);
    QString condition;
    Values names;
    for (const QString &name : {arguments.size() > 1 ? arguments[1].text().trimmed() : QString(),
                                QString("共用片語"), QString("COMMDATA"), text("共用片語", "Common")}) {
        // Each name is bound twice, once for its length and once for the comparison. With the name
        // AB the first two characters of phmstno are compared, so the groups AB and ABC both
        // match.
        condition += (names.empty() ? "" : " OR ") + QString("substr(phmstno, 1, length(?)) = ?");
        names.insert(names.end(), {name, name});
    }
    return desk.shop.store.read("SELECT * FROM phrase WHERE " + condition + " ORDER BY phrasename", names);
}

/// Only the phrases of the field's own groups.
Rows phrasesOfGroup(const Desk &desk, const Values &arguments) {
    return desk.shop.store.view("phrase_sv",
                                arguments.size() > 1 ? arguments[1].text().trimmed() : QString());
}

/// The last number that the group has given to a phrase.
qint64 lastNumber(const Row &group, const Rows &lines) {
    qint64 last = group["imaxno"].integer();
    for (const Row &line : lines) last = std::max(last, line["pkno"].integer());
    return last;
}

// This number is provisional, as it knows only the draft and the lines in this window.
// numberPhrases may replace it during the save.
void numberNewPhrase(RecordWindow &window, Row &line) {
    line.set("pkno", lastNumber(window.draft(), window.lines()->lines()) + 1);
}

/// Empty lines disappear. No number comes twice: a new phrase gives way when another station has been faster.
void numberPhrases(RecordWindow &, const Row &, Row &group, Rows &lines) {
    // Blank lines go first, so that they neither take a number nor raise the last one. Only
    // phrasename counts: a line with nothing but a phraseno is dropped too.
    std::erase_if(lines, [](const Row &line) { return line["phrasename"].isBlank(); });
    qint64 last = lastNumber(group, lines);
    // Zero counts as taken from the start, so a line whose number reads as 0 is given a real one.
    std::set<qint64> taken{0};
    for (const bool isNew : {false, true})
        for (Row &line : lines)
            if ((!line.has("id") || line["id"].isBlank()) == isNew)
                if (!taken.insert(line["pkno"].integer()).second) line.set("pkno", ++last);
    group.set("imaxno", last);
}
}

void addPhraseWindows(WindowTable &windows) {
    using namespace field;
    // The number column is read-only, so numbers come from numberNewPhrase and numberPhrases
    // alone.
    addRecordWindow(
        windows,
        {
            .name = "phrase",
            .title = "片語資料建立系統",
            .table = "phmst",
            .key = "phmstno",
            .fields = {section("{(共用片語)為保留字}"), key("標題", "phmstno"), date("建檔日期", "datadate")},
            .list = {{"標題", "phmstno", 20}},
            .query = {},
            .print = {},
            .keyMissing = {},
            .lines =
                LinesSpec{
                    .table = "phrase",
                    .link = "phmstno",
                    .order = "phrasename",
                    .columns = {{field::text("片   語  內  容", "phrasename"), 40},
                                {field::text("說明/代號", "phraseno"), 16},
                                {number("序  號", "pkno").readOnly(), 8}},
                },
            .blankKey = true,
            .start = "datadate",
            .buttons = helpButtons(),
            .opened = [](RecordWindow &window) { window.commands().button("showbtn")->hide(); },
            .fresh = [](RecordWindow &window,
                        Row &group) { group.set("datadate", window.shop().clock.today()); },
            .lineAdded = numberNewPhrase,
            .inSave = numberPhrases,
        });
    addPicker(windows, {
                           .name = "lookphrase",
                           .title = "片語參考檔查詢視窗",
                           .key = "phrasename",
                           .columns = {{"片      語       內        容", "phrasename", 44},
                                       {"片語代號", "phraseno", 14}},
                           .rows = phrasesFor,
                       });
    addPicker(windows, {
                           .name = "seekphra",
                           .title = "片語選擇視窗",
                           .key = "phrasename",
                           .columns = {{"片      語       內        容", "phrasename", 44},
                                       {"片語代號", "phraseno", 14}},
                           .rows = phrasesOfGroup,
                           .touch = PickerSpec::KeyCell,
                       });
}
