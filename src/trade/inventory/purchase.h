#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

// A purchase is a header of inp and its lines of ipitem.

/// The field for the line number has room for no more.
constexpr int mostPurchaseLines = 999;

/// Fills a blank header: today, the shop's tax and currency, and the warehouse that the till sells from.
void startPurchase(const Shop &shop, Row &header);
/// Terms of payment from the header's supplier; also address and billing month, where they are still blank.
void takeSupplier(const Shop &shop, Row &header);
/// The month that the header's date and its supplier's closing day give; empty without a supplier.
QString usualBillingMonth(const Shop &shop, const Row &header);

Decimal subtotalOf(const Settings &settings, const Rows &lines);
/// The tax that comes on top of these lines. Goods that are free of tax bear none.
Decimal taxOnTop(const Shop &shop, const Row &header, const Rows &lines);
/// Subtotal, tax and total of the header. Where the shop types the tax, one that isn't 0 stays.
void totalPurchase(const Shop &shop, Row &header, const Rows &lines);
/// Takes the tax out of unit prices that were typed with it. The total stays.
void takeTaxOutOfPrices(const Shop &shop, Row &header, Rows &lines);

/// Completes header and lines for storing, and moves stock and average costs for them. `stored` is the header
/// that they replace, empty for a new purchase. Call it inside the write() that stores them, before it does.
void bookPurchase(Shop &shop, const Row &stored, Row &header, Rows &lines);
/// Takes back what a stored purchase has moved. Call it inside the write() that deletes it, before it does.
void takeBackPurchase(Shop &shop, const Row &stored);
