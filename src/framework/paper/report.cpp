/*
 * Spreads rows over pages and later gives the contents of each page. step() handles one row at a
 * time, and place() sets a band at m_y on the last page, beginning a new page where it does not
 * fit. A page keeps only the band, its position, the row's number and a copy of the totals;
 * pieces() makes the texts from these when asked, so m_layout and m_rows must stay as they are.
 */
#include "framework/paper/report.h"
#include <algorithm>
#include <set>

namespace {
constexpr double endless = 1e9; ///< mm

void collectSums(const ReportBand &band, std::set<std::string> &names) {
    for (const ReportItem &item : band.items)
        for (const ReportText::Part &part : item.text.parts)
            if (part.kind == ReportText::Part::Sum) names.insert(part.name);
}

bool tellsTotals(const ReportBand &band) {
    return std::ranges::any_of(band.items, [](const ReportItem &item) {
        return std::ranges::any_of(item.text.parts, [](const ReportText::Part &part) {
            return part.kind == ReportText::Part::Sum || part.kind == ReportText::Part::Count;
        });
    });
}
}

// m_totals[0] runs over the whole report and m_totals[i + 1] over group i. m_summed comes sorted
// out of a set, which fill() needs to search it; only the bands that are placed with totals are
// looked through.
Report::Report(ReportLayout layout, Rows rows, Row values, QString folder)
    : m_layout(std::move(layout))
    , m_rows(std::move(rows))
    , m_values(std::move(values))
    , m_folder(std::move(folder))
    , m_paper(m_layout.paper)
    , m_totals(m_layout.groups.size() + 1) {
    std::set<std::string> summed;
    for (const ReportGroup &group : m_layout.groups) collectSums(group.footer, summed);
    for (const ReportBand *band : {&m_layout.detail, &m_layout.summary}) collectSums(*band, summed);
    m_summed.assign(summed.begin(), summed.end());
    for (Totals &totals : m_totals) totals.sums.resize(m_summed.size());

    // On a sheet of 297 mm with a margin of 10 and a footer of 8, bands end at 279. Paper without
    // a height gets its bottom when step() has placed everything.
    m_bottom = m_paper.height() > 0
                   ? m_paper.height() - m_layout.margins.bottom() - m_layout.pageFooter.height
                   : endless;
    m_pages.emplace_back();
    m_y = m_layout.margins.top();
    place(m_layout.title, 0);
    place(m_layout.pageHeader, 0);
}

// Steps until a new page has begun, which completes the one before it, or until all is placed.
bool Report::makePage() {
    if (m_finished) return false;
    for (const int made = pages(); !m_finished && pages() == made;) step();
    return true;
}

bool Report::finish(const std::function<bool(double)> &going) {
    while (makePage())
        if (going && !going(progress())) return false;
    return true;
}

/// Places the next row with the groups that end and begin before it, or all that follows the last one.
void Report::step() {
    const int count = int(m_rows.size());
    if (m_row < count) {
        const size_t changed = firstChanged(m_row);
        // Before the new row is added: the footers show the totals up to the row before, and
        // closeGroups() then sets them to zero.
        if (m_row > 0) closeGroups(changed, m_row - 1);
        openGroups(changed);
        // Before the detail is placed, so a sum or count in it already includes its own row.
        for (Totals &totals : m_totals) add(totals, m_rows[m_row]);
        place(m_layout.detail, m_row, &m_totals[0]);
        ++m_row;
        return;
    }
    if (count > 0) closeGroups(0, count - 1);
    place(m_layout.summary, count - 1, &m_totals[0]);
    if (m_label > 0) m_y += m_layout.detail.height;
    if (m_bottom == endless) {
        m_bottom = m_y;
        m_paper.setHeight(m_y + m_layout.pageFooter.height + m_layout.margins.bottom());
    }
    m_finished = true;
}

