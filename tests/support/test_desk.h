#pragma once
#include "framework/widgets/desk.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_care.h"
#include "support/test_shop.h"
#include <QApplication>
#include <QDialog>
#include <QPointer>
#include <QTest>
#include <QTimer>
#include <QWidget>

/// A shop with windows.
struct TestDesk {
    TestShop shop;
    WindowTable windows;
    Desk desk{shop, windows};

    TestDesk() { theme::apply(*qApp, 1.0); }
};

/// The habits of all windows, for as long as it lives. It takes no keys for a scanner's: a test types faster.
struct TestCare : WindowCare {
    TestCare() {
        scannerPause = 0;
        qApp->installEventFilter(this);
    }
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

/// Types a code as a scanner does, however slow the machine is.
inline void scan(TestCare &care, QWidget &front, const QString &code) {
    type(front, code.first(1)); // belongs to nothing that was typed before it
    care.scannerPause = 60'000;
    type(front, code.sliced(1) + '\r');
    care.scannerPause = 0;
}

/// Saves a picture of the window when the environment names a folder in PICTURES.
inline void picture(QWidget &window, const QString &name) {
    if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
        window.grab().save(folder + '/' + name + ".png");
}

/// Does something in the dialog that the next step opens: a dialog waits inside the call that shows it.
inline void inDialog(const std::function<void(QWidget &)> &steps) {
    auto *timer = new QTimer(qApp);
    // Not a plain pointer: the next dialog may come to lie at the address of this one.
    const QPointer<QWidget> before = QApplication::activeModalWidget();
    QObject::connect(timer, &QTimer::timeout, qApp, [=, tries = 0]() mutable {
        QWidget *dialog = QApplication::activeModalWidget();
        const bool opened = dialog && dialog != before;
        if (!opened && ++tries < 100) return; // a key press lets timers run before it arrives
        timer->stop();
        timer->deleteLater();
        ASSERT_TRUE(opened) << "no dialog was opened";
        // Not qWaitForWindowActive(): it is content while the window behind the dialog still has the
        // keyboard.
        ASSERT_TRUE(QTest::qWaitFor([&] { return dialog->isActiveWindow(); }));
        steps(*dialog);
        if (dialog == QApplication::activeModalWidget()) {
            ADD_FAILURE() << "the dialog stayed open: " << dialog->objectName().toStdString();
            static_cast<QDialog *>(dialog)->done(0); // reject() is refused while a record is typed
        }
    });
    timer->start(1);
}
