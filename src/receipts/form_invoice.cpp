/*
 * Prepares a sale for preprinted invoice forms and prints it. An InvoicePlan decides the number of
 * pages, the lines on each and whether one summary line stands for all goods; Amounts decides
 * whether tax is taken out of the prices. From both, FormInvoice builds rows that fill whole
 * pages, and the values for the rest of the form. printOnForms() then sends them to a report,
 * whose rows are squeezed to fit, or to a script at a serial port.
 */
#include "receipts/form_invoice.h"
#include "core/format.h"
#include "core/hidden_fields.h"
#include "devices/invoice_printer.h"
#include "framework/paper/layout_file.h"
#include "framework/paper/report_print.h"
#include "receipts/receipt_script.h"
#include "store/rows.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/sale_customer.h"
#include "trade/sale/tax.h"
#include <QPrinter>

namespace {
// The net amount and tax as the form shows them. By default they are the sale's own. Only when
// prices include tax and the invoice has to name it is the tax moved out of the net: if an amount
// of 105 contains 5, net becomes 100 and tax 5, and their sum stays 105. The flag tells itemsOf()
// and valuesOf() to treat the lines and the price decimals the same way.
struct Amounts {
    Decimal net, tax;
    bool tookTaxOut = false; ///< of prices that include it

    Amounts(const Settings &settings, const SalePaper &paper)
        : net(paper.sale["amount"].number())
        , tax(paper.sale["tax"].number()) {
        // A business deducts the tax that its invoice names.
        const bool listed = paper.sale["taxlist"].on() || !paper.sale["idno"].isBlank();
        if (taxKindOf(paper.sale) != TaxKind::Included || !listed) return;
        tax = containedTax(taxableOf(paper.sale), paper.sale["taxrate"].number(),
                           settings.number(Setting::sys_amount_decimals));
        net -= tax;
        tookTaxOut = true;
    }
};

Rows itemsOf(Shop &shop, const SalePaper &paper, const InvoicePlan &plan, const Amounts &amounts) {
    const Row blank = blankLike(shop.store.blank("opitem"));
    Rows items;
    if (plan.summary) {
        // The summary is a single piece whose price equals its amount, so quantity times price
        // still gives the net.
        Row &item = items.emplace_back(blank);
        item.set("goodno", shop.settings.text(Setting::inv_total_goods));
        item.set("goodname2", summaryName(shop));
        item.set("tradeqty", Decimal(1));
        item.set("saleprice", amounts.net);
        item.set("gamount", amounts.net);
    } else {
        const Decimal rate = paper.sale["taxrate"].number();
        for (const Row &line : paper.lines) {
            Row &item = items.emplace_back(blank);
            item.take(line);
            item.set("goodname2", nameOnInvoice(line));
            item.set("gamount", lineAmount(shop.settings, line));
            // Only lines with a blank dtype, the taxable ones, have tax in their unit price; the
            // others keep their price as it is.
            if (amounts.tookTaxOut && line["dtype"].isBlank())
                item.set("saleprice",
                         withoutTax(line["saleprice"].number(), rate, invoicePriceDecimals(shop.settings)));
        }
        // Takes all the lines together with the sale, and runs before the filler rows are added,
        // so it sees goods only.
        if (amounts.tookTaxOut)
            takeTaxOut(items, "gamount", paper.sale, shop.settings.number(Setting::sys_amount_decimals));
    }
    const size_t filled = items.size();
    // Fills the last page with blank rows. With 13 items on 2 pages of 10 lines there are 20 rows,
    // and the row after the last item says that the rest is blank. When the items fill the pages
    // exactly, there is no such row. The plan must have room for all items, since resize() would
    // cut off the surplus.
    items.resize(size_t(plan.pages() * plan.linesPerPage), blank);
    if (filled < items.size()) items[filled].set("goodname2", "--- 以下空白 ---");
    return items;
}

// Gathers what the form shows outside its rows. The total ntamount and its wording ccapprice are
// both computed from the net and tax printed here, so these agree with each other; lntamount is
// the sale's stored total.
Row valuesOf(Shop &shop, const SalePaper &paper, const InvoicePlan &plan, const Amounts &amounts) {
    const Settings &settings = shop.settings;
    const Row &sale = paper.sale;
    const Row &company = paper.seller;
    const Row values{{"lnpagecount", plan.pages()},
                     {"ntotpage", plan.pages()},
                     {"lnspace", plan.linesPerPage},
                     {"lntaxmark", sale["taxmark"]},
                     {"ntaxmark", sale["taxmark"]},
                     {"lctaxmark", taxKindName(taxKindOf(sale))},
                     {"namount", amounts.net},
                     {"ntax", amounts.tax},
                     {"ntamount", amounts.net + amounts.tax},
                     {"lntamount", sale["tamount"]},
                     {"ntaxrate", sale["taxrate"]},
                     {"lntaxrate_temp", sale["taxrate"]},
                     {"ccapprice", capprice(amounts.net + amounts.tax)},
                     {"ctradeno", sale["tradeno"]},
                     {"dtradedate", dateText(settings, sale["tradedate"].date())},
                     {"crecpno", sale["recpno"]},
                     {"cctmno", sale["ctmno"]},
                     {"cctmname", buyersName(paper.customer, sale)},
                     {"caddresss", sale["addresss"]},
                     {"cidno", sale["idno"]},
                     {"csalesno", sale["salesno"]},
                     {"csalesname", paper.cashier["salesname"]},
                     {"csendtype", sale["sendtype"]},
                     {"cremark", sale["remark"]},
                     {"cremark2", sale["remark2"]},
                     {"lctitleno", company["titleno"]},
                     {"lctitlename", company["titlename"]},
                     {"lctaddresss", company["addresss"]},
                     {"lcttel1", company["tel1"]},
                     {"lctidno", company["idno"]},
                     {"lncashpay", sale["cashpay"]},
                     {"lncrdpay", sale["crdpay"]},
                     {"lccrdno", sale["crdno"]},
                     {"clastcno", paper.cardDigits()},
                     {"lccurtype", settings.text(Setting::sys_home_currency)},
                     {"careano", ""},
                     {"nportno", roll::port(settings)}};
    Row decimals = decimalValues(settings);
    // Prices with their tax taken out were computed to the invoice's own number of decimals, so
    // they have to be shown with as many.
    if (amounts.tookTaxOut) decimals.set("cpridec", invoicePriceDecimals(settings));
    return joined(values, decimals);
}

/// The layout with its rows and their fonts scaled down to this part of their height.
ReportLayout withLowerRows(ReportLayout layout, double part) {
    // Height, position and font shrink by the same part, so the items keep their arrangement
    // within the row. Only the detail band changes; the other bands of the layout keep their size.
    layout.detail.height *= part;
    for (ReportItem &item : layout.detail.items) {
        item.place.moveTop(item.place.top() * part);
        item.place.setHeight(item.place.height() * part);
        // An item without a size of its own uses the layout's, which has to be put in before
        // scaling: at half height, an item of size 0 in a layout of size 12 gets 6, where 0 would
        // stay 0.
        item.size = (item.size > 0 ? item.size : layout.size) * part;
    }
    return layout;
}

/// Forms bear their numbers already: a page that ran over would put every later invoice on the wrong one. So
/// the pages are counted first, and the rows move closer until each page fits its form.
ReportLayout fittedLayout(const Shop &shop, const FormInvoice &invoice) {
    const ReportLayout layout = layoutNamed(shop, "rprecps");
    // Tries at most thirteen heights, from 100 down to 40 percent, and takes the first that fits,
    // which is the largest. Each trial scales the original layout, not the one before, so the
    // reductions don't add up.
    for (int percent = 100; percent >= 40; percent -= 5) {
        Report trial(withLowerRows(layout, percent / 100.0), invoice.lines, invoice.values,
                     shop.folder.path());
        trial.finish();
        if (trial.pages() <= invoice.values["lnpagecount"].integer()) return trial.layout();
    }
    return layout;
}
}

