#pragma once
#include <QtGlobal>
#include <functional>
#include <memory>
#include <vector>

class QKeyEvent;
class QObject;
class QWidget;

constexpr int shortestCode = 4; ///< of those that are scanned
/// Whether the key ends the entry of a code.
bool endsCode(const QKeyEvent *key);
bool isPrinted(const QKeyEvent *key);
/// Whether this window is a till, which has the property "till", or lies over one.
bool isAtTill(const QWidget *window);

/// On a busy till, keys arrive before the dialog that they are meant for. They are kept, in their order,
/// until it has the keyboard.
class TypedAhead {
public:
    TypedAhead();
    ~TypedAhead();

    void keep(const QKeyEvent &key);
    /// Drops the last ones, because a scanner has typed them.
    void dropLast(qsizetype characters);
    /// Types the keys into the window in front when the program next waits for input, and so never within
    /// other work. Before that, `collect` may keep those that have arrived for that window meanwhile.
    void giveSoon(QObject *context, const std::function<void(QWidget *)> &collect);

    bool afterEntry = false; ///< the last key was Enter or Tab
    bool missed = false;     ///< a scan or a touch that came among the kept keys was lost

private:
    void give(const std::function<void(QWidget *)> &collect);
    bool wantsReading(const QWidget &front) const;
    void missCodes(QWidget *front);

    std::vector<std::unique_ptr<QKeyEvent>> m_keys;
};
