#include "devices/weighing.h"
#include "devices/scale.h"
#include "framework/widgets/button_row.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QBoxLayout>
#include <QDialog>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

using theme::px;

namespace {
class WaitWindow : public QDialog {
public:
    explicit WaitWindow(QWidget *parent) : QDialog(parent) {
        setObjectName("readweight");
        setWindowTitle("電子秤");
        setModal(true);
        setMinimumWidth(px(360));
        auto *buttons = new ButtonRow(this);
        buttons->stretch();
        buttons->addLeave("取消", "Cancel")->setFocusPolicy(Qt::NoFocus);
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(px(24), px(24), px(24), px(20));
        column->setSpacing(px(24));
        column->addWidget(theme::label("秤重讀取中", "message"));
        column->addWidget(buttons);
        setFocus();
    }
    Patience patience = Patience::Waits;

protected:
    void reject() override {
        patience = Patience::GivesUp;
        QDialog::reject();
    }
    void mousePressEvent(QMouseEvent *) override { patience = std::max(patience, Patience::ReadNow); }
    void keyPressEvent(QKeyEvent *event) override {
        if (event->key() == Qt::Key_Escape) return reject();
        patience = std::max(patience, Patience::ReadNow);
    }
};
}

std::optional<Weight> weigh(const Desk &desk, Setting port) {
    const Settings &settings = desk.shop.settings;
    // A scale that answers at once needs no window, and what is scanned meanwhile waits its turn.
    const int unnoticed = settings.number(Setting::scale_wait_seconds) > 0 ? 0 : 800; // ms
    WaitWindow window(desk.parent);
    QElapsedTimer waited;
    waited.start();
    return readweight(desk.shop, settings.number(port), [&] {
        if (waited.elapsed() >= unnoticed) {
            window.show();
            QApplication::processEvents();
        }
        return window.patience;
    });
}
