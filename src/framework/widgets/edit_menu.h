#pragma once
class QContextMenuEvent;
class QWidget;

/// Cut, copy, paste and select all for a right click on a text field, or for the field in use when the click
/// was on the window itself, then with the window's own entries. False when the widget is neither.
bool showEditMenu(QWidget *clicked, QContextMenuEvent *event);
