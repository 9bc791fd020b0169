#pragma once
#include "trade/sale/tenders.h"

// What customers get back for a sale that is taken back. Amounts stand in the tenders of a row of outp.

/// The tenders in which money is handed out, and the change.
std::vector<const char *> refundFields();

/// The part of a sale that is still charged to the customer's account.
Decimal stillCharged(const Row &sale);

/// The header of a sale with its tenders as they are due back today: debtamt is what is still charged, and
/// what was collected of the rest is in cashpay.
Row refundOf(Row sale);

/// What the till calls one of the other tenders when this sale or return was paid with it.
QString otherTenderName(const Settings &settings, const Row &sale, Tender tender);

/// All these refunds together as a message names them: 現金 190、點數折讓 50. Change that was given for more
/// than cash comes back, and is named as such. The amounts of stored returns are below 0; that makes no
/// difference.
QString refundText(const Settings &settings, const Rows &refunds);
