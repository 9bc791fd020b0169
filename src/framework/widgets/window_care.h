#pragma once
#include <QEvent>
#include <QObject>
#include <QPoint>
#include <QPointer>

class QKeyEvent;
class QMouseEvent;

/// Tells the window in front that a scanner has typed a code into one of its fields, before its Enter arrives
/// there. Who accepts the event has dealt with the code, and the Enter is dropped.
struct ScanEvent : QEvent {
    static constexpr Type type = Type(QEvent::User + 1);
    explicit ScanEvent(const QString &code) : QEvent(type), code(code) { ignore(); }
    /// Removes the code from the field that it was typed into.
    void takeBack() const;
    const QString code;
};

/// Habits of all windows, kept for the whole application as its event filter:
/// a barcode scanned while a message waits doesn't press a button with its closing Enter, nor does one pay
/// that is scanned into a field with the property "pays"; other fields' windows are told of it (ScanEvent);
/// a double click whose first half closes or opens a window does nothing in the other one with its second
/// half; the window below a closed dialog gets the keys again, also where no window manager sees to it; a
/// dialog opens in the middle of its window, and one as large as a full screen covers the screen too, without
/// a frame; a right click offers to cut, copy and paste.
class WindowCare : public QObject {
public:
    using QObject::QObject;

    /// Milliseconds between two keys of a scanner. Nobody types a character and Enter that close together.
    int scannerPause = 30;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool endsScan(const QObject *receiver, const QKeyEvent *key);
    bool endsDoubleClick(QObject *window, const QMouseEvent *press);

    QString m_quick; ///< the last characters, as long as they came as fast as from a scanner
    quint64 m_lastCharacter = 0;
    struct {
        QPointer<QObject> window;
        QPoint place;
        quint64 time = 0; ///< milliseconds
    } m_press;            ///< the last one
};
