/*
 * Gives beside() the work and a step that calls `meanwhile`, if given, then handles window events.
 */
#include "framework/widgets/background.h"
#include "base/beside.h"
#include <QCoreApplication>

void inBackground(const std::function<void()> &work, const std::function<void()> &meanwhile) {
    beside(work, [&] {
        if (meanwhile) meanwhile();
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    });
}
