#include "base/paths.h"

QString realPath(const QDir &installation, QString typed) {
    typed = typed.trimmed().replace('\\', '/');
#ifndef Q_OS_WIN
    if (typed.mid(1, 1) == ":") typed = typed.left(1).toUpper() + ":/" + typed.mid(2);
#endif
    return QDir::cleanPath(installation.absoluteFilePath(typed));
}
