#include "exchange/last_run.h"
#include "framework/forms/criteria.h"

QDate LastRun::firstOfNext(const Shop &shop) const {
    const QDate today = criterion::firstOfToday(shop).date(),
                last = QDate::fromString(Settings(shop.folder.path()).named(m_setting), Qt::ISODate);
    if (!last.isValid()) return today;
    if (last > today) return today.addDays(-7); // the clock was ahead, nobody knows for how long
    if (m_sendsOnce) return std::min(last.addDays(1), today);
    // Others may have sent something after that run, and on the next day what they had forgotten.
    return last.addDays(-1);
}

void LastRun::note(Shop &shop, const Days &moved) const {
    const QDate today = criterion::firstOfToday(shop).date();
    if ((moved.last.isValid() && moved.last < today) || moved.first > firstOfNext(shop)) return;
    shop.settings.setNamed(m_setting, today.toString(Qt::ISODate));
    shop.settings.save();
}
