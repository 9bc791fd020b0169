/*
 * Turns a list of columns into the bands of a report, in two ways that share the same rules for
 * decimals and placeholders. One adds titles, cells and totals directly to the bands of a layout
 * in memory. The other writes a whole layout as JSON text, in which the columns stay a list and
 * the widths are fitted to the paper. Group footers and the summary take the same totals, one
 * below each summed column.
 */
#include "base/text.h"
#include "framework/paper/report_layout.h"
#include <QJsonArray>
#include <QJsonDocument>

namespace {
constexpr double gap = 2;        ///< between columns
constexpr double lineHeight = 6; ///< of a row

ReportItem cell(const QString &text, QRectF place, Qt::Alignment align, bool bold = false) {
    ReportItem item;
    item.text = ReportText(text);
    item.place = place;
    item.align = align;
    item.bold = bold;
    return item;
}

ReportItem line(double y, double width) {
    ReportItem item;
    item.kind = ReportItem::Line;
    item.place = {0, y, width, 0};
    return item;
}

// What stands behind the `|` of a placeholder: a digit or a name. An empty result means that the
// column is not shown as a number, and addColumns chooses the alignment by that.
QString decimalsOf(const ReportColumn &column) {
    switch (column.show) {
    case ReportColumn::Whole: return "0";
    case ReportColumn::Quantity: return "cQtydec";
    case ReportColumn::Price: return "cPridec";
    case ReportColumn::Amount: return "cAmodec";
    default: return column.decimals;
    }
}

// A field `qty` shown as Whole gives `{qty|0}`, and with the prefix `sum.` it gives `{sum.qty|0}`.
// Without decimals there is no bar: `{qty}`.
QString place(const ReportColumn &column, const QString &prefix = {}) {
    const QString decimals = decimalsOf(column);
    return '{' + prefix + column.field + (decimals.isEmpty() ? "}" : '|' + decimals + '}');
}

// The items come with y counted from 0 and are moved below what the band already holds. The height
// grows only after the loop, so that all of them move by the same distance.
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
    // At least 8 mm, so that the totals fit; a band that is higher already keeps its height.
    band.height = qMax(band.height, lineHeight + 2);
}
}

// The groups must be in the layout before this is called, because their footers get the totals
// here.
void ReportLayout::addColumns(const std::vector<ReportColumn> &columns) {
    std::vector<ReportItem> titles, cells, totals;
    double x = 0;
    for (const ReportColumn &column : columns) {
        // Columns of 20 and 30 mm get boxes of 18 mm at 0 and 28 mm at 20. A column no wider than
        // the gap still keeps 1 mm.
        const QRectF box(x, 0, qMax(column.width - gap, 1.0), lineHeight);
        // Left counts as no choice for a number, which then goes to the right; centred numbers
        // stay centred.
        const bool number = !decimalsOf(column).isEmpty() && column.align == Qt::AlignLeft;
        const Qt::Alignment align = number ? Qt::Alignment(Qt::AlignRight) : column.align;
        titles.push_back(cell(column.caption, box.translated(0, 0.5), align, true));
        cells.push_back(cell(place(column), box, align));
        cells.back().wrap = column.show == ReportColumn::Wrapped;
        if (column.sum) totals.push_back(cell(place(column, "sum."), box.translated(0, 0.5), align, true));
        x += column.width;
    }
    const double width = x - gap;
    titles.push_back(line(0, width));
    titles.push_back(line(lineHeight + 1, width));
    append(pageHeader, std::move(titles), lineHeight + 2);
    append(detail, std::move(cells), lineHeight);
    for (ReportGroup &group : groups) addTotals(group.footer, totals, width);
    addTotals(summary, totals, width);
}

