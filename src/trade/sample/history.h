#pragma once
#include "core/change_log.h"
#include "core/shop.h"

namespace sample {
/// The sample shop opened this many days before today, which is always in an earlier month.
constexpr int historyDays = 35;

/// The shop at an earlier time: its data and settings, under a clock and a session of their own. Nobody
/// really did what is done in it, so the change log hears nothing of it.
class Past {
public:
    Past(const Shop &present, QDate day);
    void goTo(const QDateTime &time) { m_clock.time = time; }

private:
    struct SetClock : Clock {
        QDateTime time;
        QDateTime now() const override { return time; }
    } m_clock;
    Session m_session;
    Settings m_withoutLog;
    ChangeLog m_log;

public:
    Shop shop;
};

/// Works through every day from that of the past shop up to `now`. Only inside write().
void liveUntil(Past &past, const QDateTime &now);
}
