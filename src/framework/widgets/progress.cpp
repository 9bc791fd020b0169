#include "framework/widgets/progress.h"
#include "base/text.h"
#include <QApplication>
#include <QProgressDialog>

bool withProgress(QWidget *parent, const QString &what, const std::function<bool(const Going &)> &work) {
    QProgressDialog dialog(what, text("停止", "Stop"), 0, 1000, parent);
    dialog.setWindowModality(Qt::ApplicationModal);
    dialog.setWindowTitle(text("訊息視窗", "Message window"));
    dialog.setMinimumDuration(400);
    dialog.setAutoReset(false);
    dialog.setValue(0);
    return work([&](double part) {
        dialog.setValue(int(part * 1000));
        return !dialog.wasCanceled();
    });
}

std::function<bool()> keepingAlive(const Going &going, double done) {
    return [going, done] {
        // Until the bar is there, a second touch would reach the button that began the work.
        const bool covered = qobject_cast<QProgressDialog *>(QApplication::activeModalWidget());
        QApplication::processEvents(covered ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
        return going(done);
    };
}
