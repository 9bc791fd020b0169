#pragma once
#include "base/going.h"
#include "core/shop.h"

/// The ways to get rid of old documents. None of them changes a stock or a customer's balance.
enum class Purge {
    Purchases,
    Sales,
    /// Purchases, sales and counts. Opening purchases, dated on the last day, take over the stock that they
    /// made.
    CarryForward,
};

/// The last day that was ever carried forward; no date: none was. Documents up to it are in the opening
/// purchases, so no copy of them may come back.
QDate carriedUntil(Store &store);

/// Throws a Refusal when this user may not purge, no day was given, or one that is yet to come.
void checkPurge(const Shop &shop, QDate lastDay);

/// How many documents would go.
qint64 countPurged(Store &store, Purge purge, QDate lastDay);
/// How many of the documents that would go are not fully paid.
qint64 unpaidInPurge(Store &store, Purge purge, QDate lastDay);
/// How many e-invoices would go whose issue or void was never written for the tax authority. None where an
/// outside platform reports them.
qint64 unsentInPurge(const Shop &shop, Purge purge, QDate lastDay);

/// Makes a checked backup in a dated folder of `bak`, and then deletes the documents up to and including
/// `lastDay` in one transaction. Nobody else is let into the shop meanwhile. Throws maintenance::InUse,
/// another Refusal, or what the disk refuses; false when `going` stopped it. In all these cases no document
/// has gone.
bool purgeDocuments(Shop &shop, Purge purge, QDate lastDay, const Going &going = {});
