#include "framework/widgets/option_group.h"
#include "framework/widgets/theme.h"
#include <QBoxLayout>
#include <QButtonGroup>
#include <QKeyEvent>
#include <QRadioButton>

OptionGroup::OptionGroup(const std::vector<std::pair<QString, QString>> &choices, Qt::Orientation orientation)
    : m_buttons(new QButtonGroup(this)) {
    const bool row = orientation == Qt::Horizontal;
    auto *layout = new QBoxLayout(row ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(theme::px(row ? 12 : 6));
    for (const auto &[value, caption] : choices) {
        auto *button = new QRadioButton(caption);
        button->setObjectName(value);
        button->installEventFilter(this);
        m_buttons->addButton(button);
        layout->addWidget(button);
        if (!focusProxy()) setFocusProxy(button);
    }
    if (row) layout->addStretch();
    setValue(choices.front().first);
    connect(m_buttons, &QButtonGroup::buttonClicked, this, &OptionGroup::chosen);
    connect(m_buttons, &QButtonGroup::buttonToggled, this, [this](QAbstractButton *button, bool on) {
        if (on) setFocusProxy(button);
    });
}

QString OptionGroup::value() const {
    const QAbstractButton *button = m_buttons->checkedButton();
    return button ? button->objectName() : QString();
}

void OptionGroup::setValue(const QString &value) {
    m_buttons->setExclusive(false); // an exclusive group can't have all its buttons unchecked
    for (QAbstractButton *button : m_buttons->buttons()) button->setChecked(button->objectName() == value);
    m_buttons->setExclusive(true);
}

/// Arrows go from choice to choice. While there is none, the first arrow makes one.
bool OptionGroup::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::KeyPress || m_buttons->checkedButton()) return false;
    const int key = static_cast<QKeyEvent *>(event)->key();
    if (key < Qt::Key_Left || key > Qt::Key_Down) return false;
    static_cast<QAbstractButton *>(watched)->click();
    return true;
}

void OptionGroup::setReadOnly(bool readOnly) {
    setAttribute(Qt::WA_TransparentForMouseEvents, readOnly);
    for (QAbstractButton *button : m_buttons->buttons())
        button->setFocusPolicy(readOnly ? Qt::NoFocus : Qt::StrongFocus);
}
