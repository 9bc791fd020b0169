#pragma once
#include "core/shop.h"
#include "trade/sale.h"

/// Who buys. The rules behind the keys for customer and tax number.

/// Finds a customer by code, member card or telephone. Refuses an unknown one.
Row findCustomer(Store &store, const QString &entry);
/// By the first of ctmno, tel1, mobtel, attention and ctmname that `typed` holds, as a whole. An empty row
/// when there is nobody.
Row searchCustomer(Store &store, const Row &typed, bool bySecondTelephone);
/// Stores a customer with these fields. Refuses a code that is blank or in use, and an account that may not
/// add records.
Row addCustomer(Shop &shop, const Row &typed);

/// Whether the code stands for nobody in particular. What is on its record would be everybody's.
bool isWalkIn(const Settings &settings, const QString &customer);

/// Refuses a member whose card has expired, where the shop minds.
void checkMembership(const Shop &shop, const Row &customer);
/// The sale becomes this customer's; lines that stand in it keep their prices. What the customer before has
/// paid of it with points or prepaid money is taken out.
void giveSaleTo(const Shop &shop, Sale &sale, const Row &customer);
/// Both of them.
void setCustomer(Shop &shop, Sale &sale, const Row &customer);
/// The customer's commission rates, where commissions go by customer.
void takeRates(const Settings &settings, Sale &sale, const Row &customer);

/// The buyer's business number on the invoice. An empty one makes the buyer a consumer.
void setBuyer(const Settings &settings, Sale &sale, const QString &businessNumber);
/// Switches between an invoice that lists net amount and tax and the installation's usual tax kind.
void toggleListedTax(const Settings &settings, Sale &sale);
