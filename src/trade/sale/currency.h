#pragma once
#include "core/settings.h"
#include "store/row.h"

/// Marks a new sale or purchase as written in the shop's own currency.
void setHomeCurrency(const Settings &settings, Row &header);

/// An amount of a sale or a purchase at that document's exchange rate, rounded like all amounts.
Decimal inHomeCurrency(const Settings &settings, const Row &header, Decimal amount);
