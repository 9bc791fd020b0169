#pragma once
#include "framework/paper/report_layout.h"
#include <QImage>
#include <deque>
#include <functional>

class QPainter;

/// A layout filled with rows: pages that can be painted on anything.
/// Pages are made one after another, so that the first can be read while the last is still to come.
class Report {
public:
    /// `values` are the named values beside the rows. Pictures are looked for in `folder`.
    explicit Report(ReportLayout layout, Rows rows = {}, Row values = {}, QString folder = {});
    Report(const Report &) = delete;

    /// Makes the next page. False when the report is complete.
    bool makePage();
    /// Makes all that are missing. `going` hears the part that is done, 0 to 1, and stops it with false.
    bool finish(const std::function<bool(double)> &going = {});
    bool finished() const { return m_finished; }
    double progress() const { return m_rows.empty() ? 1 : m_row / double(m_rows.size()); }

    int pages() const { return int(m_pages.size()) - (m_finished ? 0 : 1); }
    QSizeF paper() const { return m_paper; } ///< mm; on a roll the height is known when it is finished
    const ReportLayout &layout() const { return m_layout; }
    const Rows &rows() const { return m_rows; }
    const Row &values() const { return m_values; }
    QString title() const { return m_values.has("title") ? m_values["title"].text() : QString(); }

    /// Pages count from 1. The painter's device tells its resolution. {pages} is blank until all are made.
    void paint(QPainter &painter, int page) const;
    QImage image(int page, double dotsPerInch) const;

    /// Something that stands on a page.
    struct Piece {
        const ReportItem *item;
        QRectF place;  ///< mm from the corner of the paper
        QString text;  ///< with its values filled in; a picture's file, or a code's content
        bool repeated; ///< page footer, or the page header after the first page
        bool number;   ///< the text is one number and nothing else
    };
    std::vector<Piece> pieces(int page) const;
    /// The texts of a page's header without its page number, to tell whether it says something new.
    QString heading(int page) const;

private:
    struct Totals {
        qint64 count = 0;
        std::vector<Decimal> sums;
    };
    /// A band where it stands on its page.
    struct Placed {
        const ReportBand *band;
        QPointF at;
        int row; ///< -1: none
        double growth = 0;
        std::shared_ptr<const Totals> totals = {};
    };

    void step();
    void openGroups(size_t from);
    void closeGroups(size_t from, int row);
    size_t firstChanged(int row) const;
    void place(const ReportBand &band, int row, const Totals *totals = nullptr);
    void newPage();
    double roomBelow() const { return m_bottom - m_y; }
    double growth(const ReportBand &band, int row) const;
    void add(Totals &totals, const Row &row) const;

    QRectF grown(const ReportItem &item, const Placed &placed) const;
    QString fill(const ReportText &text, const Placed &placed, int page) const;
    const Value *value(const std::string &name, int row) const;
    bool isWanted(const ReportItem &item, int row) const;
    bool isNumber(const ReportText &text, int row) const;
    void paint(QPainter &painter, const Piece &piece) const;
    void paintText(QPainter &painter, const ReportItem &item, const QRectF &box, const QString &text) const;

    const ReportLayout m_layout;
    const Rows m_rows;
    const Row m_values;
    const QString m_folder;
    QSizeF m_paper;
    double m_bottom; ///< end of the room for bands
    double m_y = 0;
    int m_label = 0; ///< which of the labels side by side comes next
    int m_row = 0;   ///< the next one to place
    bool m_finished = false;
    std::vector<std::string> m_summed;
    std::vector<Totals> m_totals; ///< [0] of the report, then one for each group
    std::deque<std::vector<Placed>> m_pages;
};
