#pragma once
#include <QDir>

/// Turns a path as people type it (D:\backup, jpg\A01.jpg, /media/usb) into the real one. A relative path
/// lies in the installation's folder. The drive D: is a folder or a link named "D:" in there.
QString realPath(const QDir &installation, QString typed);

/// The file with this name in any letter case; empty when the folder has none.
QString findFile(const QDir &folder, const QString &name);
