/*
 * Writes a script's `rows` into a workbook, either in one go through eprint or step by step
 * between excelon and exceloff. The engine's global variables are the shared state: hooks, line
 * settings and the row number `nrow` are read from there when needed, and counts and sums are
 * copied there for the hooks to read. Public calls run inside guard, which sorts out what the
 * steps throw. A row travels as segment texts, which cellOf turns into values and looks. Cells can
 * be written only after begin and before forget.
 */
#include "framework/printing/listing.h"
#include "base/text.h"
#include "core/format.h"
#include "core/shop.h"
#include "framework/printing/export_routines.h"
#include "framework/scripts/script.h"
#include <QJSEngine>
#include <QScopeGuard>

namespace {
constexpr int mostRows = 1 << 20, mostColumns = 702; // A to ZZ
// Any negative line type wraps the cells of a row. This one draws no edges either, as edgesOf has
// no case for 99.
constexpr int wrappedWithoutLines = -99;
// QJSValue::call returns whatever was thrown as if it were the result, and isError knows only
// Error objects. Without this wrapper a hook's thrown text would pass for a returned one.
constexpr const char *caller = R"((hook, record) => {
    try { return hook(record); } catch (thrown) { throw thrown instanceof Error ? thrown : new Error(thrown); }
})";

CellLook centred(CellLook look) {
    look.centred = true;
    return look;
}
}

SheetListing::SheetListing(QJSEngine &engine, const Shop &shop, QStringList dates, ExportOutput &output)
    : QObject(&engine)
    , m_engine(engine)
    , m_shop(shop)
    , m_dates(std::move(dates))
    , m_output(output)
    , m_caller(engine.evaluate(caller)) {}

void SheetListing::eprint() {
    guard([this] {
        // Must come before the scope guard: a refused call from a hook would otherwise forget the
        // listing that is still running.
        refuseInHook();
        const auto over = qScopeGuard([this] { forget(); });
        begin();
        m_shop.messages.msgbox(
            text("C MS.Excel資料轉檔中,請稍待...........", "C MS.Excel please wait for data conversion...."));
        const auto waited = qScopeGuard([this] { m_shop.messages.msgbox({}); });
        listRecords();
        end();
    });
}

// Leaves the listing open for later calls of the script. Its hooks stay set until exceloff, even
// if the script calls listtitle or listdata many times in between.
void SheetListing::excelon() {
    guard([this] {
        refuseInHook();
        begin();
    });
}

void SheetListing::exceloff() {
    guard([this] {
        refuseInHook();
        const auto over = qScopeGuard([this] { forget(); });
        end();
    });
}

void SheetListing::listtitle() {
    guard([this] { writeTitle(); });
}

void SheetListing::listdata(int cells, const QJSValue &row, int lineType) {
    guard([&] {
        writeRow(cells, row.isArray() ? row.toVariant().toStringList() : segmentsOf(row.toString(), cells),
                 lineType);
    });
}

void SheetListing::eprint_s() {
    guard([this] { writeSums(true); });
}

void SheetListing::eprint_e() {
    guard([this] { writeSums(false); });
}

void SheetListing::eprint_l() {
    // With more than eight columns the row ends after the eighth cell, because a missing segment
    // reads as empty.
    guard([this] { writeRow(int(m_columns.size()), {"@", "10,11,ctmname", "@", "@", "@", "@", "@"}, 2); });
}

// The script's side

void SheetListing::guard(const std::function<void()> &steps) {
    // Set before the steps run, so a call that fails counts as well.
    m_output.any = true;
    guarded(m_engine, [&] {
        try {
            steps();
        } catch (const Thrown &thrown) {
            // Hands the script its own error object, so that a catch around the call finds what
            // the hook threw.
            m_engine.throwError(thrown.error);
        } catch (const Refusal &malformed) {
            // A malformed column definition ends this call with a message but throws nothing into
            // the script, which goes on.
            m_shop.messages.msgbox(malformed.text());
        }
    });
}

QJSValue SheetListing::variable(const QString &name) const { return m_engine.globalObject().property(name); }

QString SheetListing::textOf(const QString &name) const {
    const QJSValue value = variable(name);
    return value.isUndefined() || value.isNull() ? QString() : value.toString();
}

void SheetListing::set(const QString &name, const QJSValue &value) {
    m_engine.globalObject().setProperty(name, value);
}

QJSValue SheetListing::call(const QJSValue &function) {
    ++m_callDepth;
    // A script error comes back as a value and not as a C++ exception, so the depth is counted
    // down in either case.
    const QJSValue result = m_caller.call({function, m_record});
    --m_callDepth;
    if (result.isError()) throw Thrown{result};
    return result;
}

// A variable that holds a function reads as its source text, so this is true for functions as well
// as for names.
bool SheetListing::hasHook(const char *name) const { return !textOf(name).trimmed().isEmpty(); }

