#pragma once
#include "base/csv.h"
#include "store/row.h"
#include <QStringList>
#include <vector>

/// The first sheet of an .xls or .xlsx file, row by row, as texts: numbers as "1234.5", dates as
/// 2026-12-26. A row ends with its last filled cell, at the latest with the 256th. False when it was stopped.
/// Throws ImportError.
bool readSheet(const QString &file, const csv::RowTaker &take);
/// A small sheet at once.
std::vector<QStringList> readSheet(const QString &file);

/// One cell to write. A Number or Integer stays a number, everything else is text: a code keeps its zeros.
struct SheetCell {
    Value value;
    int decimals = 0;
    bool bold = false;
    bool right = false; ///< a text above numbers
};

struct Sheet {
    QString name = {};
    std::vector<int> widths = {}; ///< of the columns, in letters
    std::vector<std::vector<SheetCell>> rows = {};
    bool landscape = false;
};

/// Writes an .xlsx file. Throws std::runtime_error.
void writeSheet(const QString &file, const Sheet &sheet);
