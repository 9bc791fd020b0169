#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

/// A sale as it is stored: every field filled but the numbers, which the save takes.
struct SaleRecord {
    Row header;
    std::vector<SaleLine> lines; ///< those with goods and a quantity
    QString refusal;             ///< why it can't be stored; empty when it can
};
SaleRecord recordOf(Shop &shop, const Sale &sale);

/// Lines without a goods code aren't stored. This refuses a sale in which one of them costs something; empty
/// when none does.
QString refusalOfLostMoney(const Sale &sale);

/// Commissions by customer, at the rates in the header. `net`: what the sale brings without its tax.
void shareByRates(Row &header, Decimal net, const SaleRules &rules);

/// Gives the lines above each discount on the whole sale their shares of it, in whole dollars (disprice).
/// `discounts`: the goods codes of such discounts.
void shareDiscounts(std::vector<SaleLine> &lines, const QStringList &discounts, const SaleRules &rules);
