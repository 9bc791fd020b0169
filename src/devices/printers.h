#pragma once
#include "core/devices.h"

/// Both take the name of a queue, "" for the default printer, or "file:FOLDER", where every paper
/// becomes a file named after its title. They throw DeviceError when the printer isn't there.
std::unique_ptr<QPrinter> openPrinter(const QString &printer, const QString &title);
void printRaw(const QString &printer, const QByteArray &bytes);
