#pragma once
#include "framework/kinds/record_window.h"

/// Calculator and calendar, for documents that people reckon beside, and the help where there is one.
std::vector<RecordButton> helpButtons();
