/*
 * Keeps the lines of an open sale, their running sums and the totals in the header in step. Lines
 * are altered through append, edit, remove, renumber and start, each of which runs in change and
 * leaves an undo step. Callers can wrap several of them in one change: the listeners are then told
 * once at the end, and an exception takes all of it back.
 */
#include "trade/sale/sale.h"
#include "base/big5.h"
#include "core/messages.h"
#include "core/settings.h"
#include "schema/schema.h"
#include "trade/sale/tax.h"
#include <algorithm>

namespace {
/// The fields of a stored sale hold this much, also below zero. A barcode typed into a price would not fit.
const Decimal limit = 100'000'000;

void checkSize(std::initializer_list<Decimal> numbers) {
    for (const Decimal number : numbers)
        if (number.abs() >= limit) throw Refusal("S 數量或金額太大,請重新輸入");
}
}

QString taxKindName(TaxKind kind) {
    return kind == TaxKind::Added ? "三聯" : kind == TaxKind::Included ? "二聯" : "零稅";
}

QString keptOfCardNumber(QString number) {
    // Separators go first, so they don't use up places: 12-34 5-67 keeps 4567.
    return number.removeIf([](QChar sign) { return !sign.isLetterOrNumber(); }).right(4);
}

QString keptOfShift(const QString &name) {
    return big5::fit(name, schema::tableNamed("outp").field("schno")->width);
}

Sale::Sale(Row header, Row blankLine, SaleRules rules)
    : m_rules(rules)
    , m_header(std::move(header))
    , m_blankLine(std::move(blankLine)) {
    addUp();
}

void Sale::start(Row header, SaleRules rules) {
    change([&] {
        m_header = std::move(header);
        m_rules = rules;
        // Only the lines need an undo step here; change itself restores the rules, header, sums
        // and current index.
        m_undo.push_back([this, lines = std::exchange(m_lines, {})] { m_lines = lines; });
        m_sums = {};
        m_current = -1;
        addUp();
        show(-1, SaleNews::Blank);
    });
    emit headerChanged();
}

void Sale::set(std::string_view field, Value value) {
    if (m_header[field] == value) return;
    m_header.set(field, std::move(value));
    // The totals depend on these two fields, so they are worked out again although no line has
    // changed.
    if (field == "taxmark" || field == "taxrate") change([&] { addUp(); });
    emit headerChanged();
}

Decimal Sale::tendered() const { return tenderedIn(m_header); }

int Sale::lineWithNumber(int number) const {
    const auto found = std::ranges::find(m_lines, number, &SaleLine::number);
    return found == m_lines.end() ? -1 : int(found - m_lines.begin());
}

int Sale::lineWithKey(int key) const {
    const auto found = std::ranges::find(m_lines, key, &SaleLine::key);
    return found == m_lines.end() ? -1 : int(found - m_lines.begin());
}

void Sale::select(int at) {
    at = std::clamp(at, -1, lineCount() - 1);
    if (at == m_current) return;
    m_current = at;
    // Within a change the signal waits for the end, where one report covers all steps.
    if (!m_changing) emit selected(at);
}

SaleLine Sale::newLine(const QString &code, LineGoods goods) const {
    SaleLine line(m_blankLine, std::move(goods));
    line.set("goodno", code);
    line.setQuantity(1);
    return line;
}

int Sale::append(SaleLine line) {
    // Checked before anything is altered, so a line that is too large leaves no trace.
    const SaleSums sums = sumsWith(line);
    int highest = 0;
    for (const SaleLine &other : m_lines) highest = std::max(highest, other.number());
    line.set("line_no", Decimal(highest + 1));
    line.set("pkno", takeKey());
    change([&] {
        m_sums = sums;
        m_lines.push_back(std::move(line));
        m_undo.push_back([this] { m_lines.pop_back(); });
        addUp();
        m_current = lineCount() - 1;
    });
    return m_current;
}

// The counter lives in the header and doesn't go back when a line is removed, so its key isn't
// given to a later line.
int Sale::takeKey() {
    const int key = int(m_header["imaxno"].integer()) + 1;
    m_header.set("imaxno", key);
    return key;
}

void Sale::edit(int at, const std::function<void(SaleLine &)> &edit) {
    // The callback works on a copy, and the stored line is replaced only once the new sums have
    // passed the size check.
    SaleLine line = this->line(at);
    edit(line);
    change([&] {
        m_sums = sumsWith(line, m_lines[size_t(at)].sums(m_rules));
        const SaleLine old = std::exchange(m_lines[size_t(at)], std::move(line));
        m_undo.push_back([this, at, old] { m_lines[size_t(at)] = old; });
        addUp();
    });
}

void Sale::remove(int at) {
    change([&] {
        m_sums -= line(at).sums(m_rules);
        m_undo.push_back([this, at, old = line(at)] { m_lines.insert(m_lines.begin() + at, old); });
        m_lines.erase(m_lines.begin() + at);
        addUp();
        // A current line at or after the removed one moves up by one: removing index 2 while it is
        // current selects 1. Removing the first keeps 0 while lines remain, and -1 means an empty
        // sale.
        if (m_current >= at) m_current = std::max(m_current - 1, lineCount() > 0 ? 0 : -1);
    });
}

void Sale::renumber() {
    change([&] {
        m_undo.push_back([this, lines = m_lines] { m_lines = lines; });
        int number = 0;
        for (SaleLine &line : m_lines) line.set("line_no", Decimal(++number));
        // Set by hand, since new numbers don't affect the totals and addUp isn't called.
        m_dirty = true;
    });
}

void Sale::change(const std::function<void()> &steps) {
    // An inner change just runs as part of the outer one, which alone takes the snapshot, reports
    // and undoes.
    if (m_changing) return steps();
    const auto before = std::tuple(m_rules, m_header, m_sums, m_current);
    const auto tell = [this, current = m_current] {
        // Cleared before the signals, so that a listener can start a change of its own.
        m_changing = false;
        m_undo.clear();
        if (std::exchange(m_dirty, false))
            emit changed(m_news.value_or(SaleNews{m_current, SaleNews::Line}));
        else if (m_current != current)
            emit selected(m_current);
    };
    m_changing = true;
    m_news.reset();
    try {
        steps();
    } catch (...) {
        std::tie(m_rules, m_header, m_sums, m_current) = before;
        // Latest step first, because each holds an index that is right only for the lines as they
        // were just after it.
        for (; !m_undo.empty(); m_undo.pop_back()) m_undo.back()();
        m_news.reset();
        // The steps may have marked the sale as changed, so listeners are also told after a
        // rollback and can show the restored lines.
        tell();
        emit headerChanged();
        throw;
    }
    tell();
}

// Gives the sums as they would be with this line, without storing them. The single numbers are
// checked before they are multiplied; the amount and new sums are checked after.
SaleSums Sale::sumsWith(const SaleLine &line, const SaleSums &replaced) const {
    checkSize({line.quantity(), line["wtradeqty"].number(), line.price()});
    SaleSums sums = m_sums;
    sums -= replaced;
    sums += line.sums(m_rules);
    checkSize({line.amount(m_rules), sums.quantity, sums.amount});
    return sums;
}

// Expects m_sums to be up to date, so callers set it first.
void Sale::addUp() {
    setTotals(m_header, m_sums, m_rules);
    m_dirty = true;
}
