#pragma once
#include "framework/paper/report.h"
#include <QAbstractScrollArea>
#include <QCache>
#include <QPixmap>
#include <optional>

/// The pages of a report one below the other, as far as they are made. Only those in sight are painted.
class PageView : public QAbstractScrollArea {
    Q_OBJECT
public:
    enum Fit { Width, Page, Free };

    explicit PageView(QWidget *parent = nullptr);
    void setReport(std::shared_ptr<const Report> report);
    void pagesAdded(); ///< the report has more pages than before, or is complete
    void setFit(Fit fit);
    void setZoom(double zoom); ///< 1: as large as the paper
    double zoom() const { return m_zoom; }

    int currentPage() const; ///< from 1
    void goTo(int page);
    /// Marks the next place that holds this text, from the last one found on. False when there is none.
    bool findNext(const QString &text);

signals:
    void pageChanged(int page);

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    /// Keeps the place in the report when the pages change their size, by the fit or to the given zoom.
    void layOut(std::optional<double> zoom = {});
    QSize pageSize() const; ///< pixels
    int top(int page) const { return (page - 1) * (pageSize().height() + m_gap) + m_gap; }
    const QPixmap &picture(int page);

    std::shared_ptr<const Report> m_report;
    Fit m_fit = Width;
    double m_zoom = 1;
    int m_gap;
    QCache<int, QPixmap> m_pictures{12};
    int m_foundPage = 0, m_foundPiece = -1;
};
