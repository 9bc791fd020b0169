#include "store/sorted_read.h"

Rows readSorted(Store &store, const Slices &slices, const QString &sql, const Values &values,
                const Names &order, const Going &going) {
    Rows rows;
    const auto keep = [&](const Row &row) { rows.push_back(row); };
    if (readInSlices(store, slices, sql, values, keep, going)) sortRows(rows, order, going);
    return rows;
}
