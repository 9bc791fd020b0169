#pragma once
#include <QByteArray>

/// Numbers as bytes: a word with the low byte first, and any number of bytes with the high byte first.
QByteArray dec2word(int number);
int word2dec(QByteArrayView bytes);
qint64 unmsblsb(QByteArrayView bytes);
QByteArray tomsblsb(qint64 number, int count = 1);
