/*
 * Lays the pages of a report out in one column and paints those in sight from a small cache of
 * pictures. The scroll position is the only record of the place: currentPage is worked out from
 * it, and goTo and findNext set it. A new report, more pages, another fit or zoom and a resize all
 * go through layOut, which sets the zoom and the scroll ranges. A scroll bar that moves ends in
 * scrollContentsBy, which repaints and reports the page.
 */
#include "framework/printing/preview_pages.h"
#include "framework/widgets/theme.h"
#include <QPainter>
#include <QScrollBar>
#include <QScroller>
#include <QWheelEvent>

namespace {
constexpr double screenDots = 96; ///< per inch, at zoom 1
}

PageView::PageView(QWidget *parent) : QAbstractScrollArea(parent), m_gap(theme::px(16)) {
    setFrameShape(QFrame::NoFrame);
    QScroller::grabGesture(viewport(), QScroller::TouchGesture);
    verticalScrollBar()->setSingleStep(theme::px(48));
}

void PageView::setReport(std::shared_ptr<const Report> report) {
    m_report = std::move(report);
    // The mark is an index into the pieces of the old report and would point at the wrong piece,
    // or at none, in the new one.
    m_foundPage = 0;
    m_foundPiece = -1;
    m_pictures.clear();
    verticalScrollBar()->setValue(0);
    layOut();
}

void PageView::pagesAdded() {
    if (m_report->finished()) m_pictures.clear(); // the number of pages is known now
    // More pages raise the upper limit in currentPage, so the page can change although nothing was
    // scrolled.
    const int page = currentPage();
    layOut();
    if (currentPage() != page) emit pageChanged(currentPage());
}

void PageView::setFit(Fit fit) {
    m_fit = fit;
    layOut();
    if (fit == Page) goTo(currentPage());
}

void PageView::setZoom(double zoom) {
    // Must come first, or layOut would replace the given zoom by that of the fit.
    m_fit = Free;
    layOut(qBound(0.25, zoom, 4.0));
}

QSize PageView::pageSize() const {
    const QSizeF paper = m_report ? m_report->paper() : QSizeF(210, 297);
    // At zoom 1 a width of 210 mm gives 210 / 25.4 * 96, rounded to 794 pixels. At least one pixel
    // remains, since layOut divides by the height.
    return (paper / 25.4 * screenDots * m_zoom).toSize().expandedTo({1, 1});
}

void PageView::layOut(std::optional<double> zoom) {
    if (!m_report) return;
    // The page and the share of it scrolled past are taken before m_zoom changes, because top and
    // pageSize depend on it.
    const int page = currentPage();
    const double within =
        top(page) > 0 ? (verticalScrollBar()->value() - top(page)) / double(pageSize().height()) : 0;
    const double before = m_zoom;
    const QSizeF paper = m_report->paper() / 25.4 * screenDots;
    const QSizeF room = viewport()->size() - QSize(2 * m_gap, 2 * m_gap);
    const double acrossZoom = room.width() / paper.width();
    if (zoom) m_zoom = *zoom;
    if (m_fit == Width) m_zoom = qBound(0.25, acrossZoom, 1.75);
    if (m_fit == Page) m_zoom = qBound(0.1, qMin(acrossZoom, room.height() / paper.height()), 4.0);
    if (m_zoom != before) m_pictures.clear();

    const int pages = qMax(1, m_report->pages());
    const int height = top(pages + 1);
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setRange(0, qMax(0, height - viewport()->height()));
    horizontalScrollBar()->setPageStep(viewport()->width());
    horizontalScrollBar()->setRange(0, qMax(0, pageSize().width() + 2 * m_gap - viewport()->width()));
    // The ranges are set before this, as the scroll bar would cut off a value beyond its old
    // range.
    if (m_zoom != before) verticalScrollBar()->setValue(top(page) + qRound(within * pageSize().height()));
    viewport()->update();
}

int PageView::currentPage() const {
    if (!m_report) return 1;
    // The page that counts is the one a third of the way down the view, where findNext also puts
    // what it finds.
    const int middle = verticalScrollBar()->value() + viewport()->height() / 3;
    return qBound(1, 1 + (middle - m_gap / 2) / (pageSize().height() + m_gap), qMax(1, m_report->pages()));
}

