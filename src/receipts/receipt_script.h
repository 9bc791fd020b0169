#pragma once
#include "store/row.h"

class BytePort;
struct Shop;

/// Prints at a serial port with the installation's script of that name, or else with the script `usual` that
/// comes with the program. Throws ScriptError and DeviceError.
void printWithScript(const Shop &shop, const QString &name, const QString &usual, BytePort &port,
                     const Rows &lines, const Row &values);
