#pragma once
#include "core/shop.h"
#include "exchange/transfer.h"

/// The day on which a window last brought one kind of data up to the present, from whichever till.
class LastRun {
public:
    /// The next run begins so many days before that one.
    LastRun(const QString &window, const DataKind &kind, int daysAgain)
        : m_key(window + QString::number(kind.number))
        , m_daysAgain(daysAgain) {}

    /// Where the period of the next run begins.
    QDate firstOfNext(const Shop &shop) const;
    /// Notes a run that has moved these days. One that leaves a gap, or ends before today, doesn't count.
    void note(const Shop &shop, const Days &moved) const;

private:
    QString m_key;
    int m_daysAgain;
};
