#include "framework/widgets/window_care.h"
#include "framework/widgets/edit_menu.h"
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QStyleHints>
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
            key->ignore(); // it undoes, and doesn't open the list of choices
            return true;
        }
        return object->isWidgetType() && endsScan(object, key);
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        return object->isWindowType() && endsDoubleClick(object, static_cast<QMouseEvent *>(event));
    case QEvent::ContextMenu:
        return object->isWidgetType() &&
               showEditMenu(static_cast<QWidget *>(object), static_cast<QContextMenuEvent *>(event));
    default: return false;
    }
}

void ScanEvent::takeBack() const {
    if (auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        field && field->text().endsWith(code))
        field->setText(field->text().chopped(code.size()));
}

/// Whether this key is no more than the end of a scanned code.
bool WindowCare::endsScan(const QObject *receiver, const QKeyEvent *key) {
    constexpr int shortestCode = 4;
    QWidget *window = QApplication::activeModalWidget(), *focus = QApplication::focusWidget();
    if (!window) return false;
    const bool enter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    const bool quick = key->timestamp() - m_lastCharacter < quint64(scannerPause);
    if (const QString typed = key->text(); !typed.isEmpty() && typed[0].isPrint() && receiver == focus) {
        m_quick = quick ? m_quick + typed : typed;
        m_lastCharacter = key->timestamp();
    }
    if (!takesText(focus) || focus->property("pays").toBool())
        return quick && (enter || key->key() == Qt::Key_Space);
    if (!enter) return false;
    ScanEvent scan(std::exchange(m_quick, {}));
    if (quick && scan.code.size() >= shortestCode) QCoreApplication::sendEvent(window, &scan);
    return scan.isAccepted();
}

bool WindowCare::endsDoubleClick(QObject *window, const QMouseEvent *press) {
    constexpr int finger = 20; // pixels between two touches of the same place
    const QPoint place = press->globalPosition().toPoint();
    const bool ends =
        window != m_press.window && (place - m_press.place).manhattanLength() < finger &&
        press->timestamp() - m_press.time < quint64(QApplication::styleHints()->mouseDoubleClickInterval());
    if (!ends) m_press = {window, place, press->timestamp()};
    return ends;
}
