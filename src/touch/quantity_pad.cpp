#include "framework/forms/dialog.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "touch/compact_order.h"
#include <QLineEdit>

Decimal touch::askQuantity(const Desk &desk, Decimal start, Decimal ifCancelled) {
    Dialog dialog(desk, "qtyadd", "數量輸入視窗", "idnoadd");
    // Some window managers give every title bar a close box, so it has only the title of its own.
    dialog.setWindowFlags(Qt::Dialog | Qt::FramelessWindowHint);
    dialog.setStyleSheet("#qtyadd { border: 2px solid " + theme::colour("edge").name() + " }");
    auto *entry = dialog.add(new QLineEdit(start.text(0)));
    entry->setObjectName("Stextbox1");
    entry->setAlignment(Qt::AlignRight);
    entry->setMaxLength(13);
    const auto value = [&] { return Decimal::leading(entry->text().trimmed()); };
    const auto write = [&](const QString &text) {
        entry->setText(text);
        entry->setFocus();
    };

    const auto type = [&](const QString &digit) { write(entry->text().trimmed() + digit); };
    auto *pad = dialog.add(new NumberPad({"0", ""}, type, {theme::px(84), theme::px(58)}), 1);
    const auto erase = [&] { write(entry->text().trimmed().left(entry->text().trimmed().size() - 1)); };
    pad->add("Backspace", 3, 2, erase, Key::Plain, {2, 1});
    pad->add("+1", 0, 3, [&] { write((value() + 1).text(0)); });
    pad->add("-1", 1, 3, [&] { write(std::max(value() - 1, Decimal()).text(0)); }, Key::Plain, {1, 2});

    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] { dialog.accept(); });
    entry->setFocus();
    // A dialog highlights its first field as it opens, but the digits go behind what is there.
    QMetaObject::invokeMethod(entry, &QLineEdit::deselect, Qt::QueuedConnection);
    return dialog.ask() ? std::max(value().rounded(3), Decimal()) : ifCancelled;
}
