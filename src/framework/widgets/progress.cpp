#include "framework/widgets/progress.h"
#include "base/text.h"
#include <QApplication>
#include <QProgressDialog>

namespace {
/// A bar that lets the work ask and tell: as long as another window waits for the user, it doesn't appear.
class Bar : public QProgressDialog {
public:
    using QProgressDialog::QProgressDialog;

    void setVisible(bool visible) override {
        m_wanted = visible;
        if (!visible || QApplication::activeModalWidget() == m_below) QProgressDialog::setVisible(visible);
    }
    void tell(double part) {
        if (m_wanted && !isVisible()) setVisible(true);
        setValue(int(part * maximum()));
    }

private:
    QWidget *const m_below = QApplication::activeModalWidget();
    bool m_wanted = false;
};
}

bool withProgress(QWidget *parent, const QString &what, const std::function<bool(const Going &)> &work) {
    Bar dialog(what, text("停止", "Stop"), 0, 1000, parent);
    dialog.setWindowModality(Qt::ApplicationModal);
    dialog.setWindowTitle(text("訊息視窗", "Message window"));
    dialog.setMinimumDuration(400);
    dialog.setAutoReset(false);
    dialog.setValue(0);
    return work([&](double part) {
        dialog.tell(part);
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
