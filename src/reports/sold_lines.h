#pragma once
#include "framework/forms/criteria.h"
#include "store/rows.h"
#include "store/slices.h"

/// A question about the lines, i, of the sales, o, that are not voided.
struct SoldLines {
    QString select;
    Condition where;
    QString rest; ///< groups or sorts each slice

    /// False when it was stopped.
    bool read(Store &store, const Slices &slices, const std::function<void(const Row &)> &each,
              const Going &going) const;
};
