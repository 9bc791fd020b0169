#include "framework/widgets/number_pad.h"
#include "base/text.h"
#include "framework/widgets/key.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QGridLayout>
#include <QLineEdit>

NumberPad::NumberPad(QWidget *parent) : QWidget(parent) {
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(theme::px(6));
    const auto add = [&](const QString &caption, Key::Look look, int row, int column, int rows,
                         const std::function<void(QLineEdit *)> &press) {
        auto *key = new Key(caption, {}, look);
        key->setObjectName("key" + caption);
        key->setMinimumSize(theme::px(72), theme::px(54));
        grid->addWidget(key, row, column, rows, 1);
        connect(key, &Key::clicked, this, [press] {
            auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
            if (field && !field->isReadOnly()) press(field);
        });
    };
    const char *const digits[] = {"7", "8", "9", "4", "5", "6", "1", "2", "3", "0", "00", "."};
    for (int i = 0; i < 12; ++i)
        add(digits[i], Key::Digit, i / 3, i % 3, 1,
            [digit = digits[i]](QLineEdit *field) { field->insert(digit); });
    add(text("退位", "Back"), Key::Plain, 0, 3, 2, [](QLineEdit *field) { field->backspace(); });
    add(text("清除", "Clear"), Key::Danger, 2, 3, 2, [](QLineEdit *field) { field->clear(); });
}
