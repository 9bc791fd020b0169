#pragma once
#include "core/shop.h"

/// What a customer's record says about prices. The walk-in customer has no terms.
struct PriceTerms {
    int dealerLevel = 0;   ///< 1 to 5
    Decimal percent = 100; ///< of the price that this customer pays

    PriceTerms() = default;
    explicit PriceTerms(const Row &customer); ///< an empty row gives the defaults
};

/// The price of one unit now: by the installation's price rule, unless a promotion sets it. A promotion's
/// last day ends with the business day.
Decimal priceOf(const Shop &shop, const Row &goods, const PriceTerms &terms);
