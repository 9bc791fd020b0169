/*
 * Builds a tabular report layout from column descriptions, as bands that hold texts and rules at
 * fixed places. list() picks the paper's orientation and a scale, writes the title, group, summary
 * and footer texts, and then has addColumns() put titles, cells and totals into the same bands.
 * Values appear as placeholders in braces. The groups and the page header's height must be set
 * before addColumns() runs, because it adds to what it finds there.
 */
#include "framework/report_layout.h"

namespace {
constexpr double gap = 2;        ///< between columns
constexpr double lineHeight = 6; ///< of a row

ReportItem text(const QString &text, QRectF place, Qt::Alignment align = Qt::AlignLeft, bool bold = false,
                double size = 0) {
    ReportItem item;
    item.text = ReportText(text);
    item.place = place;
    item.align = align;
    item.bold = bold;
    item.size = size;
    return item;
}

ReportItem line(double y, double width) {
    ReportItem item;
    item.kind = ReportItem::Line;
    item.place = {0, y, width, 0};
    return item;
}

// Field "amount" with decimals "2" and prefix "sum." gives "{sum.amount|2}"; without prefix and
// decimals it is "{amount}".
QString place(const ReportColumn &column, const QString &prefix = {}) {
    return '{' + prefix + column.field + (column.decimals.isEmpty() ? "}" : '|' + column.decimals + '}');
}

// Items arrive placed from zero and move below what the band already holds: a title at 0.5 lands
// at 18.5 when the band is 18 high.
void append(ReportBand &band, std::vector<ReportItem> items, double height) {
    for (ReportItem &item : items) {
        item.place.translate(0, band.height);
        band.items.push_back(std::move(item));
    }
    band.height += height;
}

/// Totals stand on the same line as the text of their band, "小計" or "總計".
void addTotals(ReportBand &band, const std::vector<ReportItem> &totals, double width) {
    if (totals.empty()) return;
    band.items.insert(band.items.end(), totals.begin(), totals.end());
    band.items.push_back(line(0, width));
    // Totals share the line of the band's text, so the height is raised to 8 where it is less, not
    // added to.
    band.height = qMax(band.height, lineHeight + 2);
}
}

void ReportLayout::addColumns(const std::vector<ReportColumn> &columns) {
    std::vector<ReportItem> titles, cells, totals;
    double x = 0;
    for (const ReportColumn &column : columns) {
        const QRectF box(x, 0, qMax(column.width - gap, 1.0), lineHeight);
        // A column with decimals counts as a number and goes to the right, unless it asks for an
        // alignment other than left.
        const bool number = !column.decimals.isEmpty() && column.align == Qt::AlignLeft;
        const Qt::Alignment align = number ? Qt::Alignment(Qt::AlignRight) : column.align;
        titles.push_back(text(column.caption, box.translated(0, 0.5), align, true));
        cells.push_back(text(place(column), box, align));
        cells.back().wrap = column.wrap;
        if (column.sum) totals.push_back(text(place(column, "sum."), box.translated(0, 0.5), align, true));
        x += column.width;
    }
    // The last column needs no gap after it: widths of 20 and 30 give rules 48 long.
    const double width = x - gap;
    titles.push_back(line(0, width));
    titles.push_back(line(lineHeight + 1, width));
    append(pageHeader, std::move(titles), lineHeight + 2);
    append(detail, std::move(cells), lineHeight);
    for (ReportGroup &group : groups) addTotals(group.footer, totals, width);
    addTotals(summary, totals, width);
}

ReportLayout ReportLayout::list(const std::vector<ReportColumn> &columns,
                                const std::vector<ReportColumn> &groups) {
    ReportLayout layout;
    double width = -gap;
    for (const ReportColumn &column : columns) width += column.width;
    const double sides = layout.margins.left() + layout.margins.right();
    if (width > layout.paper.width() - sides) layout.paper.transpose();
    const double room = layout.paper.width() - sides;
    // With room for 190, a list 250 wide is scaled by 0.76, while one 100 wide stops at 1.3
    // instead of 1.9.
    const double scale =
        qMin(room / width, 1.3); // narrow lists are spread a little, wide ones pressed together
    // The letters shrink with the columns, but not below 6, and don't grow when the list is
    // spread.
    if (scale < 1) layout.size = qMax(6.0, layout.size * scale);

    std::vector<ReportColumn> fitted = columns;
    double beforeTotals = -gap;
    bool totals = false;
    for (ReportColumn &column : fitted) {
        column.width *= scale;
        totals = totals || column.sum;
        // Adds up the columns left of the first one with a sum, which is the space for the count
        // text. If the first column has a sum, this stays at -2 and the text gets width 0.
        if (!totals) beforeTotals += column.width;
    }
    const QRectF totalText(0, 0.5, qMax(beforeTotals, 0.0), lineHeight);

    layout.pageHeader.height = 18;
    layout.pageHeader.items = {text("{title}", {0, 0, room, 9}, Qt::AlignHCenter, true, 16),
                               text("{shop}　{criteria}", {0, 10, room - 50, 6}),
                               text("第 {page} 頁，共 {pages} 頁", {room - 50, 10, 50, 6}, Qt::AlignRight)};
    for (const ReportColumn &group : groups) {
        ReportGroup made;
        made.by = group.field.toLower().toStdString();
        made.header.height = 8;
        made.header.items = {
            text(group.caption + "：" + place(group), {0, 1.5, room, 6}, Qt::AlignLeft, true)};
        if (totals) made.footer.items = {text("小計 {count} 筆", totalText)};
        layout.groups.push_back(made);
    }
    layout.summary.height = lineHeight + 2;
    layout.summary.items = {text("總計 {count} 筆", totalText, Qt::AlignLeft, true)};
    layout.pageFooter.height = 7;
    layout.pageFooter.items = {text("列印時間 {now}", {0, 2, room, 5}, Qt::AlignLeft, false, 8)};
    layout.addColumns(fitted);
    return layout;
}
