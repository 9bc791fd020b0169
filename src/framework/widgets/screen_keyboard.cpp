#include "framework/widgets/screen_keyboard.h"
#include "base/text.h"
#include "core/shop.h"
#include <QProcess>
#include <QStandardPaths>

/// "keyboard" among the named settings is a command line; without it the usual programs are looked for.
static QStringList command(const Shop &shop) {
    const QStringList own = QProcess::splitCommand(shop.settings.named("keyboard"));
    if (!own.isEmpty()) return own;
    static constexpr const char *usual[] = {"osk", "tabtip", "click-n-type"};
    const int choice = shop.settings.number(Setting::kbd_onscreen_program);
    return choice >= 0 && choice < 3 ? QStringList(usual[choice]) : QStringList();
}

void showScreenKeyboard(const Shop &shop) {
    QStringList words = command(shop);
    if (!words.isEmpty()) {
        const QString name = words.takeFirst();
        QString program =
            QStandardPaths::findExecutable(name, {shop.folder.path(), shop.folder.filePath("lib/kb")});
        if (program.isEmpty()) program = QStandardPaths::findExecutable(name);
        if (!program.isEmpty() && QProcess::startDetached(program, words)) return;
    }
    shop.messages.msgbox(text("S找不到螢幕鍵盤程式", "SThere is no on-screen keyboard program"));
}
