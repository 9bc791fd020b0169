#pragma once
#include <QString>

/// Converts the texts and memos of a .DBF file: `code` "BIG" from GB to Big5, "GB" from Big5 to GB with
/// simplified characters, "GB2" the same with the characters kept. Throws TableFileError, and then has
/// changed nothing, for any other code and for a character that would be lost.
void setdb_code(const QString &path, const QString &code);
