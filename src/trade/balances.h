#pragma once
#include "core/shop.h"
#include "trade/ledger.h"

/// Notes in the header of a sale, before it is stored, which balances it moves: taking it back must not
/// depend on the switches of a later day. A return refunds the kind of money that the `returned` sale took.
void markBalances(const Settings &settings, Row &sale, const Row &returned = {});

/// Whether what a return of this sale refunds as othpay2 goes to the customer's prepaid money.
bool refundsPrepaidMoney(const Settings &settings, const Row &sale);

/// Books the points and the prepaid money of a stored sale or return to its customer: +1 when it is saved, -1
/// when it is voided. A sale without the notes of markBalances goes by the switches. Only inside write().
void postBalances(Shop &shop, const Row &sale, int sign);

/// Why the sale can't take its offset from the customer's prepayments: more than is left of them.
std::optional<QString> offsetRefusal(const Shop &shop, const Row &sale);
