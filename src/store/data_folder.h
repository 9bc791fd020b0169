#pragma once
#include <QString>

/// Copies all files of a data folder into a new one, subfolders aside. Databases are copied as of one moment
/// each, while stations go on working, and the copies are checked. Throws std::runtime_error (StoreError for
/// a database) and takes back what it had begun.
void copyDataFolder(const QString &from, const QString &to);

/// Copies the same files, but as the new content of a folder that exists: its old files go only when the new
/// ones are complete.
void replaceDataFolder(const QString &from, const QString &to);
