#include "core/enough_memory.h"
#include "base/memory.h"
#include "base/text.h"
#include "core/messages.h"

void refuseTooMuch() {
    constexpr qint64 most = 2000 << 20;
    if (memoryInUse() > most)
        throw Refusal(text("W資料過多,請縮小期間或範圍", "WThere is too much data. Choose a shorter period"));
}
