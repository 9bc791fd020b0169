/*
 * Keeps the codes of missed scans, oldest first, and shows their number as long as there are some.
 */
#include "pos/missed_scans.h"
#include "core/devices.h"

MissedScans::MissedScans(Devices &devices) : m_devices(devices) {
    setObjectName("missed");
    setProperty("role", "alarm");
    setAlignment(Qt::AlignCenter);
    hide();
}

void MissedScans::add(const QString &code) {
    m_codes << code;
    m_devices.beep();
    showCount();
}

void MissedScans::entered(const QString &code) {
    // A code missed twice stands here twice, and one entry takes away one of them.
    if (m_codes.removeOne(code)) showCount();
}

void MissedScans::forget(int count) {
    // With A, B and C, forget(2) leaves C.
    m_codes = m_codes.mid(count);
    showCount();
}

void MissedScans::showCount() {
    setText(missedScansText(count()));
    setVisible(count() > 0);
}

QString missedScansText(int count) { return QString("有 %1 筆掃描未輸入,請重新掃描").arg(count); }
