#pragma once
#include <QString>

struct Shop;

/// Whether this is, or would be, one of the files that the program depends on: its data, scripts, layouts,
/// settings, logs and backups, and what lies on its search path. Links are followed, and the letter case
/// doesn't count.
bool isOwnFile(const Shop &shop, const QString &path);
/// Whether the file lies in this folder or below it. Links and letter case are treated as in isOwnFile().
bool liesIn(const QString &folder, const QString &path);
