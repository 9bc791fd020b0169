#pragma once
#include <QString>

/// Picks the Chinese or the English text by the installation's language, which is set once at the start.
QString text(const char *chinese, const char *english);
void useEnglish(bool on);
bool usesEnglish();
