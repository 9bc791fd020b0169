#pragma once
#include <QString>

struct Shop;

// A copy of the settings strings in the table `sysinit` on the SQL Server, one row for each program.
// Passwords stay out of it, and so do the settings that lie in no string.

/// Stores the string that this column holds: sysmark, sysmark2 ... Gives 1, or -4 for another name, -1 when
/// the look-up fails, -2 the update, -3 the insert.
int savesqlmark(Shop &shop, const QString &program, const QString &column);

/// Takes the strings that were stored, without saving them here. Gives 1, or -1 when the look-up fails, -2
/// when there is no row.
int getsqlmark(Shop &shop, const QString &program);
