#pragma once
#include "base/going.h"
#include <QString>
#include <map>

// Copies of the data folder, for backups and upgrades.

/// Copies the files of a data folder, but not its subfolders, into a new folder on any drive. Stations may go
/// on working: each database is copied as it is at one moment, and the copy is checked. The new folder gets
/// its name only when it is complete. Throws std::runtime_error (StoreError for a database) or Stopped, and
/// then removes what it had begun.
void copyDataFolder(const QString &from, const QString &to, const Going &going = {});

/// Copies the same files, but as the new content of a folder that exists: its old files go only when the new
/// ones are complete.
void replaceDataFolder(const QString &from, const QString &to, const Going &going = {});

/// Removes the subfolders of this folder that a killed copy has left.
void removeUnfinishedCopies(const QString &folder);

/// The size in bytes of the files that copyDataFolder() would copy.
qint64 sizeOfData(const QString &folder);
/// Throws std::runtime_error, in words for the user, when the disk of this folder lacks the room.
void requireRoom(const QString &folder, qint64 bytes);
bool onSameDisk(const QString &folder, const QString &other);

/// The name under which SQLite reads a copy without changing or locking it. Some drives can't lock.
QString untouched(const QString &database);
/// The number of records in each table of a database that nobody works in, such as a copy. Throws StoreError.
std::map<QString, qint64> recordsIn(const QString &database);
