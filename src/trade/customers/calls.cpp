#include "trade/customers/calls.h"
#include "core/numbers.h"

Call identifyCall(Store &store, const QString &telephone) {
    if (telephone.isEmpty()) return {}; // the caller withholds the number
    const Row customer = store.readOne(
        "SELECT * FROM ctm WHERE instr(replace(tel1, '-', ''), ?) OR instr(replace(mobtel, '-', ''), ?) "
        "ORDER BY ctmno, id LIMIT 1",
        {telephone, telephone});
    return {telephone, customer, {}};
}

void recordCall(Store &store, const Settings &settings, const QDateTime &now, Call &call) {
    if (numberIsTyped(settings, Document::Call)) return;
    Row event = store.blank("svevent");
    event.set("tradedate", now.date());
    event.set("tradetime", now.toString("HH:mm"));
    event.set("tel", call.telephone);
    event.set("askmemo", "未接來電");
    if (call.customer) {
        event.set("ctmno", call.customer["ctmno"]);
        event.set("ctmname", call.customer["ctmname"]);
        event.set("address", call.customer["addressc"]);
    }
    store.write([&] {
        event.set("tradeno", takeNumber(store, settings, Document::Call, now.date()));
        store.insert("svevent", event);
    });
    call.record = event["tradeno"].text();
}

void answerCall(const Shop &shop, const Call &call, const QString &cashier) {
    if (call.record.isEmpty()) return;
    shop.store.write([&] {
        shop.store.execute("UPDATE svevent SET salesno=?, svokdate=?, askmemo='已接來電' WHERE tradeno=?",
                           {cashier, shop.clock.today(), call.record});
    });
}
