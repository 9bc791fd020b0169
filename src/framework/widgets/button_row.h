#pragma once
#include <QWidget>
#include <functional>

class QHBoxLayout;
class QPushButton;

/// The buttons at the foot of a dialog, large enough for a finger. Texts are given in both languages.
class ButtonRow : public QWidget {
public:
    explicit ButtonRow(QWidget *parent = nullptr);
    QPushButton *add(const char *chinese, const char *english, const std::function<void()> &pressed);
    /// The one filled button. Enter presses it, unless the keyboard has led to another one.
    QPushButton *addMain(const char *chinese, const char *english, const std::function<void()> &pressed);
    /// Rejects the window, as Esc does. A touch on it leaves no field first, which would refuse a wrong entry
    /// and keep the window open.
    QPushButton *addLeave(const char *chinese, const char *english);
    void stretch();

private:
    QHBoxLayout *m_row;
};
