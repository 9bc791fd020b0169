#include "framework/widgets/screen_keyboard.h"
#include "base/text.h"
#include "core/shop.h"
#include "framework/widgets/command_bar.h"
#include <QApplication>
#include <QProcess>
#include <QStandardPaths>
#include <QToolButton>
#include <QWindow>

/// "keyboard" among the named settings is a command line. Without it the chosen one of Windows' programs is
/// looked for, and then those of other desktops.
static QList<QStringList> commands(const Shop &shop) {
    const QStringList own = QProcess::splitCommand(shop.settings.named("keyboard"));
    if (!own.isEmpty()) return {own};
    static constexpr const char *usual[] = {"osk", "tabtip", "click-n-type"};
    QList<QStringList> all;
    if (const int choice = shop.settings.number(Setting::kbd_onscreen_program); choice >= 0 && choice < 3)
        all.append(QStringList(usual[choice]));
    for (const char *name : {"onboard", "florence", "corekeyboard", "matchbox-keyboard"})
        all.append(QStringList(name));
    // Its word completion would show a password as it is typed.
    all.append(QStringList{"xvkbd", "-always-on-top", "-xrm", "*integrateCompletionPanel: false"});
    return all;
}

void fillBelowKeyboard(QWidget &window) {
    // QWidget::setWindowFlag would hide the window, which ends a dialog.
    window.overrideWindowFlags(window.windowFlags() | Qt::FramelessWindowHint);
    window.windowHandle()->setFlag(Qt::FramelessWindowHint);
    window.setWindowState(Qt::WindowMaximized);
}

bool fillsBelowKeyboard(const QWidget &window) {
    return window.isMaximized() && window.windowFlags().testFlag(Qt::FramelessWindowHint);
}

void showScreenKeyboard(const Shop &shop) {
    for (QStringList words : commands(shop)) {
        const QString name = words.takeFirst();
        QString program =
            QStandardPaths::findExecutable(name, {shop.folder.path(), shop.folder.filePath("lib/kb")});
        if (program.isEmpty()) program = QStandardPaths::findExecutable(name);
        if (program.isEmpty() || !QProcess::startDetached(program, words)) continue;
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->isFullScreen()) fillBelowKeyboard(*window);
        return;
    }
    shop.messages.msgbox(text("S找不到螢幕鍵盤程式,請先安裝一個,例如 onboard",
                              "SThere is no on-screen keyboard program. Install one, such as onboard"));
}

QToolButton *keyboardButton(const Shop &shop) {
    QToolButton *button = wordButton("keyboard", text("鍵盤", "Keyboard"));
    button->setFocusPolicy(Qt::NoFocus);
    button->setToolTip(text("呼叫螢幕鍵盤", "On-screen keyboard"));
    QObject::connect(button, &QToolButton::clicked, button, [&shop] { showScreenKeyboard(shop); });
    return button;
}
