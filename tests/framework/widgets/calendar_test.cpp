/*
 * Works the calendar window by clicks and keys and checks the day it returns. The work is queued
 * with inDialog() before opening, since open() returns once the window is closed.
 */
#include "framework/widgets/calendar.h"
#include "support/test_desk.h"
#include <QLabel>
#include <QPushButton>
#include <QToolButton>

TEST(Calendar, PagingDoesNotChangeTheChosenDay) {
    TestDesk desk;
    addCalendar(desk.windows);
    desk.shop.settings.set(Setting::date_format, '0');
    // Gives the first and last visible of the 42 cells as cell:day. February 2024 begins on a
    // Thursday, the fifth cell, so its 29 days end in cell 33.
    const auto shown = [](QWidget &window) {
        QString days;
        for (int i = 1; i <= 42; ++i) {
            const auto *cell = window.findChild<QToolButton *>(QString("Container%1").arg(i));
            if (cell->isVisible()) days += QString(" %1:%2").arg(i).arg(cell->text());
        }
        return (days.section(' ', 1, 1) + ' ' + days.section(' ', -1)).toStdString();
    };
    inDialog([&](QWidget &window) {
        picture(window, "calendar");
        EXPECT_EQ(shown(window), "5:1 33:29");
        EXPECT_TRUE(window.findChildren<QLabel *>()[0]->text().contains("年度 113　月份 2"));
        // Cell 14 holds the 10th. Two pages back lead to December, yet Return must give 10
        // February.
        window.findChild<QToolButton *>("Container14")->click();
        window.findChild<QPushButton *>("Scmdbtn6")->click();
        window.findChild<QPushButton *>("Scmdbtn6")->click();
        EXPECT_TRUE(window.findChildren<QLabel *>()[0]->text().contains("年度 112　月份 12"));
        press(window, Qt::Key_Return);
    });
    EXPECT_EQ(desk.desk.open("calendar", {QDate(2024, 2, 29)})->date(), QDate(2024, 2, 10));

    inDialog([&](QWidget &window) {
        EXPECT_EQ(shown(window), "1:1 31:31") << "March 2026, the month of today";
        press(window, Qt::Key_Down);
        press(window, Qt::Key_Right);
        press(window, Qt::Key_Return);
    });
    EXPECT_EQ(desk.desk.open("calendar", {QDate()})->date(), QDate(2026, 3, 24));
    inDialog([&](QWidget &window) { press(window, Qt::Key_Escape); });
    // Escape must give no value at all.
    EXPECT_FALSE(desk.desk.open("calendar", {QDate()}));
}
