/*
 * Voids a stored sale and guards what a void or a return may do. voidSale reads, tests, reverses
 * and marks the sale in a single write, so that two stations can't void it twice. The day and time
 * functions keep a void from being dated before its sale. requireNoReturns and requireReturnable
 * watch the link in mtradeno from both ends, that of the sale and that of the return.
 */
#include "trade/stored_sale/void.h"
#include "core/format.h"
#include "trade/customers/balances.h"
#include "trade/goods/stock.h"
#include "trade/invoice/invoice_book.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/new_sale.h"

// A sale dated the 2nd at 23:40 and voided on the 1st at 23:50 gets the 2nd, 23:40. A sale time
// that can't be read counts as 0:00, which still keeps the day.
QDateTime timeOfVoid(const QDateTime &time, const Row &sale) {
    const QTime sold = QTime::fromString(sale["tradetime"].text().trimmed(), "H:mm");
    return std::max(time, QDateTime(sale["tradedate"].date(), sold.isValid() ? sold : QTime(0, 0)));
}

// Compares days only, so a void on the day of the sale passes at whatever hour.
void checkDayOfVoid(const Row &sale, QDate day) {
    if (day < sale["tradedate"].date()) throw Refusal("S 作廢日期不可早於發票日期,請檢查");
}

std::optional<QString> lateVoidQuestion(const Shop &shop, const Row &sale) {
    const InvoicePeriod period = InvoicePeriod::of(sale["tradedate"].date());
    // The last day of the period still counts as in time: if it ends on 30 April, the question
    // first comes on 1 May.
    if (sale["recpno"].isBlank() || presentBusinessDay(shop) <= period.last) return {};
    return QString("N發票 %1,金額 %2,是 %3~%4 開立的。那一期如果已經申報,就不能作廢,要改開折讓單。\n"
                   "是否仍要作廢?")
        .arg(invoiceText(sale), amountText(shop.settings, sale["tamount"].number()),
             InvoicePeriod::month(period.first), InvoicePeriod::month(period.last));
}

Row voidSale(Shop &shop, const QString &number, const VoidNote &note) {
    Row sale;
    shop.store.write([&] {
        sale = shop.store.find("outp", "tradeno", number);
        if (!sale) throw Refusal("S 查無此銷貨單據,請重新查詢");
        if (sale["outmark"].on()) throw Refusal("S 此單據已經作廢,不可重複作廢");
        requireNoReturns(shop.store, sale);
        // Must come before timeOfVoid, which would quietly raise a day that is too early to that
        // of the sale. The present time is not refused, only raised.
        if (note.time.isValid()) checkDayOfVoid(sale, note.time.date());
        const QDateTime time = timeOfVoid(note.time.isValid() ? note.time : shop.clock.now(), sale);
        postStock(shop.store, shop.settings, Document::Sale, sale, Posting::TakeBack);
        postBalances(shop, sale, -1);

        // The update needs the row as it was read and as it shall be. `sale` stays unmarked, and
        // that is the row the caller gets.
        Row voided = sale;
        voided.set("outmark", 1);
        voided.set("stmark", 1);
        voided.set("brecpdate", time.date());
        voided.set("btime", time.toString("HH:mm"));
        if (!note.reason.isEmpty()) voided.set("badrem", note.reason);
        shop.store.update("outp", sale, voided);
    });
    return sale;
}

void requireNoReturns(Store &store, const Row &sale) {
    // A return that was itself voided has outmark set and doesn't stand in the way.
    const Row returned =
        store.readOne("SELECT tradeno FROM outp WHERE mtradeno = ? AND outmark = 0", {sale["tradeno"]});
    if (returned) throw Refusal("S 此張銷貨已有退貨,請先刪除或作廢退貨單 " + returned["tradeno"].text());
}

void requireReturnable(Store &store, const Row &refund) {
    const Row sale = store.find("outp", "tradeno", refund["mtradeno"]);
    if (!sale || sale["outmark"].on() || sale["ctmno"] != refund["ctmno"])
        throw Refusal("S 原銷貨單 " + refund["mtradeno"].text() + " 已刪除、作廢或屬於其他客戶,請檢查");
    // Per goods number, adds what the sale sold to the negative quantities of its valid returns. 3
    // sold with returns of 2 and 1 gives 0 and passes; returns of 2 and 2 give -1 and are refused.
    // Goods that the sale never sold are below 0 at once. The test for a quantity above 0 applies
    // to the sale's own lines only.
    if (store.readOne("SELECT l.goodno FROM outp h CROSS JOIN opitem l USING (tradeno) "
                      "WHERE (h.tradeno = ?1 AND l.tradeqty > 0 OR h.mtradeno = ?1) AND h.outmark = 0 "
                      "GROUP BY l.goodno HAVING sum(l.tradeqty) < 0",
                      {sale["tradeno"]}))
        throw Refusal("S 退貨數大於可退貨的數量,請檢查");
}
