#pragma once
#include <QStringList>

class QUrl;

/// Runs a helper of the desktop, such as xdg-email, which looks for the user's own program. False when it has
/// found none.
bool runDesktopHelper(const QString &helper, const QStringList &arguments);
/// Shows a file in the program that the desktop has for its kind. False when there is none.
bool openOnDesktop(const QString &file);
/// The same for a page of the web.
bool openInBrowser(const QUrl &page);
