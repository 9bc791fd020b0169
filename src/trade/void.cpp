#include "trade/void.h"
#include "trade/balances.h"
#include "trade/stock.h"

void voidSale(Shop &shop, const QString &number, const VoidNote &note) {
    const QDateTime time = note.time.isValid() ? note.time : shop.clock.now();
    shop.store.write([&] {
        const Row sale = shop.store.find("outp", "tradeno", number);
        if (!sale) throw Refusal("S 查無此銷貨單據,請重新查詢");
        if (sale["outmark"].on()) throw Refusal("S 此單據已經作廢,不可重複作廢");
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
}
