#pragma once

class QToolButton;
struct Shop;

/// Starts the on-screen keyboard, a program that the settings name. Says so when there is none.
void showScreenKeyboard(const Shop &shop);
/// The button for it, which stands at the right end of a window's title line and leaves the focus in its
/// field.
QToolButton *keyboardButton(const Shop &shop);
