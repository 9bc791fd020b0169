#pragma once
#include "core/shop.h"

/// What a sale does to the balances on its customer's record. A void does the opposite.
struct BalanceChange {
    Decimal points;
    Decimal prepaid;

    BalanceChange operator-() const { return {-points, -prepaid}; }
};
BalanceChange balancesOf(const Settings &settings, const Row &sale);

/// Why the sale can't take its offset from the customer's prepayments: more than is left of them.
std::optional<QString> offsetRefusal(const Shop &shop, const Row &sale);

/// A customer without a record keeps no balances.
void addToBalances(Store &store, const QString &customer, const BalanceChange &change);

/// What a customer owes for stored sales.
Decimal getunpay(const Shop &shop, const QString &customer);
