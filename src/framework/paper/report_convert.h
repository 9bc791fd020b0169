#pragma once
#include "framework/paper/report_print.h"

/// What a report can be turned into. The endings of the files are in capitals.
enum class ReportFormat { Spreadsheet, Document, Pdf, Html, Text, Pictures, Saved };

/// "XLSX", "DOC", "PDF", "HTML", "TXT", "JPG", "RPD"
QString endingOf(ReportFormat format);

/// Writes the pages into the file; pictures become one file for each page, "name1.JPG", "name2.JPG" ...
/// False when it was stopped; then no half file stays. Throws std::runtime_error when it can't be written.
bool convertReport(Report &report, ReportFormat format, const QString &file, PageRange range = {},
                   const Going &going = {});

/// A report that was saved with its rows, to be seen and printed on another machine. Pictures come from
/// `folder`. Throws std::runtime_error when the file holds none.
std::unique_ptr<Report> openSavedReport(const QString &file, const QString &folder = {});
