#pragma once
#include "framework/widgets/desk.h"
#include <QDialog>

class QPushButton;
class QVBoxLayout;

/// What all menus share: a title, the key that leaves, and large buttons between which the arrows move.
class MenuWindow : public QDialog {
public:
    /// `remark` stands beside the title, `leave` on the key that closes the menu.
    MenuWindow(const Desk &opener, const QString &name, const QString &title, const QString &remark,
               const QString &leave);

    /// A button for the caller to place. The first one made has the focus.
    QPushButton *button(const QString &name, const QString &caption, const std::function<void()> &pressed);

    const Desk desk;         ///< for the windows that it opens
    QVBoxLayout *const rows; ///< below the title

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    bool step(int x, int y);

    std::vector<QPushButton *> m_buttons;
};
