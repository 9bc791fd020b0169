#include "pos/sales_panel.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QKeyEvent>

SalesPanel::SalesPanel(const char *name) {
    setObjectName(name);
    setProperty("panel", true);
}

Key *SalesPanel::makeKey(const char *name, const char *caption, const QString &hotKey, Key::Look look,
                         const std::function<void()> &press) {
    auto *key = new Key(QString::fromUtf8(caption), QString(hotKey).replace('+', ' '), look, this);
    key->setObjectName(name);
    key->setMinimumWidth(theme::px(56));
    key->setFixedHeight(theme::px(52));
    connect(key, &Key::clicked, this, press);
    if (!hotKey.isEmpty()) m_hotKeys[hotKey] = key;
    return key;
}

Key *SalesPanel::makeKeyboardKey(const char *name, const Shop &shop, const std::function<void()> &focus) {
    Key *key = makeKey(name, "", {}, Key::Plain, [&shop, focus] {
        focus();
        showScreenKeyboard(shop);
    });
    key->setIcon(theme::icon("keyboard"));
    key->setToolTip("呼叫螢幕鍵盤");
    return key;
}

bool SalesPanel::pressKey(const QString &hotKey) {
    const auto found = m_hotKeys.find(hotKey);
    if (found == m_hotKeys.end()) return false;
    found->second->click();
    return true;
}

void SalesPanel::ownHotKeys() {
    for (const auto &[hotKey, key] : m_hotKeys) setHotKey(key, QKeySequence(hotKey));
}

void SalesPanel::keyPressEvent(QKeyEvent *event) {
    switch (event->key()) {
    case Qt::Key_Escape: emit finished(); break;
    case Qt::Key_Return:
    case Qt::Key_Enter: pressEnter(); break;
    default: QFrame::keyPressEvent(event);
    }
}
