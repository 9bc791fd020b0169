#pragma once
#include "schema/schema.h"

class Store;

/// The store keeps no date before this year: many programs write a day of 1899 or 1900 for none.
inline constexpr char firstYear[] = "1901";

/// Empties such dates, which have come into the tables unseen. Only inside write().
void emptyOldDates(Store &store, std::span<const schema::Table> tables = schema::tables());
