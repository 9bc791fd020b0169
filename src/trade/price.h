#pragma once
#include "core/settings.h"
#include "store/row.h"

/// What a customer's record says about prices. The walk-in customer has no terms.
struct PriceTerms {
    int dealerLevel = 0;   ///< 1 to 5
    Decimal percent = 100; ///< of the price that this customer pays

    PriceTerms() = default;
    explicit PriceTerms(const Row &customer); ///< an empty row gives the defaults
};

/// The price of one unit: by the installation's price rule, unless a promotion of that day sets it.
Decimal priceOf(const Row &goods, const PriceTerms &terms, QDate day, const Settings &settings);