// Gives the outermost group whose field differs from the row before, or the number of groups when
// none does. With groups by customer and day, a new customer gives 0, which closes the day too,
// even if it is the same. A missing field counts as unchanged.
size_t Report::firstChanged(int row) const {
    if (row == 0) return 0;
    size_t group = 0;
    const auto same = [&](const std::string &field) {
        const Value *now = value(field, row), *before = value(field, row - 1);
        return !now || !before || *now == *before;
    };
    while (group < m_layout.groups.size() && same(m_layout.groups[group].by)) ++group;
    return group;
}

/// The headings stay on one page with the first row below them, and the totals with the last row above them
/// where a page can hold both.
void Report::openGroups(size_t from) {
    const bool last = m_row + 1 == int(m_rows.size());
    // The height of what must follow this row: the footers of the groups that end with it and,
    // after the last row, the summary.
    double totals = last ? m_layout.summary.height : 0;
    for (size_t i = last ? 0 : firstChanged(m_row + 1); i < m_layout.groups.size(); ++i)
        totals += m_layout.groups[i].footer.height;
    if (from == m_layout.groups.size() && (totals == 0 || m_layout.across > 1)) return;
    double needed = m_layout.detail.height + growth(m_layout.detail, m_row);
    bool newPageWanted = false;
    for (size_t i = from; i < m_layout.groups.size(); ++i) {
        needed += m_layout.groups[i].header.height;
        newPageWanted = newPageWanted || (m_layout.groups[i].newPage && m_row > 0);
    }
    // Where a page has room for 250 mm, 240 for headings and row plus 20 for totals cannot stay
    // together, so only the 240 are asked for.
    if (needed + totals <= m_bottom - m_layout.margins.top() - m_layout.pageHeader.height) needed += totals;
    if (newPageWanted || (needed > roomBelow() + 0.01 && m_row > 0)) newPage();
    for (size_t i = from; i < m_layout.groups.size(); ++i) place(m_layout.groups[i].header, m_row);
}

void Report::closeGroups(size_t from, int row) {
    // From the innermost outwards, so that each footer stands below those of the groups inside it.
    // m_totals[0] is out of reach here and runs on to the summary.
    for (size_t i = m_layout.groups.size(); i > from; --i) {
        place(m_layout.groups[i - 1].footer, row, &m_totals[i]);
        m_totals[i] = {0, std::vector<Decimal>(m_summed.size())};
    }
}

void Report::add(Totals &totals, const Row &row) const {
    ++totals.count;
    for (size_t i = 0; i < m_summed.size(); ++i)
        if (row.has(m_summed[i])) totals.sums[i] += row[m_summed[i]].number();
}

void Report::newPage() {
    m_pages.emplace_back();
    m_y = m_layout.margins.top();
    m_label = 0;
    place(m_layout.pageHeader, m_row);
}

void Report::place(const ReportBand &band, int row, const Totals *totals) {
    if (band.isEmpty()) return;
    const bool label = &band == &m_layout.detail && m_layout.across > 1;
    if (!label && m_label > 0) {
        m_y += m_layout.detail.height;
        m_label = 0;
    }
    const double more = growth(band, row);
    // On a page that is still empty a new one would give no more room; a band that is too high
    // would only leave a blank page before it.
    const bool onlyHeader = m_pages.back().size() <= (m_layout.pageHeader.isEmpty() ? 0 : 1);
    if (m_label == 0 && band.height + more > roomBelow() + 0.01 && !onlyHeader &&
        &band != &m_layout.pageHeader)
        newPage();
    // Made after the possible newPage(), which changes m_y. With a margin of 10 and a pitch of 70,
    // the third label begins at 150.
    Placed placed{&band, {m_layout.margins.left() + m_label * m_layout.pitch, m_y}, row, more};
    // A copy, as m_totals goes on changing before the texts are made.
    if (totals && tellsTotals(band)) placed.totals = std::make_shared<Totals>(*totals);
    m_pages.back().push_back(std::move(placed));
    if (label && ++m_label < m_layout.across) return;
    m_label = 0;
    m_y += band.height + more;
}

