#pragma once
#include "core/devices.h"

/// The serial ports, printers and loudspeaker of this machine.
Devices realDevices();
