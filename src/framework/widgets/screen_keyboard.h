#pragma once

class QToolButton;
class QWidget;
struct Shop;

/// Starts the on-screen keyboard, a program that the settings name. Says so when there is none.
void showScreenKeyboard(const Shop &shop);
/// The button for it, which stands at the right end of a window's title line and leaves the focus in its
/// field.
QToolButton *keyboardButton(const Shop &shop);

/// Window managers keep a full screen above everything, the keyboard too. So once the keyboard has been
/// called, the large windows fill the desktop as ordinary ones without a frame.
void fillBelowKeyboard(QWidget &window);
bool fillsBelowKeyboard(const QWidget &window);
