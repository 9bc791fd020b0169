/*
 * Takes a sale from the checkout to its stored rows. recordOf and planOf turn the Sale into a
 * record and an invoice plan, and refusalOf judges both: once when the checkout asks, and again
 * inside the write of saveSale, since the shop may have changed in between. There the order is
 * numbers, points, rows: takeNumbers completes the header that settlePoints and store then work
 * on, all of them sharing one StoredSale. The log is written outside that write.
 */
#include "trade/stored_sale/save.h"
#include "core/change_log.h"
#include "core/numbers.h"
#include "trade/customers/balances.h"
#include "trade/goods/goods_code.h"
#include "trade/goods/serials.h"
#include "trade/goods/stock.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/sale_record.h"

namespace {
// The question at the checkout, the page count and the save all build their plan here, so the same
// sale gives the same pages in each. The cashier's wish counts only for a header that isInvoiced
// accepts.
InvoicePlan planOf(const Settings &settings, const SaleRecord &record, bool invoiceWanted) {
    return InvoicePlan(settings, invoiceOutput(settings, invoiceWanted && isInvoiced(record.header)),
                       taxKindOf(record.header), int(record.lines.size()));
}

/// A unit may have been sold since it was scanned: by another till, or while this sale was on hold.
std::optional<QString> serialRefusal(Shop &shop, const SaleRecord &record) {
    if (!sellsBySerial(shop.settings)) return {};
    for (const SaleLine &line : record.lines) {
        // A piece taken back within the sale has a quantity below 0. It is expected to be sold
        // already, so it must not be refused for that.
        if (line["sno"].isBlank() || line.quantity() <= 0) continue;
        // A serial number without a record in pdsn is let through: there is no unit to ask about,
        // and `sold` stays empty.
        const Row unit = shop.store.find("pdsn", "sno", line["sno"]);
        const auto sold = unit ? soldAlready(shop.store, unit) : std::nullopt;
        if (sold) return *sold + '\n' + line.name() + ' ' + line["sno"].text();
    }
    return {};
}

/// Why the invoice could never be reported. A business number may come from the customer's record, as typed.
std::optional<QString> reportRefusal(const SaleRecord &record) {
    if (record.lines.size() > mostInvoiceLines)
        return QString("S 電子發票的明細不可超過 %1 筆,請分次結帳").arg(mostInvoiceLines);
    // Zero-rated sales have no tax to lose, so they alone may lack a rate.
    if (taxKindOf(record.header) != TaxKind::Zero && record.header["taxrate"].isBlank())
        return "S 尚未設定稅率,發票會漏列稅金。請按「保留」存下這筆,到「前檯參數」的「前檯設定」填「稅率」,"
               "再取回結帳";
    // Only spaces are dropped and the rest is counted, not tested for being digits. "1234 5678"
    // counts as 8 and passes, 7 or 11 characters are refused, and 0 stands for a buyer without a
    // number.
    const qsizetype digits = record.header["idno"].text().remove(u' ').size();
    if (digits > 0 && (digits < 8 || digits > 10)) return "S 買方統編的位數不符,請按「統編」更正";
    return {};
}

/// All that speaks against storing this record, besides the numbers that are left in the invoice book.
std::optional<QString> refusalOf(Shop &shop, const SaleRecord &record, const InvoicePlan &plan) {
    const Settings &settings = shop.settings;
    // The first objection found is the one the user sees, so what recordOf found wrong goes before
    // the tests that rely on a usable record.
    if (!record.refusal.isEmpty()) return record.refusal;
    if (record.lines.empty()) return "S 無消費明細,故不可結帳";
    if (plan.summary && settings.on(Setting::tax_per_item)) return "S 採發票總目列印,不可使用貨品稅金計算";
    if (const auto sold = serialRefusal(shop, record)) return sold;
    // A sale that takes no invoice page is not reported, so its rate and business number don't
    // matter here.
    if (settings.on(Setting::einv_enabled) && plan.pages() > 0)
        if (const auto problem = reportRefusal(record)) return problem;
    if (plan.output == InvoiceOutput::NotSetUp) return "S 未設定發票的列印方式,請檢查前台設定";
    if (plan.output == InvoiceOutput::Proof) {
        if (settings.text(Setting::einv_printer).isEmpty())
            return "S 採用電子發票列印需設定輸出印表機,請檢查!";
        if (proofKey(settings).isEmpty()) return "S 未設定電子發票的 QR code 金鑰(32 位),請檢查!";
    }
    // An automatic number is not drawn until takeNumbers, so there is nothing to test yet. A typed
    // one is looked up in outp; during the save this happens in the same write as the insert.
    if (!numberIsTyped(settings, Document::Sale)) return {};
    const QString number = record.header["tradeno"].text();
    if (number.isEmpty()) return "S 帳單單號未輸入";
    if (shop.store.find("outp", "tradeno", number)) return "S 此編號已存在檔內";
    return {};
}

// Has to run before settlePoints and store, which pass the document number on to the lines and the
// serial records.
void takeNumbers(Shop &shop, StoredSale &sale) {
    const QDate day = sale.header["tradedate"].date();
    if (!numberIsTyped(shop.settings, Document::Sale))
        sale.header.set("tradeno", takeNumber(shop.store, shop.settings, Document::Sale, day));
    // Without pages, recpno and rem stay as the record had them.
    const int pages = sale.invoice.pages();
    if (pages == 0) return;
    sale.invoiceNumbers = InvoiceBooks(shop).take(sale.invoice.kind, day, pages);
    // The header has room for one number only. Of three pages it keeps the third, and rem gets the
    // plan's list of all three.
    sale.header.set("recpno", sale.invoiceNumbers.last());
    sale.header.set("rem", sale.invoice.list(sale.invoiceNumbers));
}

/// The sold pieces now belong to the customer.
void markSerialNumbers(Shop &shop, const StoredSale &sale) {
    const Settings &settings = shop.settings;
    if (!sellsBySerial(settings)) return;
    // The warranty runs from the calendar day of the clock, not from the sale's tradedate. With 30
    // days, a piece sold on 1 March is covered until 31 March.
    const QDate today = shop.clock.today(),
                warrantyEnd = today.addDays(settings.number(Setting::goods_warranty_days));
    // Where several records share a serial number, only the one with the lowest id is changed.
    // Where none has it, the inner SELECT gives NULL and nothing is updated.
    for (const Row &line : sale.lines)
        if (!line["sno"].isBlank())
            shop.store.execute(
                "UPDATE pdsn SET ctmno=?, otradeno=?, outdate=?, wddate=? "
                "WHERE id=(SELECT min(id) FROM pdsn WHERE sno=?)",
                {sale.header["ctmno"], sale.header["tradeno"], today, warrantyEnd, line["sno"]});
}

/// The balance is tested here, under the write lock, so that two tills can't spend the same points on goods.
void settlePoints(Shop &shop, const Sale &sale, StoredSale &stored, const PointsScript &script) {
    // countPoints comes first because it fills in the header that testPoints then judges. A
    // Refusal from here undoes the numbers already taken, as all of it is one write.
    countPoints(shop, sale, stored.header);
    stored.warnings << testPoints(shop, stored.header);
    stored.warnings << earnByScript(shop, stored.header, stored.lines, script);
    // Steps without anything to say leave an empty text in the list, and the cashier should not
    // get an empty message.
    stored.warnings.removeAll(QString());
}

// markBalances must precede the insert, or its marks would be missing from the stored header. The
// +1 books the balances; voidSale books the same header with -1.
void store(Shop &shop, StoredSale &sale) {
    Store &store = shop.store;
    markBalances(shop.settings, sale.header);
    store.insert("outp", sale.header);
    postBalances(shop, sale.header, +1);
    for (Row &line : sale.lines) {
        // The lines get their number only now, since takeNumbers may just have drawn it.
        line.set("tradeno", sale.header["tradeno"]);
        store.insert("opitem", line);
    }
    postStock(store, shop.settings, Document::Sale, sale.header, sale.lines, Posting::Apply);
    markSerialNumbers(shop, sale);
}

// The rehearsal of a save: it asks the invoice book and the number series without taking from
// them. Only a Refusal becomes a text for the user; other exceptions pass through.
std::optional<QString> refusalOf(Shop &shop, const Sale &sale, bool invoiceWanted) {
    const SaleRecord record = recordOf(shop, sale);
    const InvoicePlan plan = planOf(shop.settings, record, invoiceWanted);
    if (const auto problem = refusalOf(shop, record, plan)) return problem;
    const QDate day = businessDay(shop.settings, shop.clock.now());
    if (plan.pages() > 0)
        if (const auto problem = InvoiceBooks(shop).refusal(plan.kind, day, plan.pages())) return problem;
    try {
        // The result is dropped. The call is made for the Refusal that it throws when no number
        // can be given.
        peekNumber(shop.store, shop.settings, Document::Sale, day);
        // Points that are redeemed at the payment can still be changed there.
        if (shop.settings.is(Setting::pts_redeem_mode, '2')) {
            // A copy, because countPoints writes to the header and the record is only being
            // examined. Warnings of testPoints are ignored here; settlePoints collects them at the
            // save.
            Row header = record.header;
            countPoints(shop, sale, header);
            testPoints(shop, header);
        }
    } catch (const Refusal &refusal) {
        return refusal.text();
    }
    return {};
}
}

