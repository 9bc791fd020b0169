#pragma once
#include "core/devices.h"
#include <QDir>

/// The serial ports, printers, network and loudspeaker of this machine. "file:invoices" is a folder of the
/// shop.
Devices realDevices(const QDir &shop);
