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

/// Throws a Refusal when this user may not purge, or no day was given.
void checkPurge(const Shop &shop, QDate lastDay);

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
