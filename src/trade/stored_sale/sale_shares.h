#pragma once
#include "core/shop.h"
#include <map>

/// What a line of a stored sale stands for. Over all lines, each figure adds up to exactly that of the sale.
struct LineShare {
    Decimal amount = {}; ///< after the discounts on the sale
    Decimal tax = {};    ///< that came on top
    Decimal includedTax = {};
    Decimal due = {};    ///< amount and tax, less the allowance at the checkout
    Decimal points = {}; ///< spent for the goods or for a discount; not those that paid as a tender
};

/// The shares of all lines that aren't discounts themselves, by record number.
std::map<qint64, LineShare> sharesOf(const Shop &shop, const Row &sale);
