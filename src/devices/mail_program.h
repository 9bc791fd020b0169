#pragma once
#include "core/devices.h"

/// Opens the desktop's mail program with this mail filled in. Throws DeviceError when there is none.
void openMailProgram(const Mail &mail);
