#include "framework/widgets/desktop.h"
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QUrl>
#include <memory>

/// Waits for the helper to end. On a slow machine it takes seconds to find out that there is no program. A
/// program that was found takes the keyboard focus, which ends the wait.
static bool endsSoon(QProcess &helper) {
    constexpr int shortest = 1500, longest = 15000; // milliseconds
    QElapsedTimer waited;
    for (waited.start(); waited.elapsed() < longest;) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        if (helper.state() == QProcess::NotRunning || helper.waitForFinished(50)) return true;
        if (waited.elapsed() > shortest && QGuiApplication::applicationState() != Qt::ApplicationActive)
            break;
    }
    return false;
}

bool runDesktopHelper(const QString &helper, const QStringList &arguments) {
    auto program = std::make_unique<QProcess>();
    program->setStandardOutputFile(QProcess::nullDevice());
    program->setStandardErrorFile(QProcess::nullDevice());
    program->start(helper, arguments);
    if (!program->waitForStarted()) return false;
    if (endsSoon(*program)) return program->exitCode() == 0;
    // Some programs return only when their window closes, which may be after this one ends.
    QProcess *running = program.release();
    QObject::connect(running, &QProcess::finished, running, &QObject::deleteLater);
    return true;
}

bool openOnDesktop(const QString &file) {
    // QDesktopServices starts the same helper, but ignores whether it failed.
    return runDesktopHelper("xdg-open", {file});
}

bool openInBrowser(const QUrl &page) {
    return runDesktopHelper("xdg-open", {page.toString(QUrl::FullyEncoded)});
}
