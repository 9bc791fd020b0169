/*
 * Reckons the tax of a sale, shares it among the lines, and reads it back from stored sales.
 * storeTax() is the way through for a save: it adds up the lines, finds the document's tax,
 * spreads it, stores classes and net prices, and fills the header. The e-invoice amounts come last
 * because they are added up from the classes just stored. taxableOf() and takeTaxOut() work the
 * other way, from the fields of a stored sale.
 */
#include "trade/sale/tax.h"
#include <algorithm>

Decimal taxRateOf(const Row &header) {
    return header["taxrate"].isBlank() ? Decimal(5) : header["taxrate"].number();
}

Decimal addedTax(const SaleSums &sums, TaxKind kind, Decimal rate, const SaleRules &rules) {
    if (kind != TaxKind::Added) return {};
    // At 5 percent, a taxable 200 with a levy of 20 bears 9 when classes count; otherwise an
    // amount of 200 bears 10.
    return Decimal::ratio(rules.taxByClass() ? sums.taxed() : sums.amount, rate, 100, rules.amountDecimals);
}

void setTotals(Row &header, const SaleSums &sums, const SaleRules &rules) {
    const Decimal tax = addedTax(sums, taxKindOf(header), header["taxrate"].number(), rules);
    header.set("amount", sums.amount);
    header.set("tax", tax);
    header.set("tamount", sums.amount + tax);
    header.set("taxamount", rules.taxPerItem ? sums.taxed() : sums.amount);
    header.set("taxamount0", rules.taxPerItem ? sums.zeroRated : Decimal());
}

Decimal withoutTax(Decimal gross, Decimal rate, int decimals) {
    return Decimal::ratio(gross, 100, 100 + rate, decimals);
}

Decimal containedTax(Decimal gross, Decimal rate, int decimals) {
    // Taking off the rounded net keeps both parts adding up to the gross: 100 at 5 percent without
    // decimals is 95 and 5.
    return gross - withoutTax(gross, rate, decimals);
}

void takeTaxOut(Rows &lines, const char *field, const Row &sale, int decimals) {
    const auto isTaxed = [](const Row &line) { return line["dtype"].isBlank(); };
    const auto levyOf = [](const Row &line) { return line["stax"].number() * line["tradeqty"].number(); };
    Decimal untaxed, levies; // untaxed: the levies that are no part of the taxable amount
    for (const Row &line : lines)
        if (isTaxed(line)) untaxed += line[field].number(), levies += levyOf(line);
    untaxed -= taxableOf(sale);
    Decimal gross, levy, net; // of the lines so far
    for (Row &line : lines) {
        if (!isTaxed(line)) continue;
        gross += line[field].number(), levy += levyOf(line);
        // The untaxed part is spread in proportion to the levies so far, so that by the last taxed
        // line all of it is taken off.
        const Decimal taxable = levies.isZero() ? gross : gross - Decimal::ratio(untaxed, levy, levies, 4);
        const Decimal sum =
            (gross - containedTax(taxable, sale["taxrate"].number(), decimals)).rounded(decimals);
        // Each line gets the step between two rounded running nets, so rounding differences can't
        // pile up. Three lines of 10 at 5 percent, without decimals or levies, have running nets
        // of 10, 19 and 29 and get 10, 9 and 10.
        line.set(field, sum - std::exchange(net, sum));
    }
}

Decimal taxableOf(const Row &sale) {
    const Decimal untaxed = sale["freeamo"].number() + sale["zeroamo"].number();
    // Without an e-invoice storeTax() leaves these four amounts at zero, which is how one is told.
    // saleamo itself can't be the result, as it is without tax for a business buyer.
    const bool eInvoice = !(untaxed + sale["saleamo"].number() + sale["tax3"].number()).isZero();
    return eInvoice ? sale["amount"].number() - untaxed : sale["taxamount"].number();
}

Decimal taxOfLine(Decimal amount, TaxKind kind, Decimal rate, const SaleRules &rules) {
    if (kind == TaxKind::Included) return Decimal::ratio(amount, rate, 100 + rate, rules.amountDecimals);
    if (kind == TaxKind::Added) return Decimal::ratio(amount, rate, 100, rules.amountDecimals);
    return {};
}

