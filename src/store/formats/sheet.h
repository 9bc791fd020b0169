#pragma once
#include "base/going.h"
#include "store/row.h"
#include <QStringList>
#include <functional>
#include <map>
#include <vector>

// Reading and writing spreadsheets.

struct SheetRow {
    int number = 0;         ///< from 1
    QStringList cells = {}; ///< they end with the last filled one, at the latest with the 256th
    /// Why a cell has no value to rely on, by column from 0. One that holds "0" still serves as a number.
    std::map<int, QString> faults = {};
};
/// Takes a row with the part of the file that is done. False stops.
using SheetRowTaker = std::function<bool(SheetRow row, double part)>;

/// The first sheet of an .xls or .xlsx file, row by row, as texts: numbers as "1234.5", dates as
/// 2026-12-26. False when it was stopped. Throws ImportError.
bool readSheet(const QString &file, const SheetRowTaker &take);

/// How a cell looks, for sheets that are laid out by hand.
struct CellLook {
    enum Edge { Left = 1, Right = 2, Top = 4, Bottom = 8 };

    std::string_view font = "Microsoft JhengHei"; ///< a literal: long listings have millions of cells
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
    Rows records = {}; ///< further rows below them, in the usual look
    bool landscape = false;
    bool gridLines = true;
    std::vector<SheetChart> charts = {};
};

/// Writes an .xlsx file. Throws std::runtime_error, also when the rows don't all fit into a sheet. False when
/// `going` stopped it. In both cases no file stays.
bool writeSheet(const QString &file, const Sheet &sheet, const Going &going = {});
/// The same in a thread of its own, since a large file takes a minute: `going` is called in this one.
bool writeSheetBeside(const QString &file, const Sheet &sheet, const Going &going);
