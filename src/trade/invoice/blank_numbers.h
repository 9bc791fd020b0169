#pragma once
#include "trade/invoice/invoice_use.h"

/// The numbers of a period's books that no document bears. The shop reports them when the period is over.
struct BlankNumbers {
    struct Range : NumberRange {
        QString book; ///< that holds the first number
    };

    QString month;                  ///< the period's last, as the books write it
    std::vector<Range> ranges = {}; ///< in the order of the books; those that follow each other are one
    std::vector<Range> ahead = {};  ///< those of them that no book's counter has passed
    /// The others. They were skipped, or issued by sales that are deleted, purged, or lost with a backup that
    /// was restored.
    std::vector<Range> passed = {};

    qint64 passedCount() const;
    /// Only the numbers that no counter has passed. Throws a Refusal when there are none.
    BlankNumbers withoutPassed() const;
};

/// Finds the blank numbers in the three-part ranges of the books that end in this month. Nothing when `going`
/// stopped it. Throws a Refusal without a month, or when no number is blank.
std::optional<BlankNumbers> findBlankNumbers(Store &store, const QString &month, const Going &going = {});

/// Writes the file E0402 for the tax authority's upload tool.
void exportBlankNumbers(const Shop &shop, const BlankNumbers &blank);
