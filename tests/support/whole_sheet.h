#pragma once
#include "store/formats/sheet.h"

/// All rows of a small spreadsheet at once.
inline std::vector<QStringList> readSheet(const QString &file) {
    std::vector<QStringList> sheet;
    readSheet(file, [&](SheetRow row, double) {
        sheet.resize(row.number);
        sheet.back() = std::move(row.cells);
        return true;
    });
    return sheet;
}
