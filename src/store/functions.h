#pragma once
struct sqlite3;

/// Teaches a connection the shop's order of texts (collation BIG5) and exact arithmetic:
/// imul(a, b, decimals) multiplies two Decimal columns, iratio(a, b, c, decimals) gives a * b / c, and
/// iround(a, decimals) rounds one.
void addFunctions(sqlite3 *db);
