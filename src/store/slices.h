#pragma once
#include "base/going.h"
#include "store/store.h"

// Long reads in short steps, between which other stations can save.

/// The records that a long read goes through: those of some days, or a whole table.
struct Slices {
    QString table;
    QString as = {};   ///< the table's alias in the statement
    QString date = {}; ///< an indexed field; empty: all records, as they were added
    QDate first = {};  ///< no date: from the beginning
    QDate last = {};   ///< no date: to the end
};

/// Runs a statement again and again, each time for as many records as take about 25 ms, so that no till waits
/// for it. `{slice}` in the statement stands for the condition that chooses them:
///
///     readInSlices(store, {"outp", "o", "tradedate", first, last},
///                  "SELECT goodno, sum(gamount) AS [total:amount] FROM outp o JOIN opitem USING (tradeno) "
///                  "WHERE {slice} AND o.outmark = ? GROUP BY goodno",
///                  {0}, [&](const Row &row) { totals[row["goodno"].text()] += row["total"].number(); },
///                  going);
///
/// Slices follow each other by date and record number, and what is grouped comes once in each. Records that
/// are added meanwhile are left out, changes may or may not count. `each` is called between the slices and
/// may use the store. False when `going` stopped it.
bool readInSlices(Store &store, const Slices &slices, const QString &sql, const Values &values,
                  const std::function<void(const Row &)> &each, const Going &going = {});
