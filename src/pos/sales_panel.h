#pragma once
#include "framework/widgets/key.h"
#include <QFrame>
#include <functional>
#include <map>

struct Shop;

/// A panel that the sales screen shows for a while. The rest of the screen stays usable. The panel's Alt keys
/// go before those of the screen.
class SalesPanel : public QFrame {
    Q_OBJECT
public:
    explicit SalesPanel(const char *name);

    virtual void focusFirst() = 0;
    /// False when this isn't one of its keys.
    bool pressKey(const QString &hotKey);
    /// Makes the panel listen for its hot keys itself, for when it stands in a window of its own.
    void ownHotKeys();

signals:
    void finished();

protected:
    Key *makeKey(const char *name, const char *caption, const QString &hotKey, Key::Look look,
                 const std::function<void()> &press);
    /// Starts the on-screen keyboard, after `focus` has chosen the field that it types into.
    Key *makeKeyboardKey(const char *name, const Shop &shop, const std::function<void()> &focus);
    virtual void pressEnter() = 0;
    void keyPressEvent(QKeyEvent *event) override;

private:
    std::map<QString, Key *> m_hotKeys;
};
