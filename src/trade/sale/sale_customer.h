#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

/// Who buys. The rules behind the keys for customer and business number.

/// The customer with this code, member card or telephone; an empty row when there is none.
Row knownCustomer(Store &store, const QString &entry);
/// The same, but refuses an unknown one.
Row findCustomer(Store &store, const QString &entry);
/// Finds a customer by the first of ctmno, tel1, mobtel, attention and ctmname that is filled in `typed`. The
/// whole field must match. An empty row when there is nobody.
Row searchCustomer(Store &store, const Row &typed, bool bySecondTelephone);
/// Stores a customer with these fields. Refuses a code that is blank or in use, and an account that may not
/// add records.
Row addCustomer(Shop &shop, const Row &typed);

/// Whether the code is that of the walk-in customer, who stands for all buyers without a record.
bool isWalkIn(const Settings &settings, const QString &customer);

/// Refuses a member whose card has expired, where the settings ask for that.
void checkMembership(const Shop &shop, const Row &customer);
/// Makes the sale this customer's; its lines keep their prices. What the previous customer has paid with
/// points or prepaid money is taken out.
void giveSaleTo(const Shop &shop, Sale &sale, const Row &customer);
/// checkMembership() and then giveSaleTo().
void setCustomer(Shop &shop, Sale &sale, const Row &customer);
/// The fields of a sale's header with the customer's commission rates, 0 for nobody on file. An empty row
/// where commissions don't go by customer.
Row ratesOf(const Settings &settings, const Row &customer);
void takeRates(const Settings &settings, Sale &sale, const Row &customer);

/// The buyer's business number on the invoice. An empty one makes the buyer a consumer.
void setBuyer(const Settings &settings, Sale &sale, const QString &businessNumber);
/// The buyer's name on the invoice. The customer of a sale may be another than its buyer, such as the guide
/// of a group: a business number has the customer's name beside it only if it is his own.
QString buyersName(const Row &customer, const Row &sale);
/// Switches between an invoice that lists net amount and tax and the tax kind with which the sale started.
void toggleListedTax(const Settings &settings, Sale &sale);

/// The month to whose bill a sale or a return of that day belongs, by the customer's closing day. A return is
/// never billed before its sale, `returned`.
QString billingMonthOf(const Shop &shop, const Value &customer, QDate day, const Row &returned = {});
