#pragma once
#include "core/shop.h"
#include "trade/customers/ledger.h"

// What a sale does to its customer's points and prepaid money. The balances themselves are in ledger.h.

/// Notes in the header of a sale, before it is stored, which of the customer's balances it moves, so that
/// taking it back doesn't depend on the settings of a later day. A return refunds the kind of money that the
/// `returned` sale took.
void markBalances(const Settings &settings, Row &sale, const Row &returned = {});

/// Whether what a return of this sale refunds as othpay2 goes to the customer's prepaid money.
bool refundsPrepaidMoney(const Settings &settings, const Row &sale);
/// Whether othpay3 of this sale was paid with points, which are no money.
bool refundsPoints(const Settings &settings, const Row &sale);

/// Books the points and the prepaid money of a stored sale or return to its customer: +1 when it is saved, -1
/// when it is voided. A sale without the notes of markBalances goes by today's settings. Refuses what would
/// go back to a customer who was deleted since, and be lost. Only inside write().
void postBalances(Shop &shop, const Row &sale, int sign);

/// What the customer may still pay with points, beside the other tenders that bring no money.
Decimal payableWithPoints(const Settings &settings, const Row &sale);
/// Why the sale can't be paid like this; nothing when it can. Change goes out in cash, so tenders that bring
/// no money may not exceed the total. And a balance is needed for what is charged or taken from it.
std::optional<QString> paymentRefusal(const Shop &shop, const Row &sale);
