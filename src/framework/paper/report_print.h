#pragma once
#include "base/going.h"
#include "base/text_error.h"
#include "framework/paper/report.h"

class QPrinter;

/// Pages from 1; 0 in either place means all of them.
struct PageRange {
    int first = 0;
    int last = 0;
    int *missed = nullptr; ///< counts the reports that have none of these pages, which then aren't refused
    bool all() const { return first <= 0 || last <= 0; }
    bool has(int page) const { return all() || (page >= first && page <= last); }
    bool touches(int pages) const { return all() || (first <= last && first <= pages); }
};

/// What to throw when a report has none of the pages that were asked for.
TextError noSuchPages(const Report &report, PageRange range);

/// Prints with the report's own paper size. False when it was stopped; then no half file stays. Throws
/// std::runtime_error, in words for the user, when the printer or the disk refuses.
bool printReport(Report &report, QPrinter &printer, PageRange range = {}, const Going &going = {});
/// A PDF whose text can be searched and copied.
bool writePdf(Report &report, const QString &file, PageRange range = {}, const Going &going = {});
