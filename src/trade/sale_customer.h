#pragma once
#include "core/shop.h"
#include "trade/sale.h"

/// Who buys. The rules behind the keys for customer and tax number.

/// Finds a customer by code, member card or telephone. Refuses an unknown one.
Row findCustomer(Store &store, const QString &entry);
/// The sale becomes this customer's; lines that stand in it keep their prices. Refuses an expired member.
void setCustomer(Shop &shop, Sale &sale, const Row &customer);
/// The customer's commission rates, where commissions go by customer.
void takeRates(const Settings &settings, Sale &sale, const Row &customer);

/// The buyer's business number on the invoice. An empty one makes the buyer a consumer.
void setBuyer(const Settings &settings, Sale &sale, const QString &businessNumber);
/// Switches between an invoice that lists net amount and tax and the installation's usual tax kind.
void toggleListedTax(const Settings &settings, Sale &sale);
