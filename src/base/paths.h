#pragma once
#include <QDir>

/// Settings keep paths as people type them: D:\backup, jpg\A01.jpg, /media/usb. This gives the real one.
/// A path without a root lies in the installation folder. A drive is the folder, or the link to one, that
/// bears its name there: "D:".
QString realPath(const QDir &installation, QString typed);

/// The file with this name in any letter case; empty when the folder has none.
QString findFile(const QDir &folder, const QString &name);
