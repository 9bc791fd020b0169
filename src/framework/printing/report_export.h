#pragma once
#include "framework/printing/report_output.h"
#include "store/sheet.h"

/// Hands the rows to the installation's script prg/NAME.js, which makes a spreadsheet of them. Without the
/// script the user may have all rows as they are, or, with the right to adjust, a script to start from.
void exportRows(const Desk &desk, const ReportData &data, const QString &script);

/// What an export script makes of the rows. Throws ScriptError.
Sheet runExportScript(const Shop &shop, const QString &file, const ReportData &data);
