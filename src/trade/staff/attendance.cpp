#include "trade/staff/attendance.h"
#include "core/messages.h"
#include "trade/sale/new_sale.h"

namespace {
/// Whoever came before this isn't at work any more, though perhaps without having clocked out.
struct Eve {
    QDate date;
    QString time;
};

/// An hour before both the calendar day and the business day, since some come early: who came this afternoon
/// is still at work when the next business day begins in the evening. Nobody works for 20 hours.
Eve eveOf(const Settings &settings, const QDateTime &now) {
    const QDate day = businessDay(settings, now);
    QDateTime eve = now;
    while (eve.date() == now.date() || businessDay(settings, eve) >= day) eve = eve.addSecs(-60);
    eve = std::max(eve.addSecs(-3600), now.addSecs(-20 * 3600));
    return {eve.date(), eve.time().toString("HH:mm")};
}

/// One person at the time clock.
struct Card {
    Store &store;
    const QString &staff;
    QDate today;
    Eve eve;
    QString time;

    /// The latest record since yesterday for which the condition holds.
    Row latest(const QString &condition, Values values = {}) const {
        values.insert(values.begin(), {staff, today.addDays(-1), today});
        return store.readOne("SELECT * FROM tsclasslog WHERE salesno = ? AND datadate BETWEEN ? AND ? AND " +
                                 condition + " ORDER BY datadate DESC, mtime DESC, id DESC LIMIT 1",
                             values);
    }

    /// 0 when the computer's clock was set back meanwhile.
    Decimal minutesSince(const Value &day, const Value &start) const {
        const auto clock = [](const QString &text) { return QTime::fromString(text, "HH:mm"); };
        const qint64 minutes =
            day.date().daysTo(today) * 24 * 60 + clock(start.text()).secsTo(clock(time)) / 60;
        return std::max<qint64>(0, minutes);
    }

    void change(const Row &record, const Row &fields) const {
        Row changed = record;
        changed.take(fields);
        store.update("tsclasslog", record, changed);
    }

    void clockIn() const {
        if (latest("mltime = '' AND (datadate, mtime) > (?, ?)", {eve.date, eve.time}))
            throw Refusal("S 目前已上班");
        store.insert("tsclasslog", {{"salesno", staff}, {"datadate", today}, {"mtime", time}});
    }

    void clockOut() const {
        const Row record = latest("mltime = ''");
        if (!record) throw Refusal("S 尚未上班");
        const qint64 hours = minutesSince(record["datadate"], record["mtime"]).whole() / 60;
        change(record, {{"mltime", time}, {"datadate2", today}, {"mhour", Decimal(hours)}});
    }

    void startOvertime() const {
        const Row record =
            latest("mltime <> '' AND ovmltime = '' AND (datadate2, mltime) > (?, ?)", {eve.date, eve.time});
        if (!record) throw Refusal("S 目前未下班");
        if (!record["ovmtime"].isBlank()) throw Refusal("S 目前加班中");
        change(record, {{"ovmtime", time}});
    }

    void endOvertime() const {
        const Row record = latest("ovmtime <> '' AND ovmltime = ''");
        if (!record) throw Refusal(latest("ovmltime = ''") ? "S 未開始加班" : "S 尚未上班");
        // The record has no day for the start of overtime. It is that of the end of work or the next one.
        const QDate workEnd = record["datadate2"].date();
        const bool pastMidnight = workEnd < today && record["ovmtime"].text() < record["mltime"].text();
        const Decimal minutes = minutesSince(workEnd.addDays(pastMidnight ? 1 : 0), record["ovmtime"]),
                      hours = Decimal::ratio(minutes, 1, 60, 1);
        change(record, {{"ovmltime", time}, {"datadate3", today}, {"ovmhour", hours}});
    }
};
}

void punch(const Shop &shop, Punch what, const QString &staff, const QDateTime &when) {
    const Card card{shop.store, staff, when.date(), eveOf(shop.settings, when), when.toString("HH:mm")};
    shop.store.write([&] {
        switch (what) {
        case Punch::In: return card.clockIn();
        case Punch::Out: return card.clockOut();
        case Punch::OvertimeStart: return card.startOvertime();
        case Punch::OvertimeEnd: return card.endOvertime();
        }
    });
}

Rows atWork(const Shop &shop) {
    const QDateTime now = shop.clock.now();
    const Eve eve = eveOf(shop.settings, now);
    return shop.store.read(
        "SELECT salesno, (SELECT salesname FROM sales WHERE salesno = t.salesno) AS salesname, "
        "iif(mltime = '', '上班', '加班') AS worktype, iif(mltime = '', mtime, ovmtime) AS mtime "
        "FROM tsclasslog t WHERE datadate BETWEEN ?1 AND ?2 "
        "AND ((datadate, mtime) > (?3, ?4) OR (datadate2, mltime) > (?3, ?4)) "
        "AND (mltime = '' OR (ovmtime <> '' AND ovmltime = '')) ORDER BY id",
        {now.date().addDays(-1), now.date(), eve.date, eve.time});
}
