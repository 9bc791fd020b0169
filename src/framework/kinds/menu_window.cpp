#include "framework/kinds/menu_window.h"
#include "framework/widgets/key.h"
#include "framework/widgets/theme.h"
#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

using theme::px;

MenuWindow::MenuWindow(const Desk &opener, const QString &name, const QString &title, const QString &remark,
                       const QString &leave)
    : QDialog(opener.parent)
    , desk(opener.under(this))
    , rows(new QVBoxLayout(this)) {
    setObjectName(name);
    setWindowTitle(title);
    rows->setContentsMargins(px(12), px(10), px(12), px(12));
    rows->setSpacing(px(10));
    auto *head = new QHBoxLayout;
    head->addWidget(theme::label(title, "title"));
    head->addSpacing(px(16));
    head->addWidget(theme::label(remark, "caption"), 1);
    auto *back = new Key(leave, "F9");
    back->setObjectName("Shape20");
    back->setFixedSize(px(100), px(52));
    connect(back, &Key::clicked, this, &QDialog::reject);
    head->addWidget(back);
    rows->addLayout(head);
}

QPushButton *MenuWindow::button(const QString &name, const QString &caption,
                                const std::function<void()> &pressed) {
    auto *made = new QPushButton(caption);
    made->setObjectName(name);
    made->setProperty("touch", true);
    connect(made, &QPushButton::clicked, this, pressed);
    made->installEventFilter(this);
    return m_buttons.emplace_back(made);
}

void MenuWindow::showEvent(QShowEvent *event) {
    if (!m_buttons.empty() && !event->spontaneous()) m_buttons.front()->setFocus();
    QDialog::showEvent(event);
}

void MenuWindow::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_F9)
        reject();
    else
        QDialog::keyPressEvent(event);
}

/// Arrows go to the neighbour; the buttons themselves would only know the next and the last one.
bool MenuWindow::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::KeyPress) return QDialog::eventFilter(watched, event);
    switch (static_cast<QKeyEvent *>(event)->key()) {
    case Qt::Key_Left: return step(-1, 0);
    case Qt::Key_Right: return step(1, 0);
    case Qt::Key_Up: return step(0, -1);
    case Qt::Key_Down: return step(0, 1);
    default: return QDialog::eventFilter(watched, event);
    }
}

/// Moves the focus to the nearest button in this direction.
bool MenuWindow::step(int x, int y) {
    const auto centre = [this](QWidget *button) { return button->mapTo(this, button->rect().center()); };
    QWidget *now = focusWidget(), *nearest = nullptr;
    int least = INT_MAX;
    for (QPushButton *button : m_buttons) {
        const QPoint way = centre(button) - centre(now ? now : m_buttons.front());
        const int ahead = way.x() * x + way.y() * y, aside = std::abs(way.x() * y) + std::abs(way.y() * x);
        if (button->isHidden() || ahead <= 0 || ahead + 3 * aside >= least) continue;
        least = ahead + 3 * aside;
        nearest = button;
    }
    if (nearest) nearest->setFocus();
    return true;
}
