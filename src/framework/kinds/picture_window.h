#pragma once
#include "framework/widgets/desk.h"

/// Adds the window that enlarges the picture of a record: opened with its path and the edit state, it answers
/// the path. `stretches`: when the shop's settings say so.
void addPictureWindow(WindowTable &windows, const QString &name, const QString &title, int bytes,
                      bool stretches = false);
