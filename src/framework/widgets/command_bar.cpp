/*
 * Builds the bar of commands and the bar for moving between records from two constant tables. A
 * button's object name comes from its table entry; it is what the signal pressed() carries and
 * what the bars use to find the button again. Rights and settings decide once, in the constructor,
 * what is visible, while setEditing() and setPlace() switch buttons on and off afterwards.
 * barButton() and wordButton() make single buttons with the same rule for keys and focus.
 */
#include "framework/widgets/command_bar.h"
#include "base/text.h"
#include "core/accounts.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/theme.h"
#include <QHBoxLayout>
#include <QToolButton>

using namespace theme;

namespace {
// The letter after & in a caption is its key with Alt, so the letters must differ among buttons
// that share a window.
struct Command {
    const char *name, *chinese, *english, *tip, *englishTip, *icon;
    std::optional<Session::Right> right = {}; ///< none: everybody's
    // The button is enabled only in the matching state: true for while something is edited, false
    // for the rest of the time.
    bool whileEditing = false, gapAfter = false;
    const char *accent = "";
};

// The order here is the order in the bar. An entry without a right, such as savebtn, is shown to
// everybody.
constexpr Command commands[] = {
    {"newbtn", "新增&A", "New&A", "新增", "new data", "add", Session::New},
    {"seabtn", "查詢&R", "Read&R", "查詢", "Look for data", "find", Session::Query},
    {"editbtn", "修改&E", "Edit&E", "修改", "Edit data", "edit", Session::Edit},
    {"delbtn", "刪除&D", "Del&D", "刪除", "delete data", "delete", Session::Delete, false, true, "danger"},
    {"savebtn", "存檔&S", "Save&S", "存檔", "Save data", "save", {}, true, false, "main"},
    {"abortbtn", "還原&U", "Undo&U", "放棄", "abort data", "undo", {}, true, true},
    {"prnbtn", "列印&P", "Print&P", "列印", "Print", "print", Session::Print},
    {"showbtn", "調整&O", "Modi&O", "劃面及報表調整功能", "Modify the layout", "adjust", Session::Adjust},
    {"closebtn", "離開&C", "Quit&C", "離開", "Quit", "exit"},
};

constexpr Command moves[] = {
    {"topbtn", "首筆&I", "Top&I", "最前一筆", "Top data", "first"},
    {"backbtn", "上筆&J", "Back&J", "上筆", "Back data", "prev"},
    {"nextbtn", "下筆&K", "Next&K", "下筆", "Next data", "next"},
    {"endbtn", "尾筆&L", "End&L", "最後一筆", "End data", "last"},
    {"browbtn", "瀏灠&M", "Brow&M", "瀏灠", "Browse data", "list"},
};

/// Alt and the marked letter press it. Without one Tab leads to it; a touch never takes the focus.
void giveKey(QToolButton *button) {
    // "New&A" gives "A"; a caption without & gives an empty letter.
    const QString letter = button->text().section(u'&', 1, 1).left(1);
    if (!letter.isEmpty()) setHotKey(button, "Alt+" + letter);
    button->setFocusPolicy(letter.isEmpty() ? Qt::TabFocus : Qt::NoFocus);
}
}

// The accent may be empty but not null, because its first character is read. "main" and "danger"
// also choose the colour of the icon.
QToolButton *barButton(const QString &name, const QString &caption, const char *iconName,
                       const char *accent) {
    auto *button = new QToolButton;
    button->setObjectName(name);
    button->setText(caption);
    giveKey(button);
    button->setProperty("kind", "bar");
    if (*accent) button->setProperty("accent", accent);
    const QByteArray kind(accent);
    button->setIcon(icon(iconName, kind == "main" ? "paper" : kind == "danger" ? "red" : "ink"));
    button->setIconSize({px(22), px(22)});
    button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    button->setFixedSize(px(78), px(60));
    return button;
}

QToolButton *wordButton(const QString &name, const QString &caption) {
    auto *button = new QToolButton;
    button->setObjectName(name);
    button->setText(caption);
    giveKey(button);
    return button;
}

CommandBar::CommandBar(Shop &shop, bool everybody, QWidget *parent) : QWidget(parent) {
    setObjectName("cmdmenu1");
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(6));
    for (const Command &command : commands) {
        auto *button =
            barButton(command.name, text(command.chinese, command.english), command.icon, command.accent);
        button->setToolTip(text(command.tip, command.englishTip));
        const bool adjust = command.right == Session::Adjust;
        // `everybody` waives the rights except the one to adjust. hasRight() is reached only when
        // there is a right to dereference.
        const bool allowed = !command.right || (everybody && !adjust) || hasRight(shop, *command.right);
        // The stretch pushes the closing button to the far end.
        if (QByteArray(command.name) == "closebtn") row->addStretch();
        row->addWidget(button);
        if (command.gapAfter) row->addSpacing(px(10));
        // Comes after addWidget(), which gives the button its parent; showing it before that would
        // open it as a window of its own. Forbidden buttons are hidden rather than left out, so
        // button() still finds them.
        button->setVisible(allowed && !(adjust && shop.settings.on(Setting::ui_hide_adjust_buttons)));
        connect(button, &QToolButton::clicked, this, [this, button] { emit pressed(button->objectName()); });
    }
    setEditing(false);
}

// Null when no button has the name. setEditing() relies on the constructor having made one for
// each entry of the table.
QToolButton *CommandBar::button(const char *name) const { return findChild<QToolButton *>(name); }

// While editing, only savebtn and abortbtn are enabled; even closebtn waits until the entry is
// saved or undone.
void CommandBar::setEditing(bool editing) {
    for (const Command &command : commands) button(command.name)->setEnabled(command.whileEditing == editing);
}

Navigator::Navigator(Shop &shop, QWidget *parent) : QWidget(parent) {
    setObjectName("fpointer1");
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(4));
    for (const Command &move : moves) {
        const QString caption = text(move.chinese, move.english);
        auto *button = new QToolButton;
        button->setObjectName(move.name);
        button->setProperty("kind", "move");
        // The caption is shown without its letter, which goes into the tooltip instead: "Top&I"
        // shows "Top" and the tip ends in "Alt+I".
        button->setText(caption.section(u'&', 0, 0));
        setHotKey(button, "Alt+" + caption.section(u'&', 1));
        button->setToolTip(text(move.tip, move.englishTip) + " Alt+" + caption.section(u'&', 1));
        button->setIcon(icon(move.icon));
        button->setIconSize({px(22), px(22)});
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setFocusPolicy(Qt::NoFocus);
        button->setFixedSize(px(44), px(50));
        row->addWidget(button);
        connect(button, &QToolButton::clicked, this, [this, button] { emit pressed(button->objectName()); });
    }
    findChild<QToolButton *>("browbtn")->setVisible(!shop.settings.is(Setting::ui_hide_browse_button, '!'));
}

// With a single record both are true and all four moves are disabled. The browse button isn't
// touched.
void Navigator::setPlace(bool first, bool last) {
    findChild<QToolButton *>("topbtn")->setEnabled(!first);
    findChild<QToolButton *>("backbtn")->setEnabled(!first);
    findChild<QToolButton *>("nextbtn")->setEnabled(!last);
    findChild<QToolButton *>("endbtn")->setEnabled(!last);
}

// The same condition that shows showbtn in the CommandBar; the two must stay in step.
bool mayAdjust(const Shop &shop) {
    return !shop.settings.on(Setting::ui_hide_adjust_buttons) && hasRight(shop, Session::Adjust);
}
