#pragma once
#include <QStringList>

class QAbstractButton;
class QWidget;

/// What a machine can find wrong with a window as it stands on a screen, a sentence for each fault: it is too
/// large, a text is cut, a key has two meanings, or a control can't be worked by keyboard or by touch.
QStringList faultsOf(QWidget &window);

/// The caption of a button, or its name where it has only a picture.
QString captionOf(const QAbstractButton &button);
/// Whether it only does what a key of a keyboard does: a digit, turning a page, the on-screen keyboard.
bool standsForAKey(const QAbstractButton &button);
