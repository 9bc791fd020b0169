/*
 * Filters events of the whole application and acts on show, hide, key and right-click events; the
 * others pass untouched. endsScan() decides from the time since the last printable character
 * whether an Enter or Space is swallowed. That timer is started only while a modal window is
 * active, so characters from before don't count.
 */
#include "framework/windowcare.h"
#include "framework/editmenu.h"
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>

static bool takesText(QWidget *widget) {
    return qobject_cast<QLineEdit *>(widget) || qobject_cast<QAbstractSpinBox *>(widget) ||
           qobject_cast<QPlainTextEdit *>(widget) || qobject_cast<QTextEdit *>(widget);
}

/// The window that waits behind a modal dialog.
static QWidget *behind(QObject *object) {
    const auto *dialog = qobject_cast<QDialog *>(object);
    return dialog && dialog->isModal() && dialog->parentWidget() ? dialog->parentWidget()->window() : nullptr;
}

bool WindowCare::eventFilter(QObject *object, QEvent *event) {
    switch (event->type()) {
    case QEvent::Show:
        if (QWidget *below = behind(object)) {
            auto *window = static_cast<QWidget *>(object);
            const QWidget *first = below;
            while (first->parentWidget()) first = first->parentWidget();
            // Centring takes the middle of both: a window at (100, 100) of 800 x 600 has its
            // centre at (499, 399), so a dialog of 400 x 200 moves to (300, 300).
            if (first->isFullScreen() && window->size() == first->size())
                window->setWindowState(Qt::WindowFullScreen);
            else if (!window->testAttribute(Qt::WA_Moved)) // window managers have ideas of their own
                window->move(below->geometry().center() - window->rect().center());
        }
        return false;
    case QEvent::Hide:
        if (QWidget *below = behind(object)) below->activateWindow();
        return false;
    case QEvent::KeyPress: {
        auto *key = static_cast<QKeyEvent *>(event);
        if (qobject_cast<QComboBox *>(object) && key->key() == Qt::Key_F4) {
            // Qt offers an ignored key to the parent widget next, though the filter keeps it from
            // the combo box.
            key->ignore(); // it undoes, and doesn't open the list of choices
            return true;
        }
        return object->isWidgetType() && endsScan(key);
    }
    case QEvent::ContextMenu:
        return object->isWidgetType() &&
               showEditMenu(static_cast<QWidget *>(object), static_cast<QContextMenuEvent *>(event));
    default: return false;
    }
}

/// Whether this key would press a button only because a scanner sent it.
bool WindowCare::endsScan(const QKeyEvent *key) {
    if (!QApplication::activeModalWidget()) return false;
    const bool presses =
        key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter || key->key() == Qt::Key_Space;
    // Worked out before the timer restarts, since a space is printable too and would count as
    // scanned right after itself. With a pause of 30, Enter 10 ms after a digit counts as scanned,
    // after 200 ms it doesn't.
    const bool scanned = m_sinceCharacter.isValid() && m_sinceCharacter.elapsed() < scannerPause;
    if (!key->text().isEmpty() && key->text()[0].isPrint()) m_sinceCharacter.start();
    QWidget *focus = QApplication::focusWidget();
    // No focus at all counts as no text field, which keeps property() from a null pointer.
    return presses && scanned && (!takesText(focus) || focus->property("pays").toBool());
}
