#pragma once
#include <QString>

struct Shop;

/// Whether this is, or would be, one of the files that the program lives by: its data, scripts, layouts,
/// settings, logs and backups, and what lies on its search path. Links are followed, and the letter case
/// doesn't count.
bool isOwnFile(const Shop &shop, const QString &path);
/// Whether the file lies in this folder or below it, in the same way.
bool liesIn(const QString &folder, const QString &path);
