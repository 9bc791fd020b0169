/*
 * Works out the tax of a sale and writes it into its header and lines. storeTax adds up the lines,
 * then lets a Calculation, which holds references to the caller's header and lines, tax the lines,
 * class them and fill the invoice amounts. The order matters: the sums come before any tax, and
 * classifyLines before invoiceAmounts, which reads the classes and prices it sets.
 */
#include "trade/tax.h"
#include <algorithm>

Decimal addedTax(const SaleSums &sums, TaxKind kind, Decimal rate, const SaleRules &rules) {
    // Included tax is already inside the amount, so nothing is added for it. With added tax at 5%,
    // 1000 gives 50; if tax goes per item and only 600 is taxable, it gives 30.
    if (kind != TaxKind::Added) return {};
    return Decimal::ratio(rules.taxPerItem ? sums.taxable : sums.amount, rate, 100, rules.amountDecimals);
}

namespace {
/// The tax classes of lines (dtype). Taxable lines have none.
const QString exempt = QStringLiteral("TN"), zeroRated = QStringLiteral("TZ");

// Kind, rate and buyer are read from the header when this is built; later changes to the header
// don't reach them. `sums` starts at zero and must be filled before the methods that use it.
struct Calculation {
    Row &header;
    std::vector<SaleLine> &lines;
    const SaleRules &rules;
    TaxKind kind = TaxKind(header["taxmark"].integer());
    Decimal rate = header["taxrate"].number();
    bool business = !header["idno"].isBlank(); ///< the buyer has a tax id
    SaleSums sums = {};

    /// A tax-included amount without its tax.
    Decimal net(Decimal gross, int decimals) const {
        // At 5%, 105 gives 100.
        return Decimal::ratio(gross, 100, 100 + rate, decimals);
    }
    // Taken as the difference, so that net and tax always add up to the gross amount: 99 at 5%
    // without decimals is 94 and 5.
    Decimal contained(Decimal gross) const { return gross - net(gross, rules.amountDecimals); }

    Decimal lineTax(Decimal amount) const {
        if (kind == TaxKind::Included) return Decimal::ratio(amount, rate, 100 + rate, rules.amountDecimals);
        if (kind == TaxKind::Added) return Decimal::ratio(amount, rate, 100, rules.amountDecimals);
        return {};
    }

    /// Gives each line its tax. What rounding leaves over goes to the first line that has an amount.
    void taxLines(Decimal documentTax) {
        // documentTax is lowered by each line's tax, so the rounding difference is what remains.
        // Three lines of 33 with 5% added and no decimals get 2 each, while the whole 99 bears 5:
        // -1 remains, and the first line ends with 1.
        for (SaleLine &line : lines) {
            const Decimal tax = lineTax(line.amount(rules));
            line.set("taxamt", tax);
            line.set("taxrate", rate);
            documentTax -= tax;
        }
        const auto first = std::ranges::find_if(
            lines, [](const SaleLine &line) { return !line.quantity().isZero() && !line.price().isZero(); });
        // If every line has a zero quantity or price, there is none to bear the remainder and it
        // is dropped.
        if (first != lines.end()) first->set("taxamt", (*first)["taxamt"].number() + documentTax);
    }

    void classifyLines() {
        for (SaleLine &line : lines) {
            const bool taxable = !line.goods.taxFree && !line.goods.zeroRated;
            // Only a business buyer sees prices without the tax they include. For everyone else,
            // and for goods that aren't taxable, tax2price is the price itself.
            const bool showsNet = taxable && kind == TaxKind::Included && business;
            line.set("stax", line.goods.levy);
            line.set("tax2price", showsNet ? net(line.price(), rules.netPriceDecimals) : line.price());
            // Zero-rated wins where goods are marked as both. On an e-invoice, a zero-rated sale
            // then overrides the class of each line, exempt ones included.
            line.set("dtype", line.goods.zeroRated ? zeroRated : line.goods.taxFree ? exempt : QString());
            if (rules.eInvoice && kind == TaxKind::Zero) line.set("dtype", zeroRated);
        }
    }

