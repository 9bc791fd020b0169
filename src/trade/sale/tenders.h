#pragma once
#include "core/settings.h"
#include "store/row.h"
#include <span>

// The ways to pay. What is true of one wherever it appears is a line of the table in tenders.cpp.
//
// Some lists have an order or a choice of their own, and a new way to pay is entered there, too: the keys and
// the log of the payment window (pos/payment.cpp), 銷貨調整 (aftercare/repair_window.cpp), 退款
// (aftercare/refund.cpp), 交易總表 (reports/sales_queries.cpp), the papers (receipts) and the fields of
// exchanged files (exchange/layouts.cpp).

enum class Tender { Cash, Discount, Voucher, PrepaidCard, Card, Other1, Other2, Other3, Account };

struct TenderFacts {
    Tender tender;
    const char *field;                   ///< of the header of a sale
    const char *word, *name;             ///< in reports and messages; on the till's key
    bool refunded;                       ///< money is handed out in it
    std::optional<Setting> excluded;     ///< whether it earns no points; nothing: it never earns any
    std::optional<Setting> ownName = {}; ///< what the shop calls it
};

/// All of them, in the order of the day's report.
std::span<const TenderFacts> tenders();
const TenderFacts &factsOf(Tender tender);

/// All tenders of a sale together, change not taken off.
Decimal tenderedIn(const Row &header);
/// Empty when the shop has given it no name.
QString ownTenderName(const Settings &settings, const TenderFacts &tender);
/// What the till calls a way to pay.
QString tenderName(const Settings &settings, Tender tender);