std::vector<Report::Piece> Report::pieces(int page) const {
    std::vector<Piece> pieces;
    if (page < 1 || page > int(m_pages.size())) return pieces;
    const auto take = [&](const Placed &placed, bool repeated) {
        for (const ReportItem &item : placed.band->items) {
            if (!isWanted(item, placed.row)) continue;
            QString text = fill(item.text, placed, page);
            if (item.kind == ReportItem::Line && item.text.optional && text.isEmpty()) continue;
            const bool number = isNumber(item.text, placed.row);
            pieces.push_back({&item, grown(item, placed), std::move(text), repeated, number});
        }
    };
    for (const Placed &placed : m_pages[page - 1])
        take(placed, page > 1 && placed.band == &m_layout.pageHeader);
    // The footer is not stored with the page. Row -1 lets its fields find named values only, and
    // it has no totals.
    take({&m_layout.pageFooter, {m_layout.margins.left(), m_bottom}, -1}, true);
    return pieces;
}

// Page 0 leaves out the page number, so headings that differ in nothing else come out equal. The
// page must exist.
QString Report::heading(int page) const {
    QStringList texts;
    for (const Placed &placed : m_pages[page - 1])
        if (placed.band == &m_layout.pageHeader)
            for (const ReportItem &item : placed.band->items) texts << fill(item.text, placed, 0);
    return texts.join(u'\n');
}

bool Report::isWanted(const ReportItem &item, int row) const {
    if (item.where.empty()) return true;
    const Value *found = value(item.where, row);
    return (!found || found->isBlank()) == item.whereBlank;
}

bool Report::isNumber(const ReportText &text, int row) const {
    if (text.parts.size() != 1) return false;
    const ReportText::Part &part = text.parts.front();
    if (!part.decimals.empty()) return true;
    const Value *found = part.kind == ReportText::Part::Field ? value(part.name, row) : nullptr;
    return found && (found->kind() == Value::Kind::Number || found->kind() == Value::Kind::Integer);
}

const Value *Report::value(const std::string &name, int row) const {
    if (row >= 0 && row < int(m_rows.size()) && m_rows[row].has(name)) return &m_rows[row][name];
    return m_values.has(name) ? &m_values[name] : nullptr;
}

QString Report::fill(const ReportText &text, const Placed &placed, int page) const {
    using Part = ReportText::Part;
    QString filled;
    bool blank = true;
    const auto write = [&](const Part &part, const Value &value) {
        // Only fields and sums decide whether an optional text is blank; plain words, counts and
        // page numbers beside them do not keep it.
        blank = blank && value.isBlank();
        bool digits = false;
        int decimals = QString::fromStdString(part.decimals).toInt(&digits);
        if (part.decimals.empty() || value.kind() == Value::Kind::Blank) {
            filled += value.text();
            return;
        }
        if (!digits) {
            // Decimals that are no number name a value, such as cpridec; where that is missing,
            // none are shown.
            decimals = m_values.has(part.decimals) ? int(m_values[part.decimals].integer()) : 0;
        }
        filled += value.number().grouped(qBound(0, decimals, Decimal::places));
    };
    for (const Part &part : text.parts) {
        switch (part.kind) {
        case Part::Plain: filled += part.plain; break;
        case Part::Field:
            if (const Value *found = value(part.name, placed.row))
                write(part, part.numberIn ? Value(part.numberIn(found->text())) : *found);
            break;
        case Part::Sum: {
            const auto at = std::ranges::lower_bound(m_summed, part.name) - m_summed.begin();
            if (placed.totals) write(part, placed.totals->sums[at]);
            break;
        }
        case Part::Count:
            if (placed.totals) filled += QString::number(placed.totals->count);
            break;
        case Part::Number: filled += QString::number(placed.row + 1); break;
        case Part::Page:
            if (page > 0) filled += QString::number(page);
            break;
        case Part::Pages:
            // The number of pages is known only at the end, so it is missing from texts made
            // earlier.
            if (m_finished) filled += QString::number(pages());
            break;
        }
    }
    return text.optional && blank ? QString() : filled;
}
