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
    void stretch();

private:
    QHBoxLayout *m_row;
};
