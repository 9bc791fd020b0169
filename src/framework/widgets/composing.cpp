/*
 * Keeps the text that an input method is still composing as a property of the widget, and later
 * enters it there by force if need be.
 */
#include "framework/widgets/composing.h"
#include <QApplication>
#include <QInputMethodEvent>
#include <QWidget>

static constexpr const char *underlined = "underlined", *committed = "committed";

void noteComposing(QObject *widget, const QInputMethodEvent &event) {
    widget->setProperty(underlined, event.preeditString());
    if (!event.commitString().isEmpty()) widget->setProperty(committed, true);
}

void commitComposing() {
    QWidget *focus = QApplication::focusWidget();
    const QString text = focus ? focus->property(underlined).toString() : QString();
    if (text.isEmpty()) return;
    // Cleared first, so that a true value below means that commit() or reset() made
    // noteComposing() see a commit; the text then isn't entered twice.
    focus->setProperty(committed, false);
    // Input methods differ: some enter the characters when asked to, fcitx when it is reset, others never.
    QApplication::inputMethod()->commit();
    QApplication::inputMethod()->reset();
    if (focus->property(committed).toBool()) return;
    QInputMethodEvent event;
    event.setCommitString(text);
    QApplication::sendEvent(focus, &event);
}
