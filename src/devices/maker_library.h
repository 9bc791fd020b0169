#pragma once
#include "core/devices.h"

/// Loads a library that is named as on Windows, from `folder` or from where the system keeps its libraries:
/// "Wp.Dll" is libWp.so on Linux. It stays loaded until the program ends. Throws DeviceError.
std::unique_ptr<MakerLibrary> loadMakerLibrary(const QString &name, const QString &folder);
