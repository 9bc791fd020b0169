#include "framework/widgets/background.h"
#include <QCoreApplication>
#include <future>

void inBackground(const std::function<void()> &work, const std::function<void()> &meanwhile) {
    std::future<void> done = std::async(std::launch::async, work);
    while (done.wait_for(std::chrono::milliseconds(25)) != std::future_status::ready) {
        if (meanwhile) meanwhile();
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
    done.get();
}
