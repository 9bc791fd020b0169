/*
 * Builds a context menu for the clicked field and runs it until it closes. fieldOf() turns the
 * click into the field that is meant, stateOf() tells which entries make sense there, and
 * showEditMenu() joins both with the window's own actions.
 */
#include "framework/widgets/edit_menu.h"
#include "base/text.h"
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>

namespace {
struct State {
    bool selected, empty, readOnly;
};

std::optional<State> stateOf(const QWidget *widget) {
    // Hidden text, such as a password, counts as not selected, so that the menu enables neither
    // cut nor copy.
    if (const auto *line = qobject_cast<const QLineEdit *>(widget))
        return State{line->hasSelectedText() && line->echoMode() == QLineEdit::Normal, line->text().isEmpty(),
                     line->isReadOnly()};
    if (const auto *memo = qobject_cast<const QPlainTextEdit *>(widget))
        return State{memo->textCursor().hasSelection(), memo->document()->isEmpty(), memo->isReadOnly()};
    return std::nullopt;
}

/// A right click arrives at the inner part of a field with several lines.
QWidget *fieldOf(QWidget *clicked) {
    if (clicked->isWindow()) return clicked->focusWidget();
    if (qobject_cast<QPlainTextEdit *>(clicked->parentWidget())) return clicked->parentWidget();
    return clicked;
}
}

bool showEditMenu(QWidget *clicked, QContextMenuEvent *event) {
    QWidget *field = fieldOf(clicked);
    // The field is null when nothing in the window has the focus; stateOf() then gives nothing,
    // and the next line doesn't touch the field.
    auto state = stateOf(field);
    if (state && field->contextMenuPolicy() != Qt::DefaultContextMenu) state.reset();
    const QList<QAction *> entries =
        clicked->isWindow() ? clicked->findChildren<QAction *>("pshortcut", Qt::FindDirectChildrenOnly)
                            : QList<QAction *>();
    if (!state && entries.isEmpty()) return false;
    // Reached only for a window with entries of its own: the four edit entries show greyed, and
    // the window becomes the menu's parent.
    if (!state) state = {false, true, true}, field = clicked;
    QMenu menu(field);
    const auto add = [&](const char *chinese, const char *english, bool possible, const char *slot) {
        menu.addAction(text(chinese, english), field, [=] { QMetaObject::invokeMethod(field, slot); })
            ->setEnabled(possible);
    };
    add("剪  下", "Cut", state->selected && !state->readOnly, "cut");
    add("複  製", "Copy", state->selected, "copy");
    add("貼 上", "Paste", !state->readOnly, "paste");
    add("全 選", "Select all", !state->empty, "selectAll");
    if (!entries.isEmpty()) menu.addSeparator();
    menu.addActions(entries);
    event->accept();
    menu.exec(event->globalPos());
    return true;
}
