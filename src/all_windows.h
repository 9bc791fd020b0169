#pragma once
#include "framework/widgets/desk.h"

/// Every window of the program. Each folder names its own in its windows.h.
WindowTable allWindows();
