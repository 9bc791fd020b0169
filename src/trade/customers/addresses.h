#pragma once
#include "base/going.h"
#include "store/store.h"

// The table addr is a tree of three levels: counties and cities, their districts, and the streets of those.
// A row names its parent by the parent's serial number `serno`.

/// The children of a row, or the counties for an empty `parent`, by their serial numbers.
Rows addressesBelow(Store &store, const QString &parent);

/// Stores `name`, `areano` and `scoop` of all these rows, or of none. A row whose `serno` the table doesn't
/// have becomes a new child of `parent`.
void saveAddresses(Store &store, const QString &parent, const Rows &rows);

/// Makes the rows of a table file the whole tree. Throws a Refusal for a file of another kind or without
/// rows, and when it is stopped; the tree then stays as it was.
void importAddresses(Store &store, const QString &file, const Going &going);

/// Turns the post office's table, one row for each delivery range, into a file for importAddresses().
/// Refuses as that does, and then writes nothing.
void convertPostCodes(const QString &source, const QString &target, const Going &going);
