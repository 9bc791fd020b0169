#pragma once
#include "core/settings.h"
#include "store/row.h"

// What customers get back for a sale that is taken back. Amounts stand in the tenders of a row of outp.

/// The tenders in which money is handed out.
inline constexpr std::array refundFields{"cashpay", "billpay", "pcardpay", "crdpay",
                                         "othpay1", "othpay2", "othpay3",  "retcash"};

/// The part of a sale that is still charged to the customer's account.
Decimal stillCharged(const Row &sale);

/// The header of a sale with its tenders as they are due back today: debtamt is what is still charged, and
/// what was collected of the rest is in cashpay.
Row refundOf(Row sale);

/// What the till calls the other tender 1, 2 or 3 that this sale or return was paid with.
QString otherTenderName(const Settings &settings, const Row &sale, int number);

/// All these refunds together as a message names them: 現金 190、點數折讓 50. Change that was given for more
/// than cash comes back, and is named as such. The amounts of stored returns are below 0; that makes no
/// difference.
QString refundText(const Settings &settings, const Rows &refunds);
