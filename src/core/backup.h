#pragma once
#include "base/going.h"
#include <QString>

struct Shop;

/// Runs copying below a progress bar.
using BelowBar = std::function<void(const std::function<void(const Going &)> &copying)>;

/// Copies data, pictures, report layouts, scripts and settings into the folder of today's weekday on the
/// backup drive. The copy of the week before stays until the new one is complete and checked. False when
/// nothing was begun, or it was stopped; true when the program has to end, as its user was told.
bool backup7(
    Shop &shop, const BelowBar &below = [](const auto &copying) { copying({}); });

/// Whether the path leads into the folder of the weekday backups, on whatever drive.
bool liesInBackups(const Shop &shop, const QString &path);
