/*
 * Writes a report to a file in one of several formats and opens a saved one again. Conversion
 * first makes all pages, then checks the page range, then writes; each half of the work gets half
 * of the progress. Plain text, rich text and spreadsheets rebuild lines from the places of the
 * pieces, while HTML keeps the places in millimetres. The saved form holds no pages but the
 * layout's source, the rows and the values, from which the pages can be made again. Except for
 * pictures, the output goes to a file beside the target and takes its name only when complete.
 */
#include "framework/paper/report_convert.h"
#include "base/beside.h"
#include "base/big5.h"
#include "base/text.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include "core/enough_memory.h"
#include "framework/paper/layout_fields.h"
#include "framework/paper/report_xml.h"
#include "store/formats/sheet.h"
#include "store/rows.h"
#include <QFile>
#include <QImageWriter>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>

namespace {
/// Text pieces that stand beside one another, from left to right.
using Line = std::vector<Report::Piece>;

// Puts the texts and barcodes of a page into lines, from top to bottom. Blank pieces are left out,
// so no line is empty and its front() can be used. The pieces still point to the items of the
// layout, which isIn depends on.
std::vector<Line> linesOf(const Report &report, int page) {
    Line texts;
    for (Report::Piece &piece : report.pieces(page))
        if ((piece.item->kind == ReportItem::Text || piece.item->kind == ReportItem::Barcode) &&
            !piece.text.trimmed().isEmpty())
            texts.push_back(std::move(piece));
    std::ranges::stable_sort(texts, {}, [](const Report::Piece &piece) { return piece.place.top(); });
    std::vector<Line> lines;
    for (Report::Piece &piece : texts) {
        // Measured from the first piece of the line, not from the one before: tops at 10, 11.5 and
        // 12.5 mm give two lines, because 12.5 is more than 2 below 10.
        if (lines.empty() || piece.place.top() > lines.back().front().place.top() + 2) lines.emplace_back();
        lines.back().push_back(std::move(piece));
    }
    for (Line &line : lines)
        std::ranges::stable_sort(line, {}, [](const Report::Piece &piece) { return piece.place.left(); });
    return lines;
}

/// Letters of equal width stand in for the places on the paper; a Chinese character takes two.
QString plainText(const Report &report, int page) {
    // Half the font size in millimetres: 12 points are 12 / 72 * 25.4 / 2, about 2.1 mm.
    const double letter = report.layout().size / 72 * 25.4 / 2;
    QString result;
    for (const Line &line : linesOf(report, page)) {
        QString written;
        for (const Report::Piece &piece : line) {
            const QString text = piece.text.simplified();
            double left = piece.place.left();
            // Negative when the text is wider than its box; a text aligned right then begins
            // before the box.
            const double spare = piece.place.width() - big5::width(text) * letter;
            if (piece.item->align == Qt::AlignRight) left += spare;
            if (piece.item->align == Qt::AlignHCenter) left += spare / 2;
            const int used = big5::width(written);
            const int at = qRound((left - report.layout().margins.left()) / letter);
            // Pieces on one line keep at least one space between them, even when the earlier text
            // has run past the place. If 12 letters are used and the piece belongs at 20, 8 spaces
            // are added; with 25 used, one.
            written += QString(qMax(at - used, written.isEmpty() ? 0 : 1), u' ') + text;
        }
        result += written + "\r\n";
    }
    return result;
}

// Every piece becomes a block at its own place, in the order in which the report gives them.
// Pictures are left out, and a barcode appears as its content in letters.
QString htmlPage(const Report &report, int page) {
    QString result = QString("<div class=\"page\" style=\"width:%1mm;height:%2mm\">\n")
                         .arg(report.paper().width())
                         .arg(report.paper().height());
    for (const Report::Piece &piece : report.pieces(page)) {
        const ReportItem &item = *piece.item;
        if (item.kind == ReportItem::Picture) continue;
        const bool line = item.kind == ReportItem::Line, box = item.kind == ReportItem::Box;
        QString style = QString("left:%1mm;top:%2mm;width:%3mm;height:%4mm")
                            .arg(piece.place.left(), 0, 'f', 1)
                            .arg(piece.place.top(), 0, 'f', 1)
                            .arg(piece.place.width(), 0, 'f', 1)
                            .arg(piece.place.height(), 0, 'f', 1);
        // A line is a block with a single border: upright when it has a height, otherwise level.
        if (line) style += piece.place.height() > 0 ? ";border-left:1px solid" : ";border-top:1px solid";
        if (box) style += ";border:1px solid";
        if (item.align == Qt::AlignRight) style += ";text-align:right";
        if (item.align == Qt::AlignHCenter) style += ";text-align:center";
        if (item.bold) style += ";font-weight:bold";
        if (item.wrap) style += ";white-space:pre-wrap";
        if (item.size > 0) style += QString(";font-size:%1pt").arg(item.size);
        // Both values go in with one call of arg, so that a percent sign in the text is not taken
        // for a place to fill.
        result += QString("<div style=\"%1\">%2</div>\n")
                      .arg(style, line || box ? QString() : piece.text.toHtmlEscaped());
    }
    return result + "</div>\n";
}

QString htmlHead(const Report &report) {
    // The body carries the layout's font size, so htmlPage writes a size only for items that have
    // their own. The page is positioned relative, which makes the places of the pieces count from
    // its corner.
    const QString title = report.title();
    return QString("<!DOCTYPE html>\n<html lang=\"zh-TW\"><head><meta "
                   "charset=\"utf-8\"><title>%1</title><style>\n"
                   "body{background:#dce4e7;margin:0;font:%2pt \"Noto Sans TC\",\"Microsoft "
                   "JhengHei\",sans-serif}\n"
                   ".page{position:relative;background:#fff;margin:5mm auto;page-break-after:always}\n"
                   ".page div{position:absolute;white-space:nowrap;box-sizing:border-box}\n"
                   "</style></head><body>\n")
        .arg(title.toHtmlEscaped())
        .arg(report.layout().size);
}

// A word-processor document is written as rich text: every line of the paper is a row of a table.
QString richText(const QString &text) {
    QString result;
    for (QChar c : text) {
        if (c == u'\n')
            result += "\\line ";
        else if (c == u'\\' || c == u'{' || c == u'}')
            result += QString("\\") + c;
        else if (c.unicode() < 0x80)
            result += c;
        else
            result += QString("\\u%1?").arg(qint16(c.unicode()));
    }
    return result;
}

// There are 1440 twips to an inch: 210 mm make 11906.
int twips(double mm) { return qRound(mm / 25.4 * 1440); }

QString richPage(const Report &report, int page) {
    QString result;
    const double margin = report.layout().margins.left();
    for (const Line &line : linesOf(report, page)) {
        QString cells, contents;
        double end = 0;
        // Cells are given by their right edges, which have to increase. A piece that ends at or
        // before the last edge is therefore pushed 0.5 mm beyond it. Edges and contents are
        // gathered apart, because a row lists all its edges before the first content.
        const auto cell = [&](double right, const QString &content) {
            if (right <= end + 0.5) right = end + 0.5;
            end = right;
            cells += QString("\\cellx%1").arg(twips(right));
            contents += "\\pard\\intbl" + content + "\\cell\n";
        };
        for (const Report::Piece &piece : line) {
            // An empty cell fills a space of more than 1 mm. With a margin of 10, a first piece
            // from 30 to 50 gives an empty cell up to 20 and its own up to 40.
            if (piece.place.left() - margin > end + 1) cell(piece.place.left() - margin, {});
            const ReportItem &item = *piece.item;
            // Rich text counts font sizes in half points, so 10.5 is written as 21.
            const int size = qRound(2 * (item.size > 0 ? item.size : report.layout().size));
            const char *align = item.align == Qt::AlignRight     ? "\\qr"
                                : item.align == Qt::AlignHCenter ? "\\qc"
                                                                 : "\\ql";
            // The text goes in with the last call of arg, so that percent signs in it stay as they
            // are.
            cell(piece.place.right() - margin,
                 QString("%1\\fs%2%3 %4%5")
                     .arg(align)
                     .arg(size)
                     .arg(item.bold ? "\\b" : "", richText(piece.text), item.bold ? "\\b0" : ""));
        }
        result += "\\trowd\\trgaph0" + cells + "\n" + contents + "\\row\n";
    }
    return result;
}

QString richHead(const Report &report) {
    // The first brace opened here stays open over all pages; write() closes it at the end.
    const QSizeF paper = report.paper();
    const QMarginsF margins = report.layout().margins;
    return QString("{\\rtf1\\ansi\\ansicpg950\\uc1\\deff0{\\fonttbl{\\f0\\fnil\\fcharset136 Microsoft "
                   "JhengHei;}}\n"
                   "\\paperw%1\\paperh%2\\margl%3\\margr%4\\margt%5\\margb%6%7\n")
        .arg(twips(paper.width()))
        .arg(twips(paper.height()))
        .arg(twips(margins.left()))
        .arg(twips(margins.right()))
        .arg(twips(margins.top()))
        .arg(twips(margins.bottom()))
        .arg(paper.width() > paper.height() ? "\\landscape" : "");
}

// Compares addresses, not contents, so the band must be the one in the report's own layout. The
// leftmost piece decides for the whole line.
bool isIn(const ReportBand &band, const Line &line) {
    return std::ranges::any_of(band.items,
                               [&](const ReportItem &item) { return &item == line.front().item; });
}

/// The columns of a spreadsheet are those of the rows; other texts go where they begin, numbers where they
/// end. A sheet has no pages: their header comes again only where it says something new, their footer once.
/// Nothing when `going` stopped it.
std::optional<Sheet> sheetOf(const Report &report, PageRange range, const Going &going) {
    std::vector<double> edges;
    const double margin = report.layout().margins.left();
    // Items are measured from the margin but pieces from the corner of the paper, so the margin is
    // added to make them comparable.
    for (const ReportItem &item : report.layout().detail.items) edges.push_back(item.place.left() + margin);
    std::ranges::sort(edges);
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    // A layout without items in its rows still gets one column, as the code below needs at least
    // one edge.
    if (edges.empty()) edges.push_back(margin);

    Sheet sheet;
    sheet.landscape = report.paper().width() > report.paper().height();
    for (size_t i = 0; i < edges.size(); ++i) {
        const double next =
            i + 1 < edges.size() ? edges[i + 1] : report.paper().width() - report.layout().margins.right();
        sheet.widths.push_back(qMax(4, qRound((next - edges[i]) / 2)));
    }
    std::optional<QString> heading;
    // Pages after the range do not count, so that the footer comes from the last page that is
    // written.
    const int last = range.all() ? report.pages() : qMin(range.last, report.pages());
    for (int page = 1; page <= last; ++page) {
        if (!range.has(page)) continue;
        const QString now = report.heading(page);
        // The first page written has nothing to compare with and always shows its header. Later
        // headers are compared with the page written before, not with the first.
        const bool says = !heading || *heading != now;
        heading = now;
        for (const Line &line : linesOf(report, page)) {
            if (isIn(report.layout().pageHeader, line) && !says) continue;
            if (isIn(report.layout().pageFooter, line) && page < last) continue;
            std::vector<SheetCell> &row = sheet.rows.emplace_back(edges.size());
            for (const Report::Piece &piece : line) {
                // A number aligned right may begin in the column before its own, so its end tells
                // where it belongs.
                const double at =
                    piece.item->align == Qt::AlignRight ? piece.place.right() : piece.place.left();
                const auto after = std::ranges::upper_bound(edges, at + 0.1);
                // The last edge at or before the place wins; 0.1 mm allows for rounding. With
                // edges at 10, 40 and 80, a number that ends at 78 goes to the second column. What
                // stands left of the first edge goes to the first column.
                SheetCell &cell = row[qMax<size_t>(1, after - edges.begin()) - 1];
                const auto number = Decimal::parse(piece.text);
                cell.bold = piece.item->bold;
                cell.right = piece.item->align == Qt::AlignRight;
                // Only the first piece in a cell can be a number. When another one follows, both
                // are joined as text.
                if (piece.number && number && cell.value.isBlank()) {
                    cell.value = *number;
                    // For "12.50" this is 5 - 1 - 2 = 2. Without a point lastIndexOf gives -1 and
                    // the result would be the length of the text, hence the next line.
                    cell.decimals = int(piece.text.size() - 1 - piece.text.lastIndexOf('.'));
                    if (!piece.text.contains('.')) cell.decimals = 0;
                } else {
                    cell.value = (cell.value.text() + ' ' + piece.text).trimmed();
                }
            }
        }
        if (page % 100 != 0) continue;
        refuseTooMuch();
        if (going && !going(page / double(last))) return std::nullopt;
    }
    return sheet;
}

/// A full disk may take a part of a text without calling it an error.
void put(QFile &file, const QByteArray &text) {
    if (file.write(text) == text.size()) return;
    const bool known = file.error() != QFile::NoError;
    throw TextError(known ? file.errorString() : ::text("磁碟空間不足", "The disk is full"));
}

using Page = std::function<QString(int page)>;

// Puts `between` before each written page but the first, so a range that starts later does not
// begin with a separator. False means that `going` stopped it and the file is incomplete.
bool writePages(const Report &report, QFile &file, PageRange range, const Going &going, const Page &text,
                const QByteArray &between = {}) {
    bool first = true;
    for (int page = 1; page <= report.pages(); ++page) {
        if (!range.has(page)) continue;
        if (!first) put(file, between);
        first = false;
        put(file, text(page).toUtf8());
        if (going && !going(page / double(report.pages()))) return false;
    }
    return true;
}

// Each page gets its own file with its number behind the name: `list` gives `list1.JPG`,
// `list2.JPG`. They are written directly under these names, so pages finished before a stop or an
// error stay there. Only the one that failed is removed.
bool writePictures(const Report &report, const QString &name, PageRange range, const Going &going) {
    for (int page = 1; page <= report.pages(); ++page) {
        if (!range.has(page)) continue;
        const QString file = QString("%1%2.JPG").arg(name).arg(page);
        QImageWriter writer(file, "jpg");
        writer.setQuality(80);
        if (!writer.write(report.image(page, 150))) {
            QFile::remove(file);
            throw TextError(writer.errorString());
        }
        if (going && !going(page / double(report.pages()))) return false;
    }
    return true;
}

// Values in a saved report begin with the letter of their kind.
QString packed(const Value &value) {
    // The letter keeps the text "12" apart from the number 12: `T12` and `I12`. An empty string is
    // a blank value, while an empty text is still `T`. The letters must match those in unpacked().
    switch (value.kind()) {
    case Value::Kind::Blank: return {};
    case Value::Kind::Text: return 'T' + value.text();
    case Value::Kind::Date: return 'D' + value.text();
    case Value::Kind::Integer: return 'I' + value.text();
    default: return 'N' + value.number().text();
    }
}

Value unpacked(const QString &text) {
    const QString rest = text.mid(1);
    // An empty string or an unknown letter gives a blank value.
    switch (text.isEmpty() ? 0 : text[0].unicode()) {
    case 'T': return rest;
    case 'D': return QDate::fromString(rest, Qt::ISODate);
    case 'I': return rest.toLongLong();
    case 'N': return Decimal::from(rest);
    default: return {};
    }
}

QJsonArray packed(const Row &row) {
    QJsonArray values;
    for (int i = 0; i < row.size(); ++i) values << packed(row.at(i));
    return values;
}

// Names are stored once for all rows, and the values follow by position, so both must be taken
// from rows with the same columns.
QJsonArray namesOf(const Row &row) {
    QJsonArray names;
    for (int i = 0; i < row.size(); ++i) names << QString::fromStdString(row.name(i));
    return names;
}

Rows unpacked(const QJsonArray &names, const QJsonArray &rows) {
    std::vector<std::string> columns;
    for (const QJsonValue &name : names) columns.push_back(name.toString().toStdString());
    // All rows share one set of columns instead of each holding its own names.
    const auto shared = std::make_shared<const Columns>(columns);
    Rows result;
    for (const QJsonValue &row : rows) {
        Row made(shared);
        // A row that is shorter than the names gets blank values at its end, since reading beyond
        // a JSON array gives an empty string.
        for (int i = 0; i < made.size(); ++i) made.set(i, unpacked(row.toArray().at(i).toString()));
        result.push_back(std::move(made));
    }
    return result;
}

/// The rows with only the fields that the layout shows. A field that only groups them is replaced by the
/// number of the group.
Rows shownOf(Rows rows, const ReportLayout &layout) {
    if (rows.empty()) return rows;
    const auto used = fieldsOf(layout);
    Names unused;
    for (int i = 0; i < rows.front().size(); ++i)
        if (!used.contains(rows.front().name(i))) unused.push_back(rows.front().name(i));
    removeFields(rows, unused);
    for (const auto &[name, use] : used) {
        if (use != FieldUse::Grouping || !rows.front().has(name)) continue;
        // The number rises whenever the value differs from the row above: A, A, B, A become 1, 1,
        // 2, 3. Groups therefore change at the same rows as before, without the values themselves
        // being stored. `before` has to be taken before the row is overwritten.
        Value before = rows.front()[name];
        int group = 1;
        for (Row &row : rows) {
            if (row[name] != before) ++group;
            before = row[name];
            row.set(name, group);
        }
    }
    return rows;
}

/// Empty when `going` stopped it.
QByteArray saved(const Report &report, const Going &going) {
    const Rows shown = shownOf(report.rows(), report.layout());
    // The single row of values passes through the same selection as a table of one row, so front()
    // is always there.
    const Row values = shownOf(Rows{report.values()}, report.layout()).front();
    QJsonArray rows;
    for (const Row &row : shown) {
        rows << packed(row);
        if (rows.size() % 1000 != 0) continue;
        refuseTooMuch();
        if (going && !going(double(rows.size()) / double(shown.size()))) return {};
    }
    // The number under `report` is the mark by which openSavedReport knows such a file.
    const QJsonObject all{{"report", 1},
                          {"layout", QString::fromUtf8(report.layout().source)},
                          {"names", shown.empty() ? QJsonArray() : namesOf(shown.front())},
                          {"rows", rows},
                          {"valuenames", namesOf(values)},
                          {"values", QJsonArray{QJsonValue(packed(values))}}};
    QByteArray text;
    bool goesOn = true;
    // Once `going` has said no it is not asked again, and the finished text is dropped.
    beside([&] { text = QJsonDocument(all).toJson(QJsonDocument::Compact); },
           [&] { goesOn = goesOn && (!going || going(1)); });
    return goesOn ? text : QByteArray();
}
}

