#pragma once
#include "trade/sale/sale.h"
#include <optional>

// The tax of a sale and of its lines.

/// The header's tax rate in percent, or 5 where it has none.
Decimal taxRateOf(const Row &header);

/// The tax that comes on top of the lines: nothing unless the kind is Added.
Decimal addedTax(const SaleSums &sums, TaxKind kind, Decimal rate, const SaleRules &rules);
/// Writes amount, added tax, total and taxable amounts into the header of a sale whose lines have these sums.
void setTotals(Row &header, const SaleSums &sums, const SaleRules &rules);
/// The net part of a tax-included amount.
Decimal withoutTax(Decimal gross, Decimal rate, int decimals);
/// What is left of a tax-included amount when its net part, rounded to so many decimals, is taken off.
Decimal containedTax(Decimal gross, Decimal rate, int decimals);
/// Takes the tax that a sale contains out of `field` in those of its lines that are taxed. They add up to its
/// net amount, so that some are off by one in their last decimal.
void takeTaxOut(Rows &lines, const char *field, const Row &sale, int decimals);
/// The part of a stored sale's amount that is taxed, as the sale itself says, whatever the settings are
/// today. All papers and lists reckon their tax on it, as the file of its e-invoice does.
Decimal taxableOf(const Row &sale);
/// The tax on top of the amount of a line, or inside it.
Decimal taxOfLine(Decimal amount, TaxKind kind, Decimal rate, const SaleRules &rules);

/// Gives each line of a sale or a purchase its tax, and the first one that bears tax and has an amount what
/// rounding leaves over of the document's. `taxOf` gives nothing for a line that bears none.
template<class Lines, class TaxOf>
void shareTax(Lines &lines, Decimal documentTax, Decimal rate, const TaxOf &taxOf) {
    auto first = lines.end();
    for (auto line = lines.begin(); line != lines.end(); ++line) {
        const std::optional<Decimal> tax = taxOf(*line);
        line->set("taxamt", tax.value_or(0));
        line->set("taxrate", rate);
        documentTax -= tax.value_or(0);
        const bool hasAmount = !(*line)["tradeqty"].isBlank() && !(*line)["saleprice"].isBlank();
        if (first == lines.end() && tax && hasAmount) first = line;
    }
    if (first != lines.end()) first->set("taxamt", (*first)["taxamt"].number() + documentTax);
}

struct StoredTax {
    Decimal net;     ///< what the sale brings without its tax, the base of commissions by customer
    QString refusal; ///< why the sale can't be stored; empty when it can
};
/// Fills all tax fields of a sale and its lines as they are stored: the tax of each line, adding up to that
/// of the sale, and the amounts, tax classes and net prices of the e-invoice.
StoredTax storeTax(Row &header, std::vector<SaleLine> &lines, const SaleRules &rules);
