#pragma once
#include <QString>

struct Shop;

/// Copies data, pictures, report layouts, scripts and settings into the folder of today's weekday on the
/// backup drive. The copy of the week before stays until the new one is complete and checked. False when
/// nothing was begun; true when the program has to end, as its user was told.
bool backup7(Shop &shop);

/// Whether the path leads into the folder of the weekday backups, on whatever drive.
bool liesInBackups(const Shop &shop, const QString &path);
