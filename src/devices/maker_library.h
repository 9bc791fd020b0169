#pragma once
#include "core/devices.h"

struct Shop;

/// Loads a library that is named as on Windows, from `folder` or from where the system keeps its libraries:
/// "Wp.Dll" is libWp.so on Linux. It stays loaded until the program ends. Throws DeviceError.
std::unique_ptr<MakerLibrary> loadMakerLibrary(const QString &name, const QString &folder);

/// For devices that the shop can do without: nullptr where the library is missing, which is told once in a
/// run.
std::unique_ptr<MakerLibrary> installedLibrary(const Shop &shop, const QString &name);