QString endingOf(ReportFormat format) {
    // The order must be that of ReportFormat, whose values are used as the index.
    static const char *endings[] = {"XLSX", "DOC", "PDF", "HTML", "TXT", "JPG", "RPD"};
    return endings[int(format)];
}

static bool write(Report &report, ReportFormat format, const QString &name, PageRange range,
                  const Going &going) {
    if (format == ReportFormat::Pdf) return writePdf(report, name, range, going);
    if (format == ReportFormat::Spreadsheet) {
        // Gathering the cells takes the first half of the progress, writing them the second. If
        // the first is stopped there is no sheet and nothing is written.
        const std::optional<Sheet> sheet = sheetOf(report, range, stretch(going, 0, 0.5));
        return sheet && writeSheetBeside(name, *sheet, stretch(going, 0.5, 1));
    }

    QFile file(name);
    bool complete = file.open(QIODevice::WriteOnly);
    const auto pages = [&](const Page &text, const QByteArray &between = {}) {
        complete = complete && writePages(report, file, range, going, text, between);
    };
    switch (format) {
    case ReportFormat::Text:
        put(file, "\xEF\xBB\xBF"); // tells Windows that this is UTF-8
        pages([&](int page) { return plainText(report, page); }, "\f");
        break;
    case ReportFormat::Html:
        put(file, htmlHead(report).toUtf8());
        pages([&](int page) { return htmlPage(report, page); });
        put(file, "</body></html>\n");
        break;
    case ReportFormat::Document:
        put(file, richHead(report).toUtf8());
        // The pages are parted by a tiny paragraph outside the table, one point high, that carries
        // the page break.
        pages([&](int page) { return richPage(report, page); }, "\\pard\\fs2\\page\\par\n");
        put(file, "\\pard}\n");
        break;
    default:
        // An empty result means that it was stopped, as a saved report always has at least its
        // outer braces.
        const QByteArray all = saved(report, going);
        complete = complete && !all.isEmpty();
        put(file, all);
    }
    // QFile holds back part of what is written, so a full disk may show only here. Without this
    // the incomplete file would be taken for a good one.
    file.flush();
    if (file.error() != QFile::NoError) throw TextError(file.errorString());
    return complete;
}