namespace {
QString quoted(const QString &text) {
    // A JSON document holds an array or an object, so the text is wrapped in an array and the two
    // brackets are cut off again.
    const QByteArray list = QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(list.mid(1, list.size() - 2));
}

QString mm(double length) { return QString::number(length, 'f', 1); }

QString columnSource(const ReportColumn &column, double width) {
    QString source = QString(R"({"caption": %1, "field": %2, "width": %3)")
                         .arg(quoted(column.caption), quoted(column.field), mm(width));
    if (column.align == Qt::AlignRight) source += R"(, "align": "right")";
    if (column.align == Qt::AlignHCenter) source += R"(, "align": "center")";
    if (const QString decimals = decimalsOf(column); !decimals.isEmpty())
        source += R"(, "decimals": )" + quoted(decimals);
    if (column.sum) source += R"(, "sum": true)";
    if (column.show == ReportColumn::Wrapped) source += R"(, "wrap": true)";
    return source + '}';
}

QString groupSource(const ReportColumn &group, double room, double total) {
    const QString caption = quoted(group.caption + "：" + place(group));
    QString source = QString(R"({"by": %1,
     "header": {"height": 8, "items": [{"text": %2, "y": 1.5, "width": %3, "height": 6, "bold": true}]})")
                         .arg(quoted(group.field), caption, mm(room));
    // Without a summed column `total` is 0, and when the first column is summed it is negative;
    // neither gets a footer text.
    if (total > 0)
        source += QString(R"(,
     "footer": {"height": 8, "items": [{"text": %1, "y": 0.5, "width": %2, "height": 6}]})")
                      .arg(quoted(text("小計 {count} 筆", "Subtotal {count}")), mm(total));
    return source + '}';
}
}

QByteArray ReportLayout::listSource(const std::vector<ReportColumn> &columns,
                                    const std::vector<ReportColumn> &groups) {
    const ReportLayout usual;
    const double sides = usual.margins.left() + usual.margins.right();
    QSizeF paper = usual.paper;
    // Each width includes its gap, but none is needed after the last column: 20 and 30 make 48.
    double width = -gap;
    for (const ReportColumn &column : columns) width += column.width;
    if (width > paper.width() - sides) paper.transpose();
    const double room = paper.width() - sides;
    // With 190 mm of room, a list of 380 is halved, while one of 100 grows by 1.3 and not by 1.9.
    const double scale =
        qMin(room / width, 1.3); // narrow lists are spread a little, wide ones pressed together

    QStringList columnLines, groupLines;
    // Ends where the first summed column begins, so that the text of a total does not run into the
    // sums.
    double beforeTotals = -gap;
    bool totals = false;
    for (const ReportColumn &column : columns) {
        columnLines << columnSource(column, column.width * scale);
        totals = totals || column.sum;
        if (!totals) beforeTotals += column.width * scale;
    }
    for (const ReportColumn &group : groups)
        groupLines << groupSource(group, room, totals ? beforeTotals : 0);

    // The letters shrink with the columns, though not below 6, and never grow with them. The last
    // 44 mm of the second line are kept for the page number.
    const QString head = QString(R"({
  "paper": {"width": %1, "height": %2},
  "size": %3,
  "pageHeader": {"height": 18, "items": [
    {"text": "{title}", "width": %4, "height": 9, "size": 16, "bold": true, "align": "center"},
    {"text": "{shop}　{criteria}", "y": 10, "width": %5, "height": 6, "wrap": true},
    {"text": %6, "x": %5, "y": 10, "width": 44, "height": 6, "align": "right"}]},
)")
                             .arg(mm(paper.width()), mm(paper.height()),
                                  mm(qMax(6.0, usual.size * qMin(scale, 1.0))), mm(room), mm(room - 44),
                                  quoted(text("第 {page} 頁，共 {pages} 頁", "Page {page} of {pages}")));
    const QString lists = QString(R"(  "columns": [
    %1],
  "groups": [%2],
)")
                              .arg(columnLines.join(",\n    "), groupLines.join(",\n    "));
    const QString foot =
        QString(R"(  "summary": {"height": 8, "items": [
    {"text": %1, "y": 0.5, "width": %2, "height": 6, "bold": true}]},
  "pageFooter": {"height": 7, "items": [{"text": %3, "y": 2, "width": %4, "height": 5, "size": 8}]}
}
)")
            .arg(quoted(text("總計 {count} 筆", "Total {count}")), mm(qMax(beforeTotals, 0.0)),
                 quoted(text("列印時間 {now}", "Printed {now}")), mm(room));
    return (head + lists + foot).toUtf8();
}
