#pragma once
#include "framework/desk.h"
#include "framework/theme.h"
#include "support/testshop.h"
#include <QApplication>
#include <QTest>
#include <QWidget>

/// A shop with windows.
struct TestDesk {
    TestShop shop;
    WindowTable windows;
    Desk desk{shop, windows};

    TestDesk() { theme::apply(*qApp, 1.0); }
};

/// Shows a window as the active one, at the size of a small screen unless it has its own.
inline void show(QWidget &window, QSize size = {1024, 768}) {
    if (size.isValid()) window.resize(size);
    window.setVisible(true);
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
}

/// Types into whatever has the focus, as a keyboard does: it shows when the focus is wrong.
inline void type(QWidget &window, const QString &keys) {
    for (QChar c : keys) QTest::keyClick(window.windowHandle(), c.toLatin1());
}
inline void press(QWidget &window, Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
    QTest::keyClick(window.windowHandle(), key, modifiers);
    QCoreApplication::processEvents();
}

/// Saves a picture of the window when the environment names a folder in PICTURES.
inline void picture(QWidget &window, const QString &name) {
    if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
        window.grab().save(folder + '/' + name + ".png");
}
