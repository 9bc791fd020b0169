#pragma once
#include "core/devices.h"

/// The system's name of a port numbered as in the settings. Port 3 is /dev/com3 where such a link was made
/// (for an adapter on USB), else the third built-in port, /dev/ttyS2.
QString serialPortName(int port);

/// Throws DeviceError when the port is missing, in use or refuses the line settings.
std::unique_ptr<BytePort> openSerialPort(const QString &name, const LineSettings &line);