void PageView::goTo(int page) { verticalScrollBar()->setValue(top(page) - m_gap); }

bool PageView::findNext(const QString &text) {
    if (!m_report || text.isEmpty()) return false;
    const int pages = m_report->pages();
    const int start = m_foundPage ? m_foundPage : currentPage();
    // Goes round once and ends on the starting page again, this time from its top, so a single
    // match is found anew. From page 3 of 3 the order is 3, 1, 2, 3.
    for (int step = 0; step <= pages; ++step) {
        const int page = (start - 1 + step) % pages + 1;
        const auto pieces = m_report->pieces(page);
        for (int i = step == 0 && m_foundPage ? m_foundPiece + 1 : 0; i < int(pieces.size()); ++i) {
            if (pieces[i].repeated || !pieces[i].text.contains(text, Qt::CaseInsensitive)) continue;
            m_foundPage = page;
            m_foundPiece = i;
            const double place = pieces[i].place.center().y() / m_report->paper().height();
            verticalScrollBar()->setValue(top(page) + qRound(place * pageSize().height()) -
                                          viewport()->height() / 3);
            viewport()->update();
            return true;
        }
    }
    m_foundPage = 0;
    m_foundPiece = -1;
    viewport()->update();
    return false;
}

// The cache owns the picture and may delete it at a later insert, so the reference must be used
// before the next call.
const QPixmap &PageView::picture(int page) {
    if (QPixmap *known = m_pictures.object(page)) return *known;
    const double sharpness = devicePixelRatioF();
    QImage image = m_report->image(page, screenDots * m_zoom * sharpness);
    if (m_zoom * sharpness < 1.5) {
        // Darken it: on a screen the thin strokes of small Chinese characters come out grey.
        const QImage once = image.copy();
        QPainter painter(&image);
        // Multiplied by itself, white stays white while a half grey drops to a quarter.
        painter.setCompositionMode(QPainter::CompositionMode_Multiply);
        painter.drawImage(image.rect(), once);
    }
    auto *made = new QPixmap(QPixmap::fromImage(image));
    made->setDevicePixelRatio(sharpness);
    m_pictures.insert(page, made);
    return *made;
}

void PageView::paintEvent(QPaintEvent *) {
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), theme::colour("desk"));
    if (!m_report) return;
    const QSize size = pageSize();
    const int scrolled = verticalScrollBar()->value();
    const int left = horizontalScrollBar()->maximum() > 0 ? m_gap - horizontalScrollBar()->value()
                                                          : (viewport()->width() - size.width()) / 2;
    // Starts at the first page that can be in sight. With pages 1123 high, a gap of 16 and 2300
    // scrolled, 1 + 2284 / 1139 gives page 3.
    for (int page = 1 + qMax(0, scrolled - m_gap) / (size.height() + m_gap); page <= m_report->pages();
         ++page) {
        const QRect place(QPoint(left, top(page) - scrolled), size);
        if (place.top() > viewport()->height()) break;
        painter.fillRect(place.adjusted(-1, -1, 1, 1), theme::colour("line"));
        painter.drawPixmap(place.topLeft(), picture(page));
        if (page != m_foundPage) continue;
        const QRectF found = m_report->pieces(page)[m_foundPiece].place;
        const double scale = size.width() / m_report->paper().width();
        painter.setCompositionMode(QPainter::CompositionMode_Multiply);
        painter.fillRect(QRectF(place.topLeft() + found.topLeft() * scale, found.size() * scale),
                         theme::colour("amber"));
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
}

void PageView::resizeEvent(QResizeEvent *event) {
    QAbstractScrollArea::resizeEvent(event);
    layOut();
}

void PageView::wheelEvent(QWheelEvent *event) {
    if (!(event->modifiers() & Qt::ControlModifier)) return QAbstractScrollArea::wheelEvent(event);
    setZoom(m_zoom * (event->angleDelta().y() > 0 ? 1.1 : 1 / 1.1));
    event->accept();
}

void PageView::scrollContentsBy(int, int) {
    viewport()->update();
    emit pageChanged(currentPage());
}