/// The variable holds a function or the name of one.
QJSValue SheetListing::runHook(const char *name) {
    // The undefined result is false as a bool, so a listing without `cEndstatus` runs through to
    // the last record.
    if (!hasHook(name)) return {};
    const QJSValue hook = variable(name).isCallable() ? variable(name) : variable(textOf(name).trimmed());
    if (!hook.isCallable()) throw ScriptError(name + text(" 不是函式", " is no function"));
    return call(hook);
}

/// A field of the record, or else what the script's function of that name makes of the record.
Value SheetListing::valueOf(const QString &expression) {
    const QString field = m_record.hasOwnProperty(expression) ? expression : expression.toLower();
    if (m_record.hasOwnProperty(field)) return fromScript(m_record.property(field), m_dates.contains(field));
    // This stands before the check for a record: a function is still called after the last one,
    // and then gets undefined.
    if (variable(expression).isCallable()) return fromScript(call(variable(expression)));
    if (!m_record.isObject()) return {}; // after the last record
    throw ScriptError(text("沒有這個欄位或函式:", "no field or function named ") + expression);
}

std::vector<ListingColumn> SheetListing::readColumns() const {
    std::vector<ListingColumn> columns;
    // A missing or negative `nfieldn` gives no columns.
    for (int i = 1; i <= std::min(variable("nfieldn").toInt(), mostColumns); ++i)
        columns.push_back(ListingColumn::read(textOf("cFldtype" + QString::number(i))));
    return columns;
}

/// Fills the script's arrays afname, aftype and so on, in which hooks find each column at its number, from 1.
void SheetListing::showColumns() {
    for (quint32 i = 1; i <= m_columns.size(); ++i) {
        const ListingColumn &column = m_columns[i - 1];
        const std::pair<const char *, QJSValue> facts[] = {
            {"afname", column.value},   {"aftype", QString(column.type)}, {"afdec", column.decimals},
            {"afstyle", column.style},  {"afsize", column.size},          {"afspace", column.space},
            {"afcap", column.caption},  {"afcolwidth", column.width},     {"afcapstyle", column.style},
            {"afcapsize", column.size}, {"afcol", lettersOf(int(i))}};
        for (const auto &[name, fact] : facts) {
            // The first column starts new arrays, so a listing with fewer columns than the one
            // before leaves no old entries behind.
            if (i == 1) set(name, m_engine.newArray());
            variable(name).setProperty(i, fact);
        }
    }
}

// Goes one way only. What a hook writes into these variables is not read back and is overwritten
// the next time.
void SheetListing::showSums() {
    set("ncounter", m_count);
    set("nsubcounter", m_groupCount);
    set("nsubno", m_groups);
    for (quint32 i = 0; i < m_columns.size(); ++i) {
        variable("asubsum").setProperty(i + 1, toScript(m_groupSums[i]));
        variable("atotsum").setProperty(i + 1, toScript(m_sums[i]));
    }
}

// From record to record

/// The listing that called the hook still needs its columns.
void SheetListing::refuseInHook() const {
    if (m_callDepth > 0)
        throw ScriptError(text("掛勾函式不能開始或結束試算表", "A hook can't begin or end a listing"));
}

void SheetListing::begin() {
    if (m_open) throw ScriptError(text("上一份試算表尚未結束", "A listing is under way"));
    // Reading comes first because it can refuse a definition; no workbook has been added and
    // nothing is open by then.
    m_columns = readColumns();
    Sheet &sheet = m_output.books.emplace_back();
    sheet.gridLines = false;
    for (const ListingColumn &column : m_columns) sheet.widths.push_back(column.width);
    m_open = true;
    m_groupSums = m_sums = std::vector<Decimal>(m_columns.size());
    m_count = m_groupCount = m_groups = 0;
    m_above.clear();
    // The hooks of the title already get the first record, or undefined if there are no rows.
    m_record = variable("rows").property(0);
    set("nrow", 1);
    set("asubsum", m_engine.newArray());
    set("atotsum", m_engine.newArray());
    showColumns();
    showSums();
}

void SheetListing::end() {
    if (textOf("cEndprg") == "*")
        writeSums(false);
    else
        runHook("cEndprg");
}

// Clears the hooks so that the script's next listing doesn't inherit them. The columns'
// definitions stay.
void SheetListing::forget() {
    m_open = false;
    for (const char *name : {"cTitleprg", "cFuncprg", "cHeadprg", "cContentprg", "cSubtotprg", "cSubmark",
                             "cEndprg", "cPlistprg", "cListprg", "cEndstatus", "cexitmark"})
        set(name, "");
}

