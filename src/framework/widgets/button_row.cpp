/*
 * Builds rows of dialog buttons whose Enter key follows the keyboard focus but not a touch. add()
 * makes the button, and addMain() and addLeave() change what it made. RowButton remembers how it
 * got the focus and either clicks itself on Enter or leaves the key to QPushButton.
 */
#include "framework/widgets/button_row.h"
#include "base/text.h"
#include "framework/widgets/theme.h"
#include <QDialog>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPushButton>

using theme::px;

namespace {
/// Enter presses the button that Tab or an arrow has led to. After a touch it stays with the main button.
class RowButton : public QPushButton {
public:
    using QPushButton::QPushButton;

private:
    void focusInEvent(QFocusEvent *event) override {
        // A dialog that opens pretends a Tab to a button which doesn't have the focus yet.
        const auto reason = event->reason();
        // Coming back to the window doesn't say how the button was reached, so the earlier answer
        // stays.
        if (reason != Qt::ActiveWindowFocusReason)
            m_chosen = hasFocus() && (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason);
        QPushButton::focusInEvent(event);
    }
    void keyPressEvent(QKeyEvent *event) override {
        if (m_chosen && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)) return click();
        QPushButton::keyPressEvent(event);
    }

    bool m_chosen = false;
};
}

ButtonRow::ButtonRow(QWidget *parent) : QWidget(parent), m_row(new QHBoxLayout(this)) {
    m_row->setContentsMargins(0, 0, 0, 0);
    m_row->setSpacing(px(8));
}

QPushButton *ButtonRow::add(const char *chinese, const char *english, const std::function<void()> &pressed) {
    auto *button = new RowButton(text(chinese, english));
    button->setProperty("touch", true);
    // As an auto-default button it would become the dialog's default on getting the focus, and
    // Enter after a touch would press it instead of the main button.
    button->setAutoDefault(false);
    m_row->addWidget(button);
    connect(button, &QPushButton::clicked, this, pressed);
    return button;
}

QPushButton *ButtonRow::addMain(const char *chinese, const char *english,
                                const std::function<void()> &pressed) {
    QPushButton *button = add(chinese, english, pressed);
    button->setProperty("kind", "main");
    button->setDefault(true);
    return button;
}

QPushButton *ButtonRow::addLeave(const char *chinese, const char *english) {
    // window() is asked at the press, so the row may be put into its dialog later; that window
    // must be a QDialog.
    QPushButton *button = add(chinese, english, [this] { static_cast<QDialog *>(window())->reject(); });
    button->setFocusPolicy(Qt::TabFocus);
    return button;
}

void ButtonRow::stretch() { m_row->addStretch(); }
