#pragma once
#include "touch/floor_plan.h"
#include <QAbstractButton>

namespace touch {
/// What the button of a table shows.
struct TableFace {
    QString name = {}, time = {}, guests = {}, state = {}; ///< guests: "4人$1250"
    QColor ground = {};
    QString font = {}; ///< "name,size,"
    int curvature = 0; ///< from 0, square, to 99, round
    Decimal share = 0; ///< of the guests' time that is used
    bool warns = false, warnsAgain = false, printed = false;
    FloorPlan::Mark mark = FloorPlan::Mark::None;
};
/// The face of the full set (tablebtn), or that of the compact one (nvtablebtn), which has no lights.
TableFace faceOf(const FloorPlan &plan, const Table &table);
/// The rows below the name. What is too wide goes on two of them: a cut time or amount would be a wrong one.
QStringList detailsOf(const TableFace &face, const QFontMetrics &letters, int width);

class TableButton : public QAbstractButton {
public:
    explicit TableButton(QWidget *parent);
    void setFace(const TableFace &face);
    const TableFace &face() const { return m_face; }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    TableFace m_face;
};

/// A button for each table of the plan, named "Tablebtn" and its key. The full set's tables stand where their
/// rows say, in pixels of a small screen; those of the compact set five in a line.
class FloorMap : public QWidget {
public:
    /// Takes over the plan's `changed`.
    explicit FloorMap(FloorPlan &plan);

protected:
    void resizeEvent(QResizeEvent *) override { follow(); }

private:
    void follow();
    QRect placeOf(const Table &table) const;

    FloorPlan &m_plan;
    std::map<int, TableButton *> m_buttons;
};
}
