#include "framework/widgets/desktop.h"
#include <QDesktopServices>
#include <QProcess>
#include <QUrl>
#include <memory>

bool runDesktopHelper(const QString &helper, const QStringList &arguments) {
    auto program = std::make_unique<QProcess>();
    program->setStandardOutputFile(QProcess::nullDevice());
    program->setStandardErrorFile(QProcess::nullDevice());
    program->start(helper, arguments);
    if (!program->waitForStarted()) return false;
    if (program->waitForFinished(1500)) return program->exitCode() == 0;
    // Some programs return only when their window closes, which may be after this one ends.
    QProcess *running = program.release();
    QObject::connect(running, &QProcess::finished, running, &QObject::deleteLater);
    return true;
}

bool openOnDesktop(const QString &file) {
#ifdef Q_OS_WIN
    return QDesktopServices::openUrl(QUrl::fromLocalFile(file));
#else
    return runDesktopHelper("xdg-open", {file}); // Qt starts it too, but never asks how that ended
#endif
}
