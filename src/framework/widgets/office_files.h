#pragma once
#include "framework/widgets/desk.h"

// Hand a file to the desktop's program for it. The desktop would as well start a program, so both throw a
// Refusal for a file that isn't of their kind, by its name and by its content.

void excelopen(const QString &file);
void wordopen(const QString &file);

/// "getexcel", behind field::spreadsheet(): opens the file that it is given, or else one that the user
/// chooses, and answers its path.
void addSpreadsheetLookup(WindowTable &windows);