// A plan without pages leaves the lines empty, which printOnForms() takes as nothing to print.
FormInvoice::FormInvoice(Shop &shop, const SalePaper &paper) {
    const InvoicePlan plan(shop.settings, InvoiceOutput::Form, taxKindOf(paper.sale),
                           int(paper.lines.size()));
    if (plan.pages() == 0) return;
    const Amounts amounts(shop.settings, paper);
    const QStringList numbers = invoiceNumbersOf(paper.sale);

    lines = itemsOf(shop, paper, plan, amounts);
    addFields(lines, {"npage", "cpagerecpno"});
    for (int at = 0; at < int(lines.size()); ++at) {
        Row &line = lines[size_t(at)];
        // Division of whole numbers gives the page: with 10 lines per page, row 13 (counted from
        // 0) is on page 2 and gets the second number. A page beyond the list of numbers gets an
        // empty text.
        line.set("npage", at / plan.linesPerPage + 1);
        line.set("cpagerecpno", numbers.value(at / plan.linesPerPage));
        makePrintable(line);
    }

    Names names;
    // Each page's number also goes into a value of its own, crecpno1, crecpno2 and so on, beside
    // crecpno, which holds the sale's recpno.
    for (int page = 1; page <= plan.pages(); ++page) names.push_back("crecpno" + std::to_string(page));
    values = joined(valuesOf(shop, paper, plan, amounts), blankRow(names));
    for (int page = 0; page < plan.pages(); ++page) values.set(names[size_t(page)], numbers.value(page));
    makePrintable(values);
}

void printOnForms(Shop &shop, const FormInvoice &invoice) {
    const Settings &settings = shop.settings;
    if (invoice.lines.empty()) return;
    // The setting '0' means a printer reached through the report; any other value sends the rows
    // and values to the script at the serial port.
    if (!settings.is(Setting::inv_std_connection, '0'))
        return printWithScript(shop, "udf_recppr3", "udf_recppr3",
                               *shop.devices.openPort(roll::port(settings), {}), invoice.lines,
                               invoice.values);
    // Hidden fields are removed for the report. The function works on a list of rows, so the
    // single row of values is wrapped in one and taken out again.
    Report report(fittedLayout(shop, invoice), withoutHiddenFields(shop, invoice.lines),
                  withoutHiddenFields(shop, {invoice.values}).front(), shop.folder.path());
    printReport(report, *shop.devices.openPrinter(settings.text(Setting::inv_printer_name),
                                                  invoice.values["crecpno"].text()));
}
