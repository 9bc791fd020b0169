#pragma once
#include "core/shop.h"

// The time clock: when staff come and go.

enum class Punch { In, Out, OvertimeStart, OvertimeEnd };

/// Records that this person came or went at that minute. Throws Refusal when it is not their turn for it.
void punch(const Shop &shop, Punch what, const QString &staff, const QDateTime &when);

/// Who is at work or in overtime on this business day: salesno, salesname, worktype and since when, mtime.
Rows atWork(const Shop &shop);
