/*
 * Puts SOURCE_FOLDER and a slash before the path, unchecked.
 */
#include "support/source_file.h"

QString sourceFile(const QString &path) { return QString(SOURCE_FOLDER "/") + path; }
