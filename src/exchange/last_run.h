#pragma once
#include "core/shop.h"
#include "exchange/transfer.h"

/// The day on which a window last brought one kind of data up to the present. All tills of a shop share it.
class LastRun {
public:
    /// With `sendsOnce` nothing that has been sent is sent again, because it would undo the corrections of
    /// others.
    LastRun(const QString &window, const DataKind &kind, bool sendsOnce)
        : m_setting("lastrun_" + window + QString::number(kind.number))
        , m_sendsOnce(sendsOnce) {}

    /// Where the period of the next run begins.
    QDate firstOfNext(const Shop &shop) const;
    /// Notes a run that has moved these days. One that leaves a gap, or ends before today, doesn't count.
    void note(Shop &shop, const Days &moved) const;

private:
    QString m_setting;
    bool m_sendsOnce;
};
