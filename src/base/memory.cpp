/*
 * Measures the resident memory of the process through Linux's /proc, and returns freed heap to the
 * system when a BorrowedMemory ends more than 64 MiB above its start.
 */
#include "base/memory.h"
#include <QFile>
#include <malloc.h>
#include <unistd.h>

qint64 memoryInUse() {
    QFile pages("/proc/self/statm"); // the second number tells those in memory
    if (!pages.open(QIODevice::ReadOnly)) return 0;
    return pages.readAll().split(' ').value(1).toLongLong() * sysconf(_SC_PAGESIZE);
}

BorrowedMemory::~BorrowedMemory() {
    constexpr qint64 worthTheTime = 64 << 20;
    if (memoryInUse() > m_before + worthTheTime) malloc_trim(0);
}
