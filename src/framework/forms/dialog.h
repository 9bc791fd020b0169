#pragma once
#include "framework/widgets/button_row.h"
#include "framework/widgets/desk.h"
#include <QDialog>
#include <QVBoxLayout>

class Form;
class QAbstractButton;

/// A small window over the one that opens it: a title, whatever is added, and the buttons.
///
///     Dialog dialog(desk, "recpadd", "購買設定");
///     auto *form = dialog.add(new Form(dialog.desk, fields));
///     dialog.buttons->addMain("確定", "OK", [&] { dialog.accept(); });
///     if (dialog.ask(form)) ...
class Dialog : public QDialog {
public:
    /// `name` is also that of its script, unless it shares the `script` of other windows.
    Dialog(const Desk &opener, const QString &name, const QString &title, const QString &script = {});

    template<class Widget>
    Widget *add(Widget *widget, int stretch = 0) {
        m_column->addWidget(widget, stretch);
        return widget;
    }
    /// Shows it until it closes, with the caret in the form's first field. True when it was accepted.
    bool ask(Form *form = nullptr);
    /// The same with the buttons 取消 and 確定, which accepts only what passes the form's check.
    bool confirm(Form *form);

    /// Gives it the button for the on-screen keyboard. A dialog that opens with a field to type into and
    /// without a number pad gets it by itself.
    QAbstractButton *addKeyboard();
    void setVisible(bool visible) override;

    const Desk desk; ///< for the windows that it opens
    ButtonRow *const buttons;

private:
    QVBoxLayout *m_column;
    QHBoxLayout *m_titleLine;
    QAbstractButton *m_keyboard = nullptr;
};
