#pragma once
#include "framework/forms/form_field.h"

/// How the adjustment window of one window differs from the rest.
struct Adjustment {
    QString window;
    QString title; ///< empty: there is no choice, the script opens at once
    /// A choice among several layouts. The first field counts by one, the next by the number of choices of
    /// the first: it gives the place in `layouts`.
    std::vector<FormField> choice = {};
    QStringList layouts = {}; ///< empty: the one that the report window names
    QString report = "報表格式調整(Report)";
    std::function<bool(const Settings &)> condition = {};
};

/// The entry of this window, or the usual one.
Adjustment adjustmentOf(const QString &window, bool isReport, const Settings &settings);
