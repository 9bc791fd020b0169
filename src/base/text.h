#pragma once
#include <QString>

/// A text in the language of the installation, chosen once at the start.
QString text(const char *chinese, const char *english);
void useEnglish(bool on);
bool usesEnglish();
