#pragma once
#include <QString>

struct Shop;

/// The file that the system opens under this path: every link followed, in the order in which they stand. Ask
/// about this one and open no other: a path with links and ".." can read like another file.
QString realFile(const QString &path);
/// Whether this is, or would be, one of the files that the program depends on: its data, scripts, layouts,
/// settings, logs and backups, what lies on its search path, and its own sources and tools. Also those that
/// exports leave in the temporary folder, which may show more than everybody may see. Links are followed, and
/// the letter case doesn't count.
bool isOwnFile(const Shop &shop, const QString &path);
/// Whether the file lies in this folder or below it. Links and letter case are treated as in isOwnFile().
bool liesIn(const QString &folder, const QString &path);
