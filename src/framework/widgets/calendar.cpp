/*
 * Shows one month at a time in a fixed grid of 42 cells and returns the day the user settles on.
 * Touches and arrow keys go through choose(), which sets the day and then calls show() to bring
 * its month into sight; paging calls show() alone. The window table opens it as "calendar", and
 * its answer is empty unless the user confirms.
 */
#include "framework/widgets/calendar.h"
#include "base/dates.h"
#include "base/text.h"
#include "core/format.h"
#include "framework/widgets/button_row.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/theme.h"
#include "trade/sale/new_sale.h"
#include <QDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

using namespace theme;

namespace {
/// The chosen day and the month in sight are independent: paging changes nothing.
class Calendar : public QDialog {
public:
    Calendar(const Desk &desk, QDate date) : QDialog(desk.parent), m_desk(desk) {
        setObjectName("calendar");
        setWindowTitle(text("萬年曆", "Calendar"));
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(px(12), px(12), px(12), px(12));
        column->setSpacing(px(10));

        auto *head = new ButtonRow;
        head->add("上月", "Back", [this] { show(m_month.addMonths(-1)); })->setObjectName("Scmdbtn6");
        head->stretch();
        head->layout()->addWidget(m_heading = label({}, "title"));
        head->stretch();
        head->add("下月", "Next", [this] { show(m_month.addMonths(1)); })->setObjectName("Scmdbtn7");
        column->addWidget(head);

        auto *frame = panel();
        auto *grid = new QGridLayout(frame);
        grid->setContentsMargins(px(10), px(8), px(10), px(10));
        grid->setSpacing(px(4));
        for (int i = 0; i < 7; ++i) {
            auto *day = label(QString::fromUtf8("日一二三四五六").mid(i, 1), "caption");
            day->setAlignment(Qt::AlignCenter);
            grid->addWidget(day, 0, i);
        }
        for (int i = 0; i < 42; ++i) {
            auto *cell = m_cells[i] = new QToolButton;
            cell->setObjectName(QString("Container%1").arg(i + 1));
            // A cell that took the focus would get the arrow keys in place of the dialog.
            cell->setFocusPolicy(Qt::NoFocus);
            // Cells outside the month are hidden; keeping their room stops the grid from shifting
            // as the user pages.
            QSizePolicy keepsRoom = cell->sizePolicy();
            keepsRoom.setRetainSizeWhenHidden(true);
            cell->setSizePolicy(keepsRoom);
            // The cell knows only its day number; month and year come from the month in sight at
            // the click. That fits because only cells of this month are visible.
            connect(cell, &QToolButton::clicked, this,
                    [this, cell] { choose(QDate(m_month.year(), m_month.month(), cell->text().toInt())); });
            grid->addWidget(cell, 1 + i / 7, i % 7);
        }
        column->addWidget(frame);

        auto *buttons = new ButtonRow;
        buttons->stretch();
        buttons->addLeave("取消", "Cancel");
        buttons->addMain("確定", "OK", [this] { accept(); });
        column->addWidget(buttons);
        // Comes after the heading and the cells exist, since choose() fills them. Without a valid
        // date the choice starts at the present business day.
        choose(date.isValid() ? date : presentBusinessDay(desk.shop));
        setFocus(); // the arrow keys move the choice
    }
    QDate chosen() const { return m_chosen; }

protected:
    // Arrow keys move the choice by a day or a week, and the month follows it across its ends.
    // Paging leaves the choice where it was, even out of sight. Other keys, such as Enter and Esc,
    // are left to QDialog.
    void keyPressEvent(QKeyEvent *event) override {
        switch (event->key()) {
        case Qt::Key_Left: return choose(m_chosen.addDays(-1));
        case Qt::Key_Right: return choose(m_chosen.addDays(1));
        case Qt::Key_Up: return choose(m_chosen.addDays(-7));
        case Qt::Key_Down: return choose(m_chosen.addDays(7));
        case Qt::Key_PageUp: return show(m_month.addMonths(-1));
        case Qt::Key_PageDown: return show(m_month.addMonths(1));
        default: QDialog::keyPressEvent(event);
        }
    }

private:
    // The day must be set first, because show() marks it.
    void choose(QDate date) {
        m_chosen = date;
        show(date);
    }

    // Any day of the month will do as the argument. This overload hides QDialog::show(), which the
    // using declaration below brings back.
    void show(QDate date) {
        m_month = QDate(date.year(), date.month(), 1);
        const bool republic = usesRepublicYears(m_desk.shop.settings);
        m_heading->setText(text("年度 %1　月份 %2", "Year %1, month %2")
                               .arg(m_month.year() - (republic ? yearsBeforeRepublic : 0))
                               .arg(m_month.month()));
        // Qt counts Monday as 1 and Sunday as 7, so the remainder is the number of cells before
        // the first. 1 May 2024 is a Wednesday: three cells stay hidden and the first stands in
        // m_cells[3]. At most 6 + 31 = 37 cells are needed, so six weeks are enough.
        const int before = m_month.dayOfWeek() % 7; // the week begins on Sunday
        for (int i = 0; i < 42; ++i) {
            const QDate day = m_month.addDays(i - before);
            m_cells[i]->setVisible(day.month() == m_month.month());
            m_cells[i]->setText(QString::number(day.day()));
            // A day that is both chosen and today is marked as chosen.
            mark(m_cells[i], "day",
                 day == m_chosen                    ? "chosen"
                 : day == m_desk.shop.clock.today() ? "today"
                                                    : "");
        }
    }
    using QDialog::show;

    Desk m_desk;
    QDate m_chosen, m_month;
    QLabel *m_heading;
    QToolButton *m_cells[42];
};
}

void addCalendar(WindowTable &windows) {
    windows.add("calendar", [](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        // An invalid date stands for no argument, and the constructor replaces it.
        Calendar calendar(desk, arguments.empty() ? QDate() : arguments[0].date());
        return calendar.exec() == QDialog::Accepted ? std::optional<Value>(calendar.chosen()) : std::nullopt;
    });
}
