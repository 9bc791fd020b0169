#pragma once
#include <QString>

/// Shows or hides the grid lines on all sheets of an .xlsx file, and leaves the rest of it as it is. False
/// when nothing was changed: they are so already, or the file is of another kind or can't be written.
bool setGridLines(const QString &file, bool shown);
