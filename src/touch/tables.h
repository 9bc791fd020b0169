#pragma once
#include "schema/schema.h"

namespace touch {
/// The two families of restaurant buttons. They read tstable and tststg differently, so a shop has one of
/// them.
enum class ButtonSet { Full, Compact };

constexpr int slotsInArea = 25; ///< tables in one row of the compact set's tstable
constexpr int tierCount = 10;   ///< quantity tiers of a goods: maxqty1 and mprice1 to maxqty10 and mprice10

/// The shop's tables with the fields that the buttons need beyond them, and the library's own. A host opens
/// its Store with these.
std::span<const schema::Table> tables(ButtonSet set);
}
