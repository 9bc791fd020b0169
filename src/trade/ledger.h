#pragma once
#include "store/store.h"

/// The two balances on a customer's record. Each is the sum of its own documents, the point adjustments or
/// the prepayments, and of the customer's sales that are not voided.
enum class Balance { Points, Prepaid };

/// As it is stored; 0 for a customer without a record.
Decimal balanceOf(Store &store, Balance balance, const QString &customer);

/// A customer without a record keeps no balances. Only inside write().
void addToBalance(Store &store, Balance balance, const QString &customer, Decimal change);

/// The number of the opening entries: rows among the documents that stand for movements which are not on
/// file. They move no stored balance, and only statements and recomputes count them.
inline constexpr const char *openingNumber = "期初";

/// After a balance was stored from outside: enters the part of it that the customer's documents don't
/// explain. Only inside write().
void openImportedBalance(Store &store, Balance balance, const QString &customer, QDate today);

/// Before all sales up to and including `lastDay` are deleted: enters what they did to both balances of each
/// customer. Only inside the write() that deletes them.
void openPurgedSales(Store &store, QDate lastDay);
