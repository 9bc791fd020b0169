#include "framework/widgets/progress.h"
#include "base/text.h"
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
