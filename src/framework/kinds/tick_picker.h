#pragma once
#include "framework/forms/line_grid.h"

/// A list in which many rows are ticked, and perhaps given a quantity, as data. See
/// src/inventory/goods_choice.cpp.
struct TickPickerSpec {
    QString name;
    QString title = {};
    /// Search fields above the list, with a button that adds the rows which they find. Without any, the list
    /// is filled at once.
    std::vector<FormField> criteria = {};
    std::function<Rows(const Desk &, const Row &criteria)> rows = {};
    /// The first one is the tick, a field::check(). The rows have a field for each column that isn't a text.
    std::vector<LineColumn> columns = {};
    QString load = "資料代入", all = "全選", none = "取消"; ///< captions of the buttons
    QString script = {}; ///< a script shared with other windows; empty: its own
};

/// The ticked rows in the order of the list, with what was typed into them. Nothing when the window was
/// cancelled or had listed no row.
std::optional<Rows> pickTicked(const Desk &desk, const TickPickerSpec &spec);