void SheetListing::listRecords() {
    const QJSValue rows = variable("rows");
    const quint32 count = rows.property("length").toUInt();
    const int groupColumns = std::clamp(variable("cSubmark").toInt(), 0, int(m_columns.size()));
    writeTitle();
    // Here `at` is both the number of the record being listed and the index of the next one: with
    // 1, listRecord writes rows[0] and m_record then moves on to rows[1].
    for (quint32 at = 1; at <= count && !runHook("cEndstatus").toBool(); ++at) {
        listRecord(groupColumns);
        m_record = rows.property(at);
        // Only the first group column decides where a group ends; further ones just blank their
        // repeats. As m_record has moved on, `cSubtotprg` gets the next record, or undefined after
        // the last.
        if (groupColumns > 0 && (at == count || valueOf(m_columns.at(0).value) != m_above.at(0)))
            closeGroup();
        if (textOf("cexitmark") == "1") break;
        m_output.goOnAfter(at);
    }
    // For a loop left early in the middle of a group. If the group was closed just before, its
    // count is 0 and no second subtotal follows.
    if (groupColumns > 0 && m_groupCount > 0) closeGroup();
}

void SheetListing::listRecord(int groupColumns) {
    ++m_count, ++m_groupCount;
    // Shows the new counts before functions of columns and hooks run for this record.
    showSums();
    std::vector<Value> keys;
    QStringList segments;
    bool repeated = !m_above.empty();
    for (const ListingColumn &column : m_columns) {
        const bool isKey = int(keys.size()) < groupColumns;
        if (isKey) keys.push_back(valueOf(column.value));
        // A key is blanked only while those to its left repeat too. After A, X the row A, Y shows
        // just Y, but B, X shows both.
        repeated = repeated && isKey && keys.back() == m_above[keys.size() - 1];
        segments << column.segment(repeated ? "NULL" : column.value);
    }
    m_above = keys;
    const int cells = int(m_columns.size());
    // The hook may rewrite the whole row as text in `csavedata`, which is then split again.
    if (hasHook("cPlistprg")) {
        set("csavedata", '#' + segments.join(u'#') + '#');
        runHook("cPlistprg");
        segments = segmentsOf(textOf("csavedata"), cells);
    }
    writeRow(cells, segments, variable("nlinetype").toInt());
    // At this point the counts include this record, but the script's sums don't yet.
    runHook("cListprg");
    for (size_t i = 0; i < m_columns.size(); ++i) {
        if (!m_columns[i].summed()) continue;
        // The sums follow the record and not what `cPlistprg` made of the row. Rounding comes
        // before adding: with two decimals, two values of 0.004 add 0.00 each.
        const Decimal number =
            Decimal::leading(valueOf(m_columns[i].value).text()).rounded(m_columns[i].decimals);
        m_groupSums[i] += number;
        m_sums[i] += number;
    }
    showSums();
}

void SheetListing::closeGroup() {
    ++m_groups;
    showSums();
    if (textOf("cSubtotprg") == "*")
        writeSums(true);
    else
        runHook("cSubtotprg");
    // The script's `asubsum` keeps the closed group's sums until the next record is listed.
    std::ranges::fill(m_groupSums, Decimal());
    m_groupCount = 0;
    // Makes the next row show its keys in full, even those equal to the row above.
    m_above.clear();
}

// The sheet

void SheetListing::writeTitle() {
    const Settings &settings = m_shop.settings;
    // `nmidcol` counts from 1 and cells from 0; a missing one gives the first column.
    const int middle = std::max(1, variable("nmidcol").toInt()) - 1;
    if (hasHook("cTitleprg")) {
        runHook("cTitleprg");
    } else {
        writeLine(middle, settings.named("title").trimmed(), centred(lookOf("12", 18)));
        if (const QString address = settings.named("address").trimmed(); !address.isEmpty())
            writeLine(middle,
                      address + "     TEL:" + settings.named("tel") + "     FAX:" + settings.named("fax"),
                      centred(lookOf("11", 9)));
        writeLine(0, "列印日期:" + dateText(settings, m_shop.clock.today()) + "/頁次:1", lookOf("11", 10));
    }
    if (hasHook("cFuncprg"))
        runHook("cFuncprg");
    else
        writeLine(middle, textOf("cfunction"), centred(lookOf("12", 14)));

    const int heads = variable("nheadline").toInt();
    if (heads <= 0) runHook("cHeadprg");
    for (int i = 1; i <= heads; ++i) {
        const QString line = textOf("cHead" + QString::number(i));
        CellLook look = lookOf("11", 11);
        // A leading ! asks for wrapping and is itself dropped, the flag serving as the number of
        // characters to skip.
        look.wrapped = line.startsWith(u'!');
        writeLine(0, line.mid(look.wrapped), look);
    }

    if (variable("ncontentline").toInt() <= 0) return void(runHook("cContentprg"));
    // A refusal is caught here so that the listing goes on. It comes before the first caption is
    // written, so the next row takes this place. The data rows keep to the columns read in begin.
    try {
        int at = 0;
        for (const ListingColumn &column : readColumns())
            cell(at++) = column.captionCell(); // a hook may have changed them
        nextRow();
    } catch (const Refusal &malformed) {
        m_shop.messages.msgbox(malformed.text());
    }
}

