#pragma once
#include "store/rows.h"
#include "store/slices.h"

/// These do what their namesakes do. A million rows take seconds, in which `going` keeps the windows alive;
/// it doesn't stop them.
void sortRows(Rows &rows, const Names &fields, const Going &going);
void addFields(Rows &rows, const Names &names, const Going &going);
void blankRepeats(Rows &rows, std::string_view key, const Names &fields, const Going &going);

/// All rows that a statement of readInSlices() finds, sorted by these fields as sortRows() does. They are
/// incomplete when `going` stopped it.
Rows readSorted(Store &store, const Slices &slices, const QString &sql, const Values &values,
                const Names &order, const Going &going = {});
