#pragma once
#include "framework/widgets/desk.h"

/// Every window of the program. Each folder names its own in its window_list.h.
WindowTable allWindows();