namespace {
struct Calculation {
    Row &header;
    std::vector<SaleLine> &lines;
    const SaleRules &rules;
    // Read once on construction, so tax kind, rate and business number must be in the header
    // before.
    TaxKind kind = taxKindOf(header);
    Decimal rate = header["taxrate"].number();
    bool business = !header["idno"].isBlank(); ///< the buyer has a business number
    SaleSums sums = {};

    Decimal netPrice(Decimal gross) const { return withoutTax(gross, rate, rules.netPriceDecimals); }
    Decimal contained(Decimal gross) const { return containedTax(gross, rate, rules.amountDecimals); }

    Decimal lineTax(Decimal amount) const { return taxOfLine(amount, kind, rate, rules); }

    bool isTaxable(const SaleLine &line) const { return line.taxClass(rules) == taxClass::taxable; }
    /// On an e-invoice only taxable lines share the tax that comes on top.
    bool sharesTax(const SaleLine &line) const {
        return !rules.eInvoice || kind != TaxKind::Added || isTaxable(line);
    }

    void taxLines(Decimal documentTax) {
        shareTax(lines, documentTax, rate, [this](const SaleLine &line) {
            // Nothing, rather than zero, also keeps a line from getting the rounding remainder.
            return sharesTax(line) ? std::optional(lineTax(line.amount(rules))) : std::nullopt;
        });
    }

    void classifyLines() {
        for (SaleLine &line : lines) {
            const bool taxable = isTaxable(line), showsNet = taxable && kind == TaxKind::Included && business;
            line.set("stax", line.levy());
            line.set("tax2price", showsNet ? netPrice(line.price()) : line.price());
            line.set("dtype", taxable ? QString() : line.taxClass(rules));
            if (rules.eInvoice && kind == TaxKind::Zero) line.set("dtype", taxClass::zeroRated);
        }
    }

    /// The lines that are stored with this class.
    Decimal sumOf(const QString &storedClass) const {
        Decimal sum;
        for (const SaleLine &line : lines)
            if (line["dtype"].text() == storedClass) sum += line.amount(rules);
        return sum;
    }

    /// Fills the e-invoice's amounts, which add up to the total. False when discounts are larger than the
    /// goods of their tax class.
    bool invoiceAmounts() {
        Decimal taxable, exempt, zeroRated, tax;
        if (rules.eInvoice) {
            taxable = sumOf({});
            exempt = sumOf(taxClass::exempt);
            zeroRated = sumOf(taxClass::zeroRated);
            tax = addedTax(sums, kind, rate, rules);
            if (kind == TaxKind::Included && business) {
                // With a business number, 105 at 5 percent is listed as 100 and 5. A consumer's
                // invoice keeps 105 and no tax.
                tax = contained(taxable);
                taxable -= tax;
            }
        }
        header.set("saleamo", taxable);
        header.set("freeamo", exempt);
        header.set("zeroamo", zeroRated);
        header.set("tax3", tax);
        return taxable >= 0 && exempt >= 0 && zeroRated >= 0;
    }
};
}

StoredTax storeTax(Row &header, std::vector<SaleLine> &lines, const SaleRules &rules) {
    Calculation sale{header, lines, rules};
    for (const SaleLine &line : lines) sale.sums += line.sums(rules);
    const SaleSums &sums = sale.sums;

    // Without an e-invoice the lines share the tax of the whole amount, also where only some goods are taxed.
    const Decimal tax = addedTax(sums, sale.kind, sale.rate, rules);
    Decimal documentTax;
    if (sale.kind == TaxKind::Included)
        documentTax = sale.contained(rules.taxPerItem ? sums.taxed() : sums.amount);
    if (sale.kind == TaxKind::Added) documentTax = rules.eInvoice ? tax : sale.lineTax(sums.amount);
    sale.taxLines(documentTax);
    // Has to follow the sums and line taxes: it blanks the class of taxable lines, by which a
    // taxable discount on exempt goods was recognised.
    if (rules.taxByClass()) sale.classifyLines();

    setTotals(header, sums, rules);
    header.set("tax2", sale.kind == TaxKind::Included ? sale.contained(sums.amount) : Decimal());

    StoredTax result;
    result.net = sums.amount - (sale.kind == TaxKind::Included ? documentTax : Decimal());
    // The header and lines are already filled by now, so the caller must look at the refusal
    // before storing them.
    if (!sale.invoiceAmounts()) result.refusal = "S 銷貨金額或折扣異常，請確認!";
    return result;
}
