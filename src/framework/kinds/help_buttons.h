#pragma once
#include "framework/kinds/record_window.h"

/// The buttons for calculator and calendar in a document window, and for the help where there is one.
std::vector<RecordButton> helpButtons();

/// Write a mail or a text message to the customer or supplier in sight, where the shop sends any. `kind` is
/// "客戶" or "廠商", `code` and `name` are fields of the record.
RecordButton mailButton(const char *kind, const char *code, const char *name);
RecordButton messageButton();
