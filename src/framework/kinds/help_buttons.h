#pragma once
#include "framework/kinds/record_window.h"

/// The buttons for calculator and calendar in a document window, and for the help where there is one.
std::vector<RecordButton> helpButtons();
