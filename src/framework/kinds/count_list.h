#pragma once
#include "framework/forms/line_grid.h"

/// The list that is reviewed before labels are printed, as data: rows that the user may change, add and
/// delete, each with its number of labels.
struct CountListSpec {
    QString name;
    QString title;
    std::string code; ///< a row without it is dropped
    std::vector<LineColumn> columns;
    bool copies = true; ///< has the button that copies a row
    std::function<void(Row &, const std::string &column)> filled = {};
    /// Completes the confirmed rows. A Refusal is told, and the list stays open.
    std::function<void(Rows &)> confirmed = {};
};

/// The rows as they were confirmed; a row that the user added has only the fields of the columns. Nothing
/// when the list was cancelled.
std::optional<Rows> reviewCounts(const Desk &desk, const CountListSpec &spec, Rows rows);

/// Each row as often as its field `count` says. Refuses more than 100,000.
Rows repeatedRows(const Rows &rows, std::string_view count);
