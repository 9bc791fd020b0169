#pragma once
#include "core/settings.h"
#include <QStringList>
#include <functional>
#include <vector>

/// A question of an adjustment window that leads to one of several layouts.
struct LayoutChoice {
    const char *caption;
    const char *name;         ///< "small" starts ticked in a shop that prints small receipts
    QStringList options = {}; ///< none: a check box
};

/// Whether any receipt printer has the narrow roll.
inline bool printsSmallReceipts(const Settings &settings) {
    using enum Setting;
    return settings.on(prt_receipt1_small) || settings.on(prt_receipt2_small) ||
           settings.on(prt_receipt3_small) || settings.on(prt_receipt4_small);
}

/// How the adjustment window of one window differs from the usual one.
struct Adjustment {
    QString title = {};
    /// The answers give the index in `layouts`: the first answer, plus the second times the number of options
    /// of the first, and so on.
    std::vector<LayoutChoice> choices = {};
    QStringList layouts = {};                ///< a report window has them in its own description
    QString report = "報表格式調整(Report)"; ///< caption of the layout's entry
    bool scriptOnly = false;                 ///< nothing to choose: the script opens at once
};
