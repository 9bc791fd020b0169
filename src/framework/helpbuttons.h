#pragma once
#include "framework/recordwindow.h"

/// Calculator and calendar, for documents that people reckon beside.
std::vector<RecordButton> helpButtons();
