#include "framework/widgets/progress.h"
#include "base/text.h"
#include <QApplication>
#include <QElapsedTimer>
#include <QProgressDialog>
#include <QPushButton>

namespace {
constexpr int patience = 400; ///< milliseconds before a bar is worth its trouble

/// A bar that lets the work ask and tell: as long as another window waits for the user, it doesn't appear.
class Bar : public QProgressDialog {
public:
    Bar(const QString &what, QWidget *parent) : QProgressDialog(what, text("停止", "Stop"), 0, 1000, parent) {
        m_sinceStart.start();
        findChild<QPushButton *>()->setAutoDefault(false); // Enter once too often must not stop the work
    }

    void setVisible(bool visible) override {
        m_wanted = visible;
        if (!visible || QApplication::activeModalWidget() == m_below) QProgressDialog::setVisible(visible);
    }
    void tell(double part) {
        const int reached = int(part * maximum());
        if (m_sinceStart.elapsed() >= patience) forceShow();
        if (m_wanted && !isVisible()) setVisible(true);
        // The dialog does nothing for a value that it shows already, and wouldn't even notice its button.
        if (reached == value() && isVisible()) QApplication::processEvents();
        setValue(reached);
    }

private:
    QWidget *const m_below = QApplication::activeModalWidget();
    QElapsedTimer m_sinceStart;
    bool m_wanted = false;
};
}

bool withProgress(QWidget *parent, const QString &what, const std::function<bool(const Going &)> &work) {
    Bar dialog(what, parent);
    dialog.setWindowModality(Qt::ApplicationModal);
    dialog.setWindowTitle(text("訊息視窗", "Message window"));
    dialog.setMinimumDuration(patience);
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
