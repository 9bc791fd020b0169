#pragma once
#include "framework/printing/report_output.h"
#include "store/formats/sheet.h"

/// Hands the rows to the installation's script prg/NAME.js, which makes a spreadsheet of them. Without the
/// script the user may have all rows as they are, or, with the right to adjust, a script to start from.
void exportRows(const Desk &desk, const ReportData &data, const QString &script);

/// The workbooks that an export script makes of the rows, below a bar; none when it has only printed or
/// written other files, or was stopped. Throws ScriptError.
std::vector<Sheet> runExportScript(const Desk &desk, const QString &file, const ReportData &data);