    /// What the e-invoice says of the lines of one class.
    Decimal invoiced(const QString &taxClass) const {
        // Rounded once at the end, not per line. An empty class selects the taxable lines, and
        // discounts lower the class they belong to.
        Decimal sum;
        for (const SaleLine &line : lines)
            if (line["dtype"].text() == taxClass) sum += line["tax2price"].number() * line.quantity();
        return sum.rounded(rules.amountDecimals);
    }

    Decimal invoiceTax() const {
        // Goes by the taxable goods even where addedTax goes by the whole amount.
        if (kind == TaxKind::Added) return Decimal::ratio(sums.taxable, rate, 100, rules.amountDecimals);
        if (kind != TaxKind::Included || !business) return {};
        Decimal net;
        // Lines of all classes are summed: untaxed ones count at their full price and cancel out
        // against the amount. For a single taxable line of 105 at 5%, the net is 100 and the tax
        // 5.
        for (const SaleLine &line : lines) net += line["tax2price"].number() * line.quantity();
        return sums.amount - net.rounded(rules.amountDecimals);
    }

    /// False when discounts are larger than the goods of their tax class.
    bool invoiceAmounts() {
        std::array<Decimal, 3> amounts;
        if (rules.eInvoice) {
            amounts = {invoiced({}), invoiced(exempt), invoiced(zeroRated)};
            if (kind == TaxKind::Included && !business) {
                // A consumer's invoice adds up to what was paid, so rounding goes where it fits.
                const Decimal rest = sums.amount - amounts[0] - amounts[1] - amounts[2];
                // The rest may be negative and must not push a class below 0. With 0 taxable, 50
                // exempt and a rest of -1, the exempt amount becomes 49. The last class is not
                // tested: it takes the rest when the first two can't.
                const auto fits = [&](Decimal amount) { return amount + rest >= 0; };
                *std::find_if(amounts.begin(), amounts.end() - 1, fits) += rest;
            }
            header.set("tax3", invoiceTax());
        } else {
            header.set("tax3", Decimal());
        }
        // Without e-invoices these are three zeros, and the result is true.
        header.set("saleamo", amounts[0]);
        header.set("freeamo", amounts[1]);
        header.set("zeroamo", amounts[2]);
        return std::ranges::all_of(amounts, [](Decimal amount) { return amount >= 0; });
    }
};
}

// Header and lines are changed even when the result carries a refusal, so the caller has to look
// at it before using them.
StoredTax storeTax(Row &header, std::vector<SaleLine> &lines, const SaleRules &rules) {
    Calculation sale{header, lines, rules};
    for (const SaleLine &line : lines) sale.sums += line.sums(rules);
    const SaleSums &sums = sale.sums;

    // The lines share the tax of the whole amount, also where only some goods are taxed.
    Decimal documentTax;
    if (sale.kind == TaxKind::Included)
        documentTax = sale.contained(rules.taxPerItem ? sums.taxable : sums.amount);
    if (sale.kind == TaxKind::Added) documentTax = sale.lineTax(sums.amount);
    sale.taxLines(documentTax);
    // taxLines doesn't depend on the classes, but invoiceAmounts below does. With both settings
    // off, the lines keep the classes they had.
    if (rules.taxPerItem || rules.eInvoice) sale.classifyLines();

    const Decimal tax = addedTax(sums, sale.kind, sale.rate, rules);
    header.set("amount", sums.amount);
    header.set("tax", tax);
    // Only added tax raises the total. Included tax is noted in tax2 but is part of the amount
    // already.
    header.set("tamount", sums.amount + tax);
    header.set("tax2", sale.kind == TaxKind::Included ? sale.contained(sums.amount) : Decimal());
    header.set("taxamount", rules.taxPerItem ? sums.taxable : sums.amount);
    header.set("taxamount0", rules.taxPerItem ? sums.zeroRated : Decimal());

    StoredTax result;
    // With added tax the amount is net as it stands. With included tax, 105 at 5% leaves 100.
    result.net = sums.amount - (sale.kind == TaxKind::Included ? documentTax : Decimal());
    if (!sale.invoiceAmounts()) result.refusal = "S 銷貨金額或折扣異常，請確認!";
    return result;
}
