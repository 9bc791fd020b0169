#pragma once
#include "core/shop.h"

// Repairs of a stored sale in the back office. `loaded` is its header as the user saw it: each of these
// throws a Refusal, and changes nothing, when another station has changed the sale since. A sale of which
// something was returned can't be voided, deleted or given to another customer, and a return is valid only as
// long as its sale could be returned. A charge on which money was received since can't be voided or deleted:
// the till tells what to pay back. The balances of the customer stay as they are.

/// Asks before a correction takes back what was collected for the charge: it may have been booked on the
/// wrong sale, but mostly it was just not thought of.
std::optional<QString> droppedPaymentQuestion(const Settings &settings, const Row &loaded,
                                              const Row &changed);

/// Asks before a sale gets the invoice number of another one, leaves the months for which its number was
/// allotted, or differs from the e-invoice that was reported. Numbers that were mixed up may have to pass
/// through each other's place.
std::optional<QString> wrongInvoiceQuestion(Store &store, const Row &loaded, const Row &changed);

/// Stores the `changed` header once its tenders balance, and gives the lines its date and customer. It moves
/// no stock, not even when it voids the sale. `allowanceAgain` is what was typed to confirm the allowance.
void repairSale(Shop &shop, const Row &loaded, Row changed, Decimal allowanceAgain);

/// Deletes the sale with its lines and gives back the stock that it holds.
void deleteSale(Shop &shop, const Row &loaded);

/// Gives a sale without lines one for its whole amount. Date, customer, tax kind and business number are
/// those of the `shown` header.
void addInvoiceLine(Shop &shop, const Row &loaded, const Row &shown, const QString &goods);
