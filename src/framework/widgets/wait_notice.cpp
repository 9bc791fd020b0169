#include "framework/widgets/wait_notice.h"
#include "base/text.h"
#include "core/messages.h"
#include <QCoreApplication>
#include <QEvent>
#include <QVariant>

void WaitNotice::show(bool waiting) {
    if (std::exchange(m_shown, waiting) != waiting)
        m_messages.msgbox(waiting ? text("C正在等候其他工作站,請稍候,不要關機",
                                         "CWaiting for another station, please don't switch off")
                                  : QString());
    if (!waiting) return;
    qApp->installEventFilter(this);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::ExcludeSocketNotifiers);
    qApp->removeEventFilter(this);
}

bool WaitNotice::eventFilter(QObject *object, QEvent *event) { return mustWait(*object, *event); }

bool mustWait(const QObject &object, QEvent &event) {
    if (event.type() == QEvent::Timer) return !object.property("runsWhileWaiting").toBool();
    if (event.type() != QEvent::Close) return false;
    event.ignore();
    return true;
}
