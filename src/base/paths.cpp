/*
 * Resolves file names that were typed in Windows style or in another letter case.
 */
#include "base/paths.h"

QString realPath(const QDir &installation, QString typed) {
    typed = typed.trimmed().replace('\\', '/');
    if (typed.mid(1, 1) == ":") typed = typed.left(1).toUpper() + ":/" + typed.mid(2);
    return QDir::cleanPath(installation.absoluteFilePath(typed));
}

QString findFile(const QDir &folder, const QString &name) {
    // Name filters ignore case unless QDir::CaseSensitive is given.
    const QStringList found = folder.entryList({name}, QDir::Files);
    return found.isEmpty() ? QString() : folder.filePath(found.first());
}
