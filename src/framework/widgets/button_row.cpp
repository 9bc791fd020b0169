#include "framework/widgets/button_row.h"
#include "base/text.h"
#include "framework/widgets/theme.h"
#include <QHBoxLayout>
#include <QPushButton>

using theme::px;

ButtonRow::ButtonRow(QWidget *parent) : QWidget(parent), m_row(new QHBoxLayout(this)) {
    m_row->setContentsMargins(0, 0, 0, 0);
    m_row->setSpacing(px(8));
}

QPushButton *ButtonRow::add(const char *chinese, const char *english, const std::function<void()> &pressed) {
    auto *button = new QPushButton(text(chinese, english));
    button->setProperty("touch", true);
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

void ButtonRow::stretch() { m_row->addStretch(); }
