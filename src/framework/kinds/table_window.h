#pragma once
#include "framework/forms/line_grid.h"
#include "framework/widgets/window_habits.h"

/// A window in which all records of a small table are typed in one grid and saved together, as data.
struct TableSpec {
    QString name; ///< of the window and of its script
    QString title;
    LinesSpec lines;     ///< table, order and columns
    std::string pdelkey; ///< records in which this field is blank are deleted at each save
    QString query = {};  ///< windows of the query and the print button
    QString print = {};
    WindowHabits habits = {};
    bool pviewdbf = true; ///< the table is read again after a save or an undo
};

void addTableWindow(WindowTable &windows, const TableSpec &spec);