bool convertReport(Report &report, ReportFormat format, const QString &name, PageRange range,
                   const Going &going) {
    // All pages are needed first: the range is checked against their number, and {pages} is blank
    // until then.
    if (!report.finish(stretch(going, 0, 0.5))) return false;
    if (!range.touches(report.pages())) throw noSuchPages(report, range);
    const Going second = stretch(going, 0.5, 1);
    if (format == ReportFormat::Pictures) return writePictures(report, name, range, second);

    // An older file of that name stays until the new one is complete.
    const QString unfinished = name + ".part";
    // Finds out before the long work whether a file can be made in that place. It is closed again
    // because write() opens the same name itself.
    QFile test(unfinished);
    if (!test.open(QIODevice::WriteOnly)) throw TextError(test.errorString());
    test.close();
    try {
        // write() has closed its file when it returns, so the file can be renamed or removed here.
        const bool complete = write(report, format, unfinished, range, second);
        if (complete)
            renameOver(unfinished, name);
        else
            QFile::remove(unfinished);
        return complete;
    } catch (...) {
        // A failure leaves no half-written file behind, and the caller still gets the error.
        QFile::remove(unfinished);
        throw;
    }
}

std::unique_ptr<Report> openSavedReport(const QString &name, const QString &folder) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly)) throw TextError(file.errorString());
    const bool xml = name.endsWith(".xml", Qt::CaseInsensitive);
    const QJsonObject all =
        xml ? documentFromXml(file.readAll()) : QJsonDocument::fromJson(file.readAll()).object();
    // A file that cannot be read as JSON gives an empty object, whose number is 0, and ends here
    // too.
    if (all["report"].toInt() != 1) throw TextError(text("這不是報表文件", "This is no saved report"));
    // The values were saved as a table of one row and are read the same way; without that row the
    // report gets an empty one.
    const Rows values = unpacked(all["valuenames"].toArray(), all["values"].toArray());
    return std::make_unique<Report>(ReportLayout::read(all["layout"].toString().toUtf8()),
                                    unpacked(all["names"].toArray(), all["rows"].toArray()),
                                    values.empty() ? Row() : values.front(), folder);
}
