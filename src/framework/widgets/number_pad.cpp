#include "framework/widgets/number_pad.h"
#include "base/text.h"
#include "framework/widgets/theme.h"
#include <QGridLayout>
#include <QLineEdit>

using theme::px;

NumberPad::NumberPad(QWidget *parent) : NumberPad({"0", "00", "."}, {}, {px(72), px(54)}) {
    setParent(parent);
    addErasers(3);
}

NumberPad::NumberPad(const QStringList &lastRow, Type type, QSize keySize)
    : m_type(std::move(type))
    , m_grid(new QGridLayout(this))
    , m_keySize(keySize.expandedTo({0, 0})) {
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setSpacing(px(6));
    const QStringList digits = QStringList{"7", "8", "9", "4", "5", "6", "1", "2", "3"} + lastRow;
    for (int i = 0; i < digits.size(); ++i) {
        if (digits[i].isEmpty()) continue;
        const bool wide = i + 1 < digits.size() && digits[i + 1].isEmpty();
        add(digits[i], i / 3, i % 3, std::bind(&NumberPad::type, this, digits[i]), Key::Digit,
            {wide ? 2 : 1, 1});
    }
}

Key *NumberPad::add(const QString &caption, int row, int column, const std::function<void()> &press,
                    Key::Look look, QSize span) {
    auto *key = new Key(caption, {}, look);
    key->setObjectName("key" + caption);
    connect(key, &Key::clicked, this, press);
    place(key, row, column, span);
    return key;
}

void NumberPad::place(QWidget *key, int row, int column, QSize span) {
    key->setMinimumSize(m_keySize);
    m_grid->addWidget(key, row, column, span.height(), span.width());
    m_grid->setColumnStretch(column + span.width() - 1, 1);
}

void NumberPad::addErasers(int column) {
    add(text("退位", "Back"), 0, column, [this] { withFocusedField(&QLineEdit::backspace); }, Key::Plain,
        {1, 2});
    add(text("清除", "Clear"), 2, column, [this] { withFocusedField(&QLineEdit::clear); }, Key::Danger,
        {1, 2});
}

void NumberPad::type(const QString &signs) {
    if (m_type) return m_type(signs);
    withFocusedField([&](QLineEdit *field) { field->insert(signs); });
}

void NumberPad::withFocusedField(const std::function<void(QLineEdit *)> &change) {
    auto *field = qobject_cast<QLineEdit *>(window()->focusWidget());
    if (field && !field->isReadOnly()) change(field);
}
