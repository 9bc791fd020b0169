/*
 * Converts between integers and raw bytes, by division and remainder, so the result doesn't depend
 * on the machine's byte order.
 */
#include "base/number_bytes.h"

QByteArray dec2word(int number) { return {QByteArray(1, char(number % 256)) + char(number / 256)}; }

// Missing bytes count as 0, so an empty view gives 0.
int word2dec(QByteArrayView bytes) {
    const auto byte = [&](int at) { return at < bytes.size() ? quint8(bytes[at]) : 0; };
    return byte(0) + 256 * byte(1);
}

qint64 unmsblsb(QByteArrayView bytes) {
    qint64 number = 0;
    for (char byte : bytes) number = number * 256 + quint8(byte);
    return number;
}

// Higher bytes that don't fit in `count` are dropped: 258 in one byte gives 2.
QByteArray tomsblsb(qint64 number, int count) {
    QByteArray bytes(count, '\0');
    for (int at = count - 1; at >= 0; --at, number /= 256) bytes[at] = char(number % 256);
    return bytes;
}
