#include "framework/windowcare.h"
#include <QAbstractSpinBox>
#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>

static bool takesText(QObject *object) {
    return qobject_cast<QLineEdit *>(object) || qobject_cast<QAbstractSpinBox *>(object) ||
           qobject_cast<QPlainTextEdit *>(object) || qobject_cast<QTextEdit *>(object);
}

bool WindowCare::eventFilter(QObject *object, QEvent *event) {
    if (event->type() == QEvent::Hide) {
        const auto *dialog = qobject_cast<QDialog *>(object);
        if (dialog && dialog->isModal() && dialog->parentWidget())
            dialog->parentWidget()->window()->activateWindow();
        return false;
    }
    if (event->type() != QEvent::KeyPress || !object->isWidgetType() || !QApplication::activeModalWidget())
        return false;
    const auto *key = static_cast<QKeyEvent *>(event);
    const bool presses =
        key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter || key->key() == Qt::Key_Space;
    const bool scanned = m_sinceCharacter.isValid() && m_sinceCharacter.elapsed() < scannerPause;
    if (!key->text().isEmpty() && key->text()[0].isPrint()) m_sinceCharacter.start();
    return presses && scanned && !takesText(object);
}
