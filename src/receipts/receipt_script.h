#pragma once
#include "store/row.h"

class BytePort;
struct Shop;

/// Prints one copy of a receipt at a serial port with the installation's script prg/rptsetN.js, N being the
/// number of the receipt printer, or with the one that comes with the program. Throws ScriptError and
/// DeviceError.
void printWithScript(const Shop &shop, int printer, BytePort &port, const Rows &lines, const Row &values);
