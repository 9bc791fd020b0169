#pragma once
#include "framework/widgets/desk.h"

/// `checkrecp` asks a printer that is ready for its status byte; `errorhint` helps when it gives another one.
void addPrinterCheckWindows(WindowTable &windows);
