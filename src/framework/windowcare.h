#pragma once
#include <QElapsedTimer>
#include <QObject>

class QKeyEvent;

/// Habits of all windows, kept for the whole application as its event filter:
/// a barcode scanned while a message waits doesn't press a button with its closing Enter, nor does one pay that
/// is scanned into a field with the property "pays"; the window below a closed dialog gets the keys again, also
/// where no window manager sees to it; a dialog opens in the middle of its window, and one as large as a full
/// screen covers the screen too, without a frame; a right click offers to cut, copy and paste.
class WindowCare : public QObject {
public:
    using QObject::QObject;

    /// Milliseconds between two keys of a scanner. Nobody types a character and Enter that close together.
    int scannerPause = 30;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool endsScan(const QKeyEvent *key);
    QElapsedTimer m_sinceCharacter;
};
