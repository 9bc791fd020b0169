#pragma once
#include "framework/widgets/composing.h"
#include <QCoreApplication>
#include <QEvent>

/// This event is sent to a form before it is checked. Whatever holds input for one of its fields enters it
/// then.
constexpr QEvent::Type pendingInputEvent = QEvent::Type(QEvent::User + 10);

/// Enters what the user has typed but the form doesn't hold yet: characters that the input method still
/// underlines, and the line of a keypad.
inline void takePendingInput(QObject &form) {
    commitComposing();
    QEvent event(pendingInputEvent);
    QCoreApplication::sendEvent(&form, &event);
}
