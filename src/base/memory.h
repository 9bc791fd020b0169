#pragma once
#include <QtGlobal>

/// The bytes of the machine's memory that this program holds.
qint64 memoryInUse();

/// When a window closes, the C library keeps most of what it had for later ones. While this object lives, the
/// program may grow; at its end the memory goes back to the machine.
class BorrowedMemory {
public:
    BorrowedMemory() : m_before(memoryInUse()) {}
    ~BorrowedMemory();
    BorrowedMemory(const BorrowedMemory &) = delete;

private:
    const qint64 m_before;
};
