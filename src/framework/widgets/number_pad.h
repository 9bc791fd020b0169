#pragma once
#include <QWidget>

/// Digits for the field that has the focus.
class NumberPad : public QWidget {
public:
    explicit NumberPad(QWidget *parent = nullptr);
};
