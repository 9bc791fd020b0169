#pragma once
#include "core/shop.h"

/// Fills a new shop from the readable files in share/sample: goods with stock, catalogue, customers,
/// suppliers, staff, shifts, an invoice book for the period of today, and settings with which it can sell at
/// once. All or nothing; throws Refusal when the shop has goods already.
void loadSample(Shop &shop);

/// The sample as users get it: the same shop, opened five weeks ago, with all that was bought, sold, counted
/// and paid since. A day always gives the same documents; only the times of today's follow the clock, so that
/// none lies ahead.
void loadSampleWithHistory(Shop &shop);
/// The same inside another write(). The settings aren't saved: that comes after the data.
void fillWithSample(Shop &shop);
