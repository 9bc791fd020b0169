/*
 * Starts the program. An unattended run branches off before any Qt application object exists;
 * otherwise main builds the application, and run opens the shop folder and shows the sign-in
 * window until that finishes. An exception thrown while an event is handled is told and the event
 * loop goes on, while one that reaches run ends the program with code 1. The application borrows
 * the shop's log, so that pointer has to be cleared before the installation goes.
 */
#include "all_windows.h"
#include "base/text.h"
#include "core/attempt.h"
#include "framework/widgets/message_box.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/wait_notice.h"
#include "framework/widgets/window_care.h"
#include "home/installation.h"
#include "home/sign_in.h"
#include "home/start.h"
#include "home/unattended.h"
#include <QApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QLibraryInfo>
#include <QLockFile>
#include <QScopeGuard>
#include <QScreen>
#include <QTranslator>

namespace {
/// Without a display Qt writes five lines and leaves a core file. One line is enough.
void sayNoDisplay(QtMsgType type, const QMessageLogContext &, const QString &) {
    if (type != QtFatalMsg) return;
    fputs("zaradido needs a display: start it in a desktop session\n", stderr);
    // Ends the process at once, without destructors and without the abort that follows a fatal Qt
    // message.
    std::_Exit(1);
}

/// What a window didn't catch is told, and the program goes on with whatever is open.
class Application : public QApplication {
public:
    Application(int &argc, char **argv, Messages &messages)
        : QApplication(argc, argv)
        , m_messages(messages) {}
    bool notify(QObject *receiver, QEvent *event) override try {
        return QApplication::notify(receiver, event);
    } catch (const std::exception &problem) {
        tellProblem(m_messages, log, problem);
        return true;
    }

    ChangeLog *log = nullptr; ///< while a shop is open

private:
    Messages &m_messages;
};

/// Two programs on one till would fight for its drawer and displays.
QString tillLock(const QString &folder) {
    // The display is part of the name, so the same folder on another display gets a lock of its
    // own. Hashing also keeps the slashes of the path out of the file name.
    const QString till = QDir(folder).absolutePath() + qEnvironmentVariable("DISPLAY");
    const QByteArray name = QCryptographicHash::hash(till.toUtf8(), QCryptographicHash::Sha1).toHex();
    return QDir::temp().filePath("zaradido-" + qEnvironmentVariable("USER") + '-' + name.left(12) + ".lock");
}

int run(Application &app, const QString &folder, Messages &messages) try {
    QLockFile till(tillLock(folder));
    // Doesn't wait for the lock. The question comes only when the lock is taken, and a yes goes on
    // without holding it.
    if (!till.tryLock(0) && !messages.ask("Y此系統已在這台機器上開啟,是否再開一個")) return 0;
    WaitNotice notice(messages);
    Installation installation(folder, messages, [&](bool waiting) { notice.show(waiting); });
    Shop &shop = installation.shop;
    app.log = &shop.log;
    // Declared after the installation and so run before its destructor, also when an exception
    // leaves this function.
    const auto closed = qScopeGuard([&] { app.log = nullptr; });
    useEnglish(shop.settings.on(Setting::ui_english));
    QTranslator chinese;
    if (!usesEnglish() && chinese.load("qtbase_zh_TW", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        app.installTranslator(&chinese);

    const WindowTable windows = allWindows();
    const Desk desk{shop, windows};
    if (!startShop(desk)) return 0;
    SignInWindow home(desk);
    QObject::connect(&home, &SignInWindow::finished, &app, &QApplication::quit);
    home.setGeometry(app.primaryScreen()->geometry()); // in case no window manager makes it full screen
    home.showFullScreen();
    return app.exec();
} catch (const std::exception &problem) {
    tellProblem(messages, nullptr, problem);
    return 1;
}
}

int main(int argc, char **argv) {
    if (isUnattended(argc, argv)) return runUnattended(argc, argv);
    MessageBoxes messages;
    // The handler covers only the construction of the application; the former one is put back
    // right after.
    const auto usual = qInstallMessageHandler(sayNoDisplay);
    Application app(argc, argv, messages);
    qInstallMessageHandler(usual);
    app.setQuitOnLastWindowClosed(false);
    theme::apply(app, theme::scaleFor(app.primaryScreen()->size()));
    WindowCare care;
    app.installEventFilter(&care);
    return run(app, app.arguments().value(1, usualFolder()), messages);
}
