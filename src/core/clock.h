#pragma once
#include <QDateTime>

/// The time of day, handed in so that a test can choose it.
class Clock {
public:
    virtual ~Clock() = default;
    virtual QDateTime now() const { return QDateTime::currentDateTime(); }
    QDate today() const { return now().date(); }
};
