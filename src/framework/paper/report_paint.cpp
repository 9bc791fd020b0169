#include "base/big5.h"
#include "framework/paper/report.h"
#include <QDir>
#include <QFontMetricsF>
#include <QPainter>
#include <QTextLayout>
#include <algorithm>

// Pages are painted in hundredths of a millimetre, so that text breaks and fits alike on every device.
namespace {
constexpr double unit = 100; ///< per mm
constexpr double stroke = 0.2 * unit;

QFont fontFor(const ReportLayout &layout, const ReportItem &item) {
    // Letters and digits come from a Latin font: those of the Chinese one can't be copied out of a PDF.
    QFont font;
    font.setFamilies({layout.font, "Noto Sans CJK TC"});
    const double points = item.size > 0 ? item.size : layout.size;
    font.setPixelSize(qMax(1, qRound(points / 72 * 25.4 * unit)));
    font.setBold(item.bold);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

QRectF inUnits(const QRectF &mm) {
    return {mm.x() * unit, mm.y() * unit, mm.width() * unit, mm.height() * unit};
}

QStringList brokenLines(QString text, const QFont &font, double width) {
    text.replace("\r\n", "\n").replace('\n', QChar::LineSeparator);
    // No character is wider than the font is high, so most texts fit without being measured.
    if (double(text.size()) * font.pixelSize() <= width && !text.contains(QChar::LineSeparator))
        return {text};
    QTextLayout layout(text, font);
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    QStringList lines;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        QString part = text.mid(line.textStart(), line.textLength()).remove(QChar::LineSeparator);
        while (part.endsWith(u' ')) part.chop(1); // a blank at the break has no width
        lines << part;
    }
    layout.endLayout();
    return lines;
}

/// The gap above a wrapped text, which puts its first line level with the single lines beside it.
double aboveFirstLine(const ReportItem &item, double line) {
    return item.place.height() < 2 * line ? qMax(0.0, (item.place.height() - line) / 2) : 0;
}

bool isNumber(const QString &text) {
    return std::ranges::all_of(text,
                               [](QChar c) { return c.isDigit() || QStringView(u",.-+$%x ").contains(c); });
}

/// A number is never shortened, it is pressed together; a text ends with "…".
void drawLine(QPainter &painter, const QRectF &box, Qt::Alignment align, const QString &text) {
    const QFontMetricsF metrics(painter.font());
    const double width = metrics.horizontalAdvance(text);
    if (width <= box.width() + 1) {
        painter.drawText(box, int(align | Qt::AlignVCenter) | Qt::TextSingleLine | Qt::TextDontClip, text);
    } else if (!isNumber(text)) {
        painter.drawText(box, int(Qt::AlignLeft | Qt::AlignVCenter) | Qt::TextSingleLine,
                         metrics.elidedText(text, Qt::ElideRight, box.width()));
    } else {
        painter.save();
        painter.translate(box.topLeft());
        painter.scale(box.width() / width, 1);
        painter.drawText(QRectF(0, 0, width + 1, box.height()),
                         int(Qt::AlignLeft | Qt::AlignVCenter) | Qt::TextSingleLine, text);
        painter.restore();
    }
}
}

/// How much a band grows for its wrapped texts. It never outgrows an empty page, so a label keeps its size.
double Report::growth(const ReportBand &band, int row) const {
    double most = 0;
    for (const ReportItem &item : band.items) {
        if (!item.wrap || !isWanted(item, row)) continue;
        const QFont font = fontFor(m_layout, item);
        const double line = QFontMetricsF(font).height() / unit;
        const QString text = fill(item.text, {&band, {}, row}, 0);
        if (text.isEmpty()) continue;
        const auto lines = brokenLines(text, font, item.place.width() * unit).size();
        most = qMax(most, double(lines) * line + 2 * aboveFirstLine(item, line) - item.place.height());
    }
    const double header = &band == &m_layout.pageHeader ? 0 : m_layout.pageHeader.height;
    const double room = m_bottom - m_layout.margins.top() - header - band.height;
    return m_layout.across > 1 ? 0 : qBound(0.0, most, qMax(room, 0.0));
}