void SheetListing::writeLine(int column, const QString &text, const CellLook &look) {
    cell(column) = {.value = text, .look = look};
    nextRow();
}

void SheetListing::writeRow(int cells, const QStringList &segments, int lineType) {
    int at = 0;
    // The first empty or missing segment ends the row. A lone @ leaves what the cell holds and
    // changes only its edges.
    for (; at < cells && !segments.value(at).isEmpty(); ++at) {
        const bool skipped = segments[at] == "@";
        SheetCell made = skipped ? cell(at) : cellOf(segments[at]);
        if (!skipped && lineType < 0) made.look.wrapped = made.look.atTop = true;
        made.look.edges = edgesOf(lineType, at, cells);
        // The cell is looked up again because cellOf may run a script function that writes cells,
        // which can move the rows in memory.
        cell(at) = made;
    }
    // A blank keeps a long text from running on into the next columns.
    if (at == cells && lineType != 0 && lineType != wrappedWithoutLines) cell(at) = {" "};
    nextRow();
}

/// The count stands in the second column of a subtotal and the first of the total, or where there is room.
void SheetListing::writeSums(bool ofGroup) {
    const std::vector<Decimal> &sums = ofGroup ? m_groupSums : m_sums;
    const QString count = '@' + (ofGroup ? text("小計:共", "Subtotal:") : text("總計:共", "Total:")) +
                          QString("%1").arg(ofGroup ? m_groupCount : m_count, 4) + text(" 筆", " records");
    QStringList segments;
    std::vector<qsizetype> room;
    for (const ListingColumn &column : m_columns) {
        const qsizetype at = segments.size();
        segments << (column.summed() ? column.segment('$' + sums.at(at).text(column.decimals)) : "@");
        if (!column.summed() && !column.hidden()) room.push_back(at);
    }
    // If columns 0, 1 and 3 have room, a subtotal's count goes to 1 and the total's to 0.
    if (ofGroup && room.size() > 1 && room[0] == 0) room.erase(room.begin());
    if (room.empty())
        segments << "11,11," + count;
    else
        segments[room[0]] = m_columns[room[0]].segment(count);
    // A count without room has added a cell behind the last column, so the width is that of the
    // segments and not of the columns.
    writeRow(int(segments.size()), segments, ofGroup && variable("nlinetype").toInt() == 0 ? 0 : 2);
}

// Style, size and content stand at fixed places: 11,12,$1250.50 is style 11, size 12 and a number.
// After the size, $ marks a number, @ a text and ! a date; NULL leaves the cell empty, and
// anything else names a field or function.
SheetCell SheetListing::cellOf(const QString &segment) {
    const QString content = segment.mid(6), rest = content.mid(1);
    SheetCell made;
    if (content.startsWith(u'$'))
        made.value = Decimal::from(rest);
    else if (content.startsWith(u'@'))
        made.value = rest;
    else if (content.startsWith(u'!'))
        made.value = dateFrom(m_shop.settings, rest).value_or(QDate::fromString(rest, Qt::ISODate));
    else if (content != "NULL")
        made.value = valueOf(content.trimmed());
    // Decimals are counted from the text as written, so $12.50 keeps two.
    if (made.value.kind() >= Value::Kind::Number)
        made.decimals =
            int((content.startsWith(u'$') ? rest.trimmed() : made.value.text()).section(u'.', 1).size());
    made.look = lookOf(segment.left(2), segment.mid(3, 2).toInt());
    made.look.date = made.value.kind() == Value::Kind::Date;
    return made;
}

/// The cell at this column, from 0, in the row `nrow`.
SheetCell &SheetListing::cell(int column) {
    const int row = variable("nrow").toInt();
    if (!m_open) throw ScriptError(text("請先呼叫 eprint 或 excelon", "Call eprint or excelon first"));
    // Column 702 counts from 0 and is let through, which leaves space for the blank behind a row
    // of 702 cells.
    if (row < 1 || row > mostRows || column > mostColumns)
        throw ScriptError(text("超出試算表的範圍", "This lies outside the sheet"));
    auto &rows = m_output.books.back().rows;
    if (int(rows.size()) < row) rows.resize(row);
    if (int(rows[row - 1].size()) <= column) rows[row - 1].resize(column + 1);
    // The reference holds only until the next call, which may resize the rows.
    return rows[row - 1][column];
}

// The row number lives only in the script's variable, so a hook can skip rows or go back by
// setting it.
void SheetListing::nextRow() { set("nrow", variable("nrow").toInt() + 1); }
