#include "pos/change_window.h"
#include "core/format.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/theme.h"
#include <QLabel>
#include <QTimer>

using namespace theme;

void showChange(const Desk &desk, Decimal change) {
    QDialog dialog(desk.parent);
    dialog.setObjectName("dispret");
    dialog.setWindowTitle("找零金額顯示");
    auto *column = new QVBoxLayout(&dialog);
    column->setContentsMargins(px(24), px(16), px(24), px(16));
    column->addWidget(label("找零金額", "title"), 0, Qt::AlignHCenter);
    auto *amount = label(amountText(desk.shop.settings, change));
    amount->setStyleSheet(QString("font-size: %1px; font-weight: bold").arg(px(72)));
    column->addWidget(amount, 0, Qt::AlignHCenter);
    auto *buttons = new ButtonRow;
    buttons->addMain("關閉", "Close", [&] { dialog.accept(); });
    column->addWidget(buttons);
    finishWindow(desk, dialog);
    QTimer::singleShot(10000, &dialog, &QDialog::accept);
    dialog.exec();
}
