#pragma once
#include <QString>
#include <map>
#include <variant>

/// The results of formulas by row and column, both from 0.
using FormulaResults = std::map<std::pair<unsigned, unsigned>, std::variant<double, QString>>;

/// What the formulas on the first sheet of an .xls file came to when it was saved. FreeXL takes these cells
/// for empty ones.
FormulaResults formulaResults(const QByteArray &xls);