/// In a band that has grown, what stands below its wrapped texts moves down, and frames around them grow.
QRectF Report::grown(const ReportItem &item, const Placed &placed) const {
    QRectF place = item.place.translated(placed.at);
    if (placed.growth <= 0) return place;
    double below = placed.band->height;
    for (const ReportItem &other : placed.band->items)
        if (other.wrap) below = qMin(below, other.place.bottom());
    const bool frame = item.kind == ReportItem::Line || item.kind == ReportItem::Box;
    if (item.place.top() >= below - 0.01)
        place.translate(0, placed.growth);
    else if (item.wrap || (frame && item.place.height() > 0 && item.place.bottom() >= below))
        place.setHeight(place.height() + placed.growth);
    return place;
}

void Report::paint(QPainter &painter, int page) const {
    painter.save();
    painter.scale(painter.device()->logicalDpiX() / 25.4 / unit,
                  painter.device()->logicalDpiY() / 25.4 / unit);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing |
                           QPainter::SmoothPixmapTransform);
    for (const Piece &piece : pieces(page)) paint(painter, piece);
    painter.restore();
}

void Report::paint(QPainter &painter, const Piece &piece) const {
    const QRectF box = inUnits(piece.place);
    switch (piece.item->kind) {
    case ReportItem::Line:
        painter.fillRect(piece.place.height() > 0 ? QRectF(box.topLeft(), QSizeF(stroke, box.height()))
                                                  : QRectF(box.topLeft(), QSizeF(box.width(), stroke)),
                         Qt::black);
        break;
    case ReportItem::Box:
        painter.setPen(QPen(Qt::black, stroke));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(box);
        break;
    case ReportItem::Picture: {
        const QImage picture(QDir(m_folder).absoluteFilePath(piece.text));
        if (picture.isNull()) break;
        QRectF fitted(QPointF(), QSizeF(picture.size()).scaled(box.size(), Qt::KeepAspectRatio));
        fitted.moveCenter(box.center());
        painter.drawImage(fitted, picture);
        break;
    }
    case ReportItem::Barcode: {
        if (piece.text.isEmpty()) break;
        const QByteArray bytes = piece.item->big5 ? big5::encode(piece.text) : piece.text.toUtf8();
        const Code code = Code::of(piece.item->code, bytes, piece.item->version);
        if (code.problem.isEmpty())
            code.draw(painter, box);
        else
            paintText(painter, *piece.item, box, piece.text);
        break;
    }
    case ReportItem::Text: paintText(painter, *piece.item, box, piece.text); break;
    }
}

void Report::paintText(QPainter &painter, const ReportItem &item, const QRectF &box,
                       const QString &text) const {
    if (text.isEmpty()) return;
    painter.setFont(fontFor(m_layout, item));
    painter.setPen(Qt::black);
    if (!item.wrap) return drawLine(painter, box, item.align, text);
    const double height = QFontMetricsF(painter.font()).height();
    QStringList lines = brokenLines(text, painter.font(), box.width());
    double y = box.top() + aboveFirstLine(item, height / unit) * unit;
    const int fitting = qMax(1, int((box.bottom() - y) / height + 0.1));
    if (lines.size() > fitting) {
        lines.resize(fitting);
        lines.last() += QStringLiteral("…");
    }
    for (const QString &line : lines) {
        drawLine(painter, {box.left(), y, box.width(), height}, item.align, line);
        y += height;
    }
}

QImage Report::image(int page, double dotsPerInch) const {
    const QSizeF size = m_paper / 25.4 * dotsPerInch;
    QImage image(qMax(1, qRound(size.width())), qMax(1, qRound(size.height())), QImage::Format_RGB32);
    image.fill(Qt::white);
    image.setDotsPerMeterX(qRound(dotsPerInch / 0.0254));
    image.setDotsPerMeterY(qRound(dotsPerInch / 0.0254));
    QPainter painter(&image);
    paint(painter, page);
    return image;
}
