#pragma once

class QInputMethodEvent;
class QObject;

/// Remembers what the input method shows underlined in this widget. WindowCare calls it for every widget.
void noteComposing(QObject *widget, const QInputMethodEvent &event);
/// Enters the characters that are still underlined in the widget with the focus.
void commitComposing();
