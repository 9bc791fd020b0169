#pragma once
#include <QDir>

struct Shop;

/// Where files for other programs go: the folder that the settings name, which is made when it is missing.
/// The system's own when they name none, or one that can't be made.
QDir temporaryFolder(const Shop &shop);
