#pragma once
#include <QObject>

class Messages;

/// Whether an event waits while the program is busy and only keeps its screen alive: timers, except those
/// that only show something and have the property "runsWhileWaiting", and the closing of a window.
bool mustWait(const QObject &object, QEvent &event);

/// Says that this station waits for another one, and keeps the screen alive meanwhile. Keys, scans and
/// touches wait in their queue and count afterwards.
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
