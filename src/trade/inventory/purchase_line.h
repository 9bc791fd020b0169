#pragma once
#include "core/shop.h"

// What follows in a line of a purchase from what was typed into it.

/// The goods that a code in a line of a purchase or a count means: where the shop matches barcodes, those
/// with this barcode first. Empty when there are none.
Row typedGoods(const Shop &shop, const QString &code);

/// Puts these goods into the line; an empty row makes the line blank. A line without a price gets the shop's
/// default. Until the line is stored, other goods bring theirs in its place.
void setGoods(const Shop &shop, const Row &header, Row &line, const Row &goods);
/// These two fill in the line's quantity, or its price, in stock units.
void convertQuantity(const Shop &shop, Row &line);
void convertPrice(const Shop &shop, Row &line);

/// Puts tax into the line's price, or takes it out, after the tax kind of a new purchase has changed from
/// that in `before`. False when the price isn't the one that was proposed: it stays.
bool adaptPrice(const Shop &shop, const Row &before, const Row &header, Row &line);

/// The line for goods that were ticked in a list. Goods without a default price get their average cost.
Row pickedLine(const Shop &shop, const Row &header, const QString &code, Decimal quantity);

/// Whether the supplier charges tax on the line's goods.
bool bearsTax(const Shop &shop, const Row &line);
bool isByCatty(const Shop &shop, const Row &line);
/// Quantity and remark from the catties and taels of the line.
void weighLine(const Shop &shop, Row &line);
/// Drops the catties and taels, and their remark, once another quantity was typed.
void forgetWeight(const Shop &shop, Row &line);

/// Lines of these goods from this supplier, the newest first, with the supplier's name.
Rows earlierPurchases(Store &store, const Value &goods, const Value &supplier, int atMost = -1);

/// Drops the lines without goods or without a quantity.
void dropEmptyLines(Rows &lines);