std::optional<QString> saleRefusal(Shop &shop, const Sale &sale, bool invoiceWanted) {
    std::optional<QString> refusal;
    shop.store.readTogether([&] { refusal = refusalOf(shop, sale, invoiceWanted); });
    return refusal;
}

// Counts as if the cashier had chosen to print, so a sale saved without that wish may take fewer.
int invoicePages(Shop &shop, const Sale &sale) {
    return planOf(shop.settings, recordOf(shop, sale), true).pages();
}

StoredSale saveSale(Shop &shop, const Sale &sale, bool invoiceWanted, const PointsScript &script) {
    // `log` captures this by reference: a failed save is logged under the number as typed, a
    // successful one under the number assigned further down.
    QString number = sale["tradeno"].text();
    const auto log = [&](const QString &action, const QString &detail = {}) {
        shop.log.insert("前台收銀管理系統", number, "savebtn", action, detail);
    };
    StoredSale stored;
    try {
        shop.store.write([&] {
            // Built afresh from the sale inside the write, so nothing found by an earlier
            // saleRefusal is relied on.
            SaleRecord record = recordOf(shop, sale);
            const InvoicePlan plan = planOf(shop.settings, record, invoiceWanted);
            if (const auto problem = refusalOf(shop, record, plan)) throw Refusal(*problem);
            // Another station may have spent the customer's prepayments or deleted the customer since the
            // payment was entered.
            if (const auto problem = paymentRefusal(shop, record.header)) throw Refusal(*problem);
            // The header is moved out of the record here, so from this line on only
            // `stored.header` may be read. The lines are still in the record and follow next.
            stored = {std::move(record.header), {}, plan, {}};
            for (const SaleLine &line : record.lines) stored.lines.push_back(line.row());
            takeNumbers(shop, stored);
            settlePoints(shop, sale, stored, script);
            store(shop, stored);
        });
    } catch (const Refusal &) {
        // Logged after the write has ended, so that undoing the sale doesn't undo the entry.
        // Exceptions other than a Refusal also get a REVERT entry.
        log("存檔開始");
        throw;
    } catch (...) {
        log("存檔開始");
        log("REVERT");
        throw;
    }
    // The steps are logged afterwards, under the number that the sale really got.
    number = stored.header["tradeno"].text();
    log("存檔開始");
    // A fixed list, written in one go once the sale is stored. Only the first and last step carry
    // the cash paid.
    for (const QString step : {"0", "1", "2", "2.0", "2.1", "2.2", "2.3", "2.4", "2.5", "3", "4"})
        log("存檔進行中_" + step, step == "0" || step == "4" ? sale["cashpay"].number().text(0) : QString());
    log("COMMIT");
    return stored;
}
