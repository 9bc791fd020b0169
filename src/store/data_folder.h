#pragma once
#include "base/going.h"
#include <QString>
#include <map>

/// Copies all files of a data folder into a new one on any drive, subfolders aside. Databases are copied as
/// of one moment each, while stations go on working, and the copies are checked. The new folder gets its name
/// when it is complete. Throws std::runtime_error (StoreError for a database) or Stopped, and takes back what
/// it had begun.
void copyDataFolder(const QString &from, const QString &to, const Going &going = {});

/// Copies the same files, but as the new content of a folder that exists: its old files go only when the new
/// ones are complete.
void replaceDataFolder(const QString &from, const QString &to, const Going &going = {});

/// Removes the subfolders of this folder that a killed copy has left.
void removeUnfinishedCopies(const QString &folder);

/// The bytes of the files that a copy takes.
qint64 sizeOfData(const QString &folder);
/// Throws std::runtime_error, in words for the user, when the disk of this folder lacks the room.
void requireRoom(const QString &folder, qint64 bytes);
bool onSameDisk(const QString &folder, const QString &other);

/// The name under which SQLite reads a copy without changing or locking it, which some drives can't.
QString untouched(const QString &database);
/// The number of records in each table of a database that nobody works in, such as a copy. Throws StoreError.
std::map<QString, qint64> recordsIn(const QString &database);
