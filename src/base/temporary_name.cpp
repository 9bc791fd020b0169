#include "base/temporary_name.h"
#include <QRandomGenerator>
#include <atomic>

QString tempfile(const QDateTime &now) {
    static std::atomic<qint64> last{0};
    const qint64 time = QDateTime(QDate(2020, 1, 1), QTime()).msecsTo(now);
    // Two stations may ask in the same millisecond: a random part tells their names apart.
    qint64 before = last, number = 0;
    do number = std::max(before + 1, time * 100 + QRandomGenerator::global()->bounded(100));
    while (!last.compare_exchange_weak(before, number));
    return '_' + QString::number(number, 36).toUpper().rightJustified(9, u'0');
}
