#pragma once
#include <QString>
#include <map>
#include <variant>

enum class NoResult {
    Error,  ///< such as #N/A
    Missing ///< none was saved, or an empty text: the file doesn't tell them apart
};
using FormulaResult = std::variant<double, QString, NoResult>;
/// The results of formulas by row and column, both from 0.
using FormulaResults = std::map<std::pair<unsigned, unsigned>, FormulaResult>;

/// What the formulas on the first sheet of an .xls file came to when it was saved, and its errors that stand
/// without a formula. FreeXL takes the first for empty cells and the others for a 1.
FormulaResults formulaResults(const QByteArray &xls);
