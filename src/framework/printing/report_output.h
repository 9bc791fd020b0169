#pragma once
#include "framework/paper/report_print.h"
#include "framework/widgets/desk.h"
#include "store/rows.h"

/// What a report consists of: rows, how they are laid out, and named values beside them.
struct ReportData {
    QString layout; ///< of the installation or the program; where there is none, the columns make a list
    std::vector<ReportColumn> columns = {};
    std::vector<ReportColumn> groups = {};
    Rows rows = {};
    Row values = {}; ///< besides the usual ones, see makeReport()
    QString title = {};
    QString criteria = {}; ///< what was chosen, in words
    /// Fields and values that tell cost or profit, besides cost, scost, gcost and profit. None of them is put
    /// out for a user who may not see costs.
    Names costs = {};
};

/// What every report knows besides its own values: {shop}, {address}, {tel}, {fax}, {now}, {user} and the
/// decimals of the shop, as in {quantity|cQtydec}, {price|cPridec}, {amount|cAmodec}.
Row usualValues(const Shop &shop);

/// {title} and {criteria} become named values. Dates are written as the shop writes them. Throws LayoutError,
/// and std::logic_error for a column that the rows lack.
std::shared_ptr<Report> makeReport(const Shop &shop, ReportData data);
/// The same with this layout instead of the one that the data names.
std::shared_ptr<Report> makeReport(const Shop &shop, ReportLayout layout, ReportData data);

/// Takes out what this user must not see: passwords always, costs unless the account may see them.
void hideSecrets(const Shop &shop, ReportData &data);

/// Where a report goes, with the numbers that scripts know.
enum class ReportOutput { Printer = 1, Preview = 2, Convert = 3, Export = 6 };

/// Puts a report out and tells what goes wrong. Only the printer takes a range of pages, only an export the
/// name of a script.
void xReport2(const Desk &desk, ReportData data, ReportOutput output, PageRange range = {},
              const QString &exportScript = {}, bool mayPrint = true);

/// How the message begins when a report can't be read, printed or written.
QString outputFailed();
