#pragma once
#include <QObject>

class Messages;

/// Says that this station waits for another one, and keeps the screen alive meanwhile. Keys, scans and
/// touches wait in their queue and count afterwards. Timers wait too, except those that only show something:
/// they have the property "runsWhileWaiting".
class WaitNotice : public QObject {
public:
    explicit WaitNotice(Messages &messages) : m_messages(messages) {}
    /// For StoreHooks::waiting.
    void show(bool waiting);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    Messages &m_messages;
    bool m_shown = false;
};
