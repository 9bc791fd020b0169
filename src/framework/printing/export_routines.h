#pragma once
#include "framework/printing/report_output.h"
#include "store/formats/sheet.h"

class QJSEngine;

/// What an export script has put out by its own calls.
struct ExportOutput {
    /// Names the next file; a script can't name one itself.
    std::function<QString(const QString &ending)> newFile;
    /// Lets the windows be painted during long work. False once the user has stopped the script.
    std::function<bool()> goesOn;
    std::vector<Sheet> books = {}; ///< still to be written
    bool any = false;              ///< the script has called for some output

    /// For a loop over records, with the number of this one. Throws once the user has stopped the script.
    void goOnAfter(size_t record) const;
};

/// Gives an export script xReport, getpageno, bz_rpt2pdf, Gengraph and the spreadsheet listing. The
/// arguments must outlive the run.
void addExportRoutines(QJSEngine &engine, const Desk &desk, const ReportData &data, ExportOutput &output);

/// Asks which of so many pages shall be printed. There is no cancel; a reversed range is put in order.
PageRange getpageno(const Desk &desk, int total);
