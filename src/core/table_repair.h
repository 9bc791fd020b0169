#pragma once
#include "core/messages.h"
#include <QString>
#include <functional>

/// Repairs headers of .DBF and .FPT files that don't agree with the length of the file, as after a crash or a
/// copy cut short. Nobody may have the files open.

/// Sets the number of records. Gives 0 when it was right, the file's type (48 for most) when it was changed,
/// and a negative number when nothing could be done: -2 no such file, -5 it can't be opened, -11 too short,
/// -12 not a table, -13 damaged beyond this repair.
int ufixdbf(const QString &path);
/// Sets the next free block of a memo file. 0, or -2 and -5 as above.
int ufixfpt(const QString &path);

/// Checks type and number of records, and tells each step when `showSteps` is on. Without a path it asks
/// `choose` for one. Gives the number of repairs, -1 when nothing was chosen, -2 when the file can't be
/// opened, or would be its own safety copy.
int fixTable(Messages &messages, QString path = {}, bool safetyCopy = false, bool showSteps = false,
             const std::function<QString()> &choose = {});
