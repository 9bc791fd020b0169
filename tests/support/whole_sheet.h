#pragma once
#include "store/sheet.h"

/// All rows of a small spreadsheet at once.
inline std::vector<QStringList> readSheet(const QString &file) {
    std::vector<QStringList> sheet;
    readSheet(file, [&](int number, QStringList cells, double) {
        sheet.resize(number);
        sheet.back() = std::move(cells);
        return true;
    });
    return sheet;
}
