#pragma once
#include "base/csv.h"
#include "store/row.h"
#include <QStringList>
#include <vector>

// Reading and writing spreadsheets.

/// The first sheet of an .xls or .xlsx file, row by row, as texts: numbers as "1234.5", dates as
/// 2026-12-26. A row ends with its last filled cell, at the latest with the 256th. False when it was stopped.
/// Throws ImportError.
bool readSheet(const QString &file, const csv::RowTaker &take);

/// How a cell looks, for sheets that are laid out by hand.
struct CellLook {
    enum Edge { Left = 1, Right = 2, Top = 4, Bottom = 8 };

    std::string font = "Microsoft JhengHei";
    int size = 11;
    bool bold = false, italic = false;
    bool centred = false, wrapped = false, atTop = false;
    int edges = 0;
    bool heavy = false; ///< the edges above and below are thick
    bool date = false;  ///< a Date is written as a date, not as text

    auto operator<=>(const CellLook &) const = default;
};

/// One cell to write. A Number or Integer stays a number, everything else is text: a code keeps its zeros.
struct SheetCell {
    Value value;
    int decimals = 0;
    bool bold = false;
    bool right = false; ///< aligns a text on the right, as a title above numbers
    CellLook look = {};
};

/// A further sheet, with figures and their chart.
struct SheetChart {
    enum Kind { All, Columns, Bars, Lines, Pie, Area };

    QString name, caption;
    Kind kind;
    QStringList categories = {};
    std::vector<std::pair<QString, std::vector<Decimal>>> series = {}; ///< a number for each category
};

struct Sheet {
    QString name = {};
    std::vector<double> widths = {}; ///< of the columns, in letters
    std::vector<std::vector<SheetCell>> rows = {};
    bool landscape = false;
    bool gridLines = true;
    std::vector<SheetChart> charts = {};
};

/// Writes an .xlsx file. Throws std::runtime_error.
void writeSheet(const QString &file, const Sheet &sheet);
