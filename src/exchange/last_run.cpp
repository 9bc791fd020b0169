#include "exchange/last_run.h"
#include "framework/forms/criteria.h"

QDate LastRun::firstOfNext(const Shop &shop) const {
    const QDate today = criterion::firstOfToday(shop).date(),
                last = shop.store.readValue("SELECT datadate FROM lastrun WHERE runno = ?", {m_key}).date();
    // A clock that was ahead may have noted a day to come.
    return last.isValid() ? std::min(last, today).addDays(-m_daysAgain) : today;
}

void LastRun::note(const Shop &shop, const Days &moved) const {
    const QDate today = criterion::firstOfToday(shop).date();
    if ((moved.last.isValid() && moved.last < today) || moved.first > firstOfNext(shop)) return;
    shop.store.write([&] {
        shop.store.execute("DELETE FROM lastrun WHERE runno = ?", {m_key});
        Row run = shop.store.blank("lastrun");
        run.take({{"runno", m_key}, {"datadate", today}});
        shop.store.insert("lastrun", run);
    });
}
