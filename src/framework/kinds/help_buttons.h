#pragma once
#include "framework/kinds/record_window.h"

/// Calculator and calendar, for documents that people reckon beside.
std::vector<RecordButton> helpButtons();
