#include "trade/void.h"
#include "trade/balances.h"
#include "trade/stock.h"

Row voidSale(Shop &shop, const QString &number, const VoidNote &note) {
    const QDateTime time = note.time.isValid() ? note.time : shop.clock.now();
    Row sale;
    shop.store.write([&] {
        sale = shop.store.find("outp", "tradeno", number);
        if (!sale) throw Refusal("S 查無此銷貨單據,請重新查詢");
        if (sale["outmark"].on()) throw Refusal("S 此單據已經作廢,不可重複作廢");
        requireNoReturns(shop.store, sale);
        postStock(shop.store, shop.settings, Document::Sale, sale, Posting::TakeBack);
        postBalances(shop, sale, -1);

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
    const Row returned =
        store.readOne("SELECT tradeno FROM outp WHERE mtradeno = ? AND outmark = 0", {sale["tradeno"]});
    if (returned) throw Refusal("S 此張銷貨已有退貨,請先刪除或作廢退貨單 " + returned["tradeno"].text());
}
