#pragma once
#include "core/shop.h"
#include "touch/tables.h"

/// Stores records that are written as text: first the names of the fields, then the rows, parted by "|".
void addRows(Store &store, const char *table, const QStringList &lines);

/// Fills an empty store with a little restaurant for that button set, and with goods for every tile.
void fillRestaurant(Store &store, touch::ButtonSet set);
/// Switches on what the restaurant has rows for.
void setUpRestaurant(Settings &settings);
