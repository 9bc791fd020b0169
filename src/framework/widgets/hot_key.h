#pragma once
#include <QAbstractButton>
#include <QShortcut>

/// The key clicks the button at once. A button's own shortcut waits a tenth of a second, too long for a
/// cashier.
inline void setHotKey(QAbstractButton *button, const QKeySequence &key) {
    button->setShortcut({});
    QObject::connect(new QShortcut(key, button), &QShortcut::activated, button, &QAbstractButton::click);
}
