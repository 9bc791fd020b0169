#pragma once
#include "devices/label_rows.h"

struct Shop;

/// Runs an installation's own script in place of the label list and its printing. The script knows the
/// `choice` by its names, the label settings, the selected goods as `rows`, and the functions of the
/// printer's library. Throws ScriptError.
void runLabelScript(const Shop &shop, const QString &file, const Row &choice, const Rows &rows);
