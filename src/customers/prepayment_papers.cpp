/*
 * Prints the two papers of a stored prepayment. The receipt is a report laid out from the row and
 * named values. The invoice treats the prepayment as a sale of one line, built by paperOf, and
 * goes to the roll or to a form as the settings say. Both hand a print job to printPaper, together
 * with the caller's function that decides about another try.
 */
#include "customers/prepayment_papers.h"
#include "core/format.h"
#include "core/lookup.h"
#include "devices/invoice_printer.h"
#include "framework/printing/report_output.h"
#include "receipts/form_invoice.h"
#include "receipts/roll_invoice.h"
#include "trade/customers/prepayment.h"
#include "trade/sale/new_sale.h"
#include <QPrinter>

namespace {
QString itemName(const Settings &settings) {
    // Without the fallback, an empty setting would leave the invoice line without a name.
    const QString name = settings.text(Setting::pre_invoice_item_name);
    return name.isEmpty() ? "預收款" : name;
}

/// The prepayment as a sale of one line, without tax.
SalePaper paperOf(Shop &shop, const Row &prepayment) {
    const Value &cash = prepayment["taxamount"];
    Row sale = shop.store.blank("outp"), line = shop.store.blank("opitem");
    // The prepayment's own columns go in first, then those a sale keeps under other names: cashino
    // becomes tradeno, datadate becomes tradedate and ctmidno becomes idno.
    sale.take(prepayment);
    sale.take({{"tradeno", prepayment["cashino"]},
               {"tradedate", prepayment["datadate"]},
               {"idno", prepayment["ctmidno"]},
               {"taxmark", int(TaxKind::Included)},
               {"amount", cash},
               {"tamount", cash}});
    // With a quantity of one, the price of the line equals the total of the sale.
    line.take({{"goodname2", itemName(shop.settings)}, {"tradeqty", Decimal(1)}, {"saleprice", cash}});
    return SalePaper::of(shop, sale, {line});
}

void printOnRoll(Shop &shop, const SalePaper &paper) {
    const SaleRules rules = SaleRules::from(shop.settings);
    const Row &sale = paper.sale;
    const Decimal cash = sale["tamount"].number();
    const QString amount = cash.text(rules.amountDecimals);
    QStringList lines = rollHead(sale, 0, 1);
    // Price, quantity and total each follow their own number of decimals. Cash of 500 with two
    // decimals for prices and none for the others gives "$500.00*1" with "500TX", then the total
    // "$500".
    lines << itemName(shop.settings)
          << rollLine('$' + cash.text(rules.priceDecimals) + '*' + Decimal(1).text(rules.quantityDecimals),
                      amount + "TX")
          << rollLine("合計:", '$' + amount);
    roll::print(shop, {.seller = paper.seller, .pages = {lines}, .feeds = false});
}

void printOnForm(Shop &shop, const SalePaper &paper, const Row &prepayment) {
    const Row &seller = paper.seller, &book = paper.book;
    const TaxKind tax = defaultTaxKind(shop.settings);
    // Comes first, because the lines and values it sets up are then replaced or extended below.
    FormInvoice invoice(shop, paper);
    // Where the settings put one line of set goods on every invoice, a prepayment still bears its own name.
    invoice.lines.front().take({{"goodno", ""}, {"goodname2", printable(itemName(shop.settings))}});
    // The paper was built as tax included; the form shows the shop's default tax kind instead.
    invoice.values.take({{"lntaxmark", int(tax)}, {"ntaxmark", int(tax)}, {"lctaxmark", taxKindName(tax)}});
    invoice.values = joined(invoice.values, {{"ctradetime", prepayment["tradetime"]},
                                             {"ncashpay", prepayment["cashpay"]},
                                             {"npreamt", prepayment["preamt"]},
                                             {"ntaxamount", prepayment["taxamount"]},
                                             {"ctitleno", seller["titleno"]},
                                             {"cnowtitlename", seller["titlename"]},
                                             {"cnowidno", seller["idno"]},
                                             {"cnowaddresss", seller["addresss"]},
                                             {"cnowtel1", seller["tel1"]},
                                             {"nchkrpno", seller["chkrpno"]},
                                             {"nrecpform", seller["recpform"]},
                                             {"nrfixmark", book["rfixmark"]}});
    // The names are std::string so that adding 'c' joins text, making rphead3 into crphead3; on a
    // plain char pointer it would move the pointer. The joined string lives until the statement
    // ends, which covers the call that uses it.
    for (const std::string field : {"brecpmoth", "erecpmoth", "rphead3", "rphead2", "init3", "init2",
                                    "final3", "final2", "nowcount3", "nowcount2"})
        invoice.values = joined(invoice.values, {{('c' + field).c_str(), book[field]}});
    printOnForms(shop, invoice);
}
}

Row receiptValues(Store &store, const Row &prepayment) {
    // The customer is read at the time of printing, so a receipt printed again later can show
    // another balance. A customer who is not found gives a blank record rather than an error.
    const Row customer = recordOrBlank(store, "ctm", "ctmno", prepayment["ctmno"]);
    return {{"lccashino", prepayment["cashino"]},       {"lddatadate", prepayment["datadate"]},
            {"lctradetime", prepayment["tradetime"]},   {"lcctmno", prepayment["ctmno"]},
            {"lcctmname", customer["ctmname"]},         {"lctel1", customer["tel1"]},
            {"lcmobtel", customer["mobtel"]},           {"lncashpay", prepayment["cashpay"]},
            {"lnsubpay", prepayment["subpay"]},         {"lnpreamt", prepayment["preamt"]},
            {"lncprepay", customer["prepay"].number()}, {"lcrecpno", prepayment["recpno"]},
            {"lcschno", prepayment["schno"]},           {"lcsalesno", prepayment["salesno"]},
            {"lcremark", prepayment["remark"]}};
}

DeviceResult printPrepaymentReceipt(Shop &shop, const Row &prepayment, const TryAgain &again) {
    const QString number = prepayment["cashino"].text();
    // The report is built inside the job, so another try reads the customer and lays out the
    // receipt again.
    const auto print = [&] {
        const auto report = makeReport(
            shop,
            {.layout = "rppreout", .rows = {prepayment}, .values = receiptValues(shop.store, prepayment)});
        printReport(*report, *shop.devices.openPrinter({}, number));
    };
    return printPaper("收據 " + number, print, again);
}

DeviceResult printPrepaymentInvoice(Shop &shop, const Row &prepayment, const Row &book,
                                    const TryAgain &again) {
    const InvoiceOutput output = prepaymentOutput(shop.settings);
    // Where the settings provide for no invoice, this counts as not wanted and not as a failure.
    if (output == InvoiceOutput::None) return DeviceResult::notWanted();
    SalePaper paper = paperOf(shop, prepayment);
    // SalePaper::of is not given the book, so the caller's is set here, before the job runs;
    // printOnForm takes the number ranges and counts from it.
    paper.book = book;
    const auto print = [&] {
        // None has been ruled out above, so whatever is not the roll goes to a form. The paper was
        // built outside the job, and another try prints the same one.
        output == InvoiceOutput::Roll ? printOnRoll(shop, paper) : printOnForm(shop, paper, prepayment);
    };
    return printPaper("發票 " + prepayment["recpno"].text(), print, again);
}
