/*
 * Walks the visible widgets of one open window and collects a sentence for each fault of layout,
 * keys or touch. faultsOf passes one list through the finders in turn, and each appends to it.
 * They share the small helpers: shown picks the widgets, liesIn looks at what holds them, and
 * widthOf measures their text. Only constant patterns outlive a call. Geometry and visibility are
 * read as they are at that moment, so the window must be shown and laid out before.
 */
#include "window_faults.h"
#include "framework/forms/form.h"
#include "framework/forms/picture_box.h"
#include "framework/widgets/button_row.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "pos/catalogue.h"
#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QRegularExpression>
#include <QScreen>
#include <QScrollArea>
#include <QShortcut>
#include <QTableView>
#include <QToolButton>
#include <map>

namespace {
// Words for cancel, leave, close, give up, return and end. isReachedByKeys takes a button with one
// of them as worked by Esc, and findTouchGaps builds a longer pattern from it.
const QRegularExpression leaves("取消|離開|關閉|放棄|返回|結束");

template<class Widget>
QList<Widget *> shown(const QWidget &window) {
    // The search goes through all levels and also finds widgets in dialogs that have this window
    // as parent; comparing window() drops those. The window itself is not in the result.
    QList<Widget *> all = window.findChildren<Widget *>();
    all.removeIf([&](const Widget *each) { return !each->isVisible() || each->window() != &window; });
    return all;
}

// Climbs from the widget itself, so one that is a Widget counts as lying in it. A null pointer
// gives false.
template<class Widget>
bool liesIn(const QWidget *widget) {
    while (widget && !dynamic_cast<const Widget *>(widget)) widget = widget->parentWidget();
    return widget;
}

int widthOf(const QWidget &widget, const QString &text) {
    // TextShowMnemonic leaves out the ampersand of a shortcut letter, so "&Save" is measured as
    // "Save". With line breaks in the text the widest line counts.
    return widget.fontMetrics().size(Qt::TextShowMnemonic, text).width();
}

/// Whether it reaches beyond a widget that holds it. Above and below is no fault where the user can scroll.
bool sticksOut(const QWidget &widget) {
    bool scrolls = false;
    // Every holder up to the window is checked, because an outer one may clip what the nearest one
    // shows whole.
    for (const QWidget *inner = &widget; !inner->isWindow(); inner = inner->parentWidget()) {
        const QWidget *outer = inner->parentWidget();
        const QRect place(widget.mapTo(outer, QPoint()), widget.size());
        // The viewport is the holder whose parent is the scroll area. The content inside it comes
        // earlier in the climb and must still hold the widget in height; from the viewport
        // outwards only the sides count.
        scrolls = scrolls || qobject_cast<QAbstractScrollArea *>(outer->parentWidget());
        // right() is left + width - 1: a widget 100 wide at 0 in a holder 100 wide ends at 99 and
        // passes.
        if (place.left() < 0 || place.right() >= outer->width()) return true;
        if (!scrolls && (place.top() < 0 || place.bottom() >= outer->height())) return true;
    }
    return false;
}

bool isCut(const QLabel &label) {
    // The size hint of a wrapped label assumes a width of its own choice, so the height is worked
    // out for the width it really has.
    if (label.wordWrap()) return label.heightForWidth(label.width()) > label.height();
    const QSize needed = label.sizeHint();
    return needed.width() > label.width() || needed.height() > label.height() + theme::px(4);
}

bool isCut(const QAbstractButton &button) {
    if (dynamic_cast<const Key *>(&button)) return false; // its letters shrink
    // Their size hint includes the box or circle beside the text, which the sum below would miss.
    if (qobject_cast<const QCheckBox *>(&button) || qobject_cast<const QRadioButton *>(&button))
        return button.sizeHint().width() > button.width() + theme::px(4);
    // An icon takes width from the text, but for a QToolButton it isn't added. With a text of 50
    // pixels and an icon of 20, a push button needs 50 + 20 + 4 = 74 pixels.
    const bool besideIcon = !button.icon().isNull() && !qobject_cast<const QToolButton *>(&button);
    return widthOf(button, button.text()) + (besideIcon ? button.iconSize().width() : 0) + 4 > button.width();
}

/// Names may be longer than their column. Numbers and dates must be seen whole.
bool isFigure(const QString &text) {
    // Takes "-12,300.50", "2026.12.28" and "10:30", but neither "12 pcs" nor an empty text, as at
    // least one digit is needed.
    static const QRegularExpression figure("^-?\\d[\\d,./:]*$");
    return figure.match(text).hasMatch();
}

void findCutColumns(const QTableView &view, QStringList &faults) {
    const QAbstractItemModel &model = *view.model();
    for (int column = 0; column < model.columnCount(); ++column) {
        // A hidden column has the width 0 and would be reported as cut.
        if (view.isColumnHidden(column)) continue;
        const QString head = model.headerData(column, Qt::Horizontal).toString();
        // Head and cells are measured against the same room, but the head in its own smaller font
        // and with 2 pixels of tolerance.
        const int room = view.columnWidth(column) - theme::px(12);
        QFont small = view.font();
        small.setPixelSize(theme::px(14));
        if (view.horizontalHeader()->isVisible() && QFontMetrics(small).size(0, head).width() > room + 2)
            faults << "the column head " + head + " is cut";
        // Only the first 20 rows are looked at, and the first cut figure ends the search, so a
        // column is reported once at most for its cells.
        for (int row = 0; row < std::min(model.rowCount(), 20); ++row)
            if (const QString cell = model.index(row, column).data().toString();
                isFigure(cell) && widthOf(view, cell) > room) {
                faults << "the column " + head + " cuts its figures";
                break;
            }
    }
}

/// A cell that is too narrow pushes its field over its caption, and an empty date shows nothing of its need.
void findCutFields(const Form &form, QStringList &faults) {
    for (const FormField &field : form.fields()) {
        const QWidget *editor = form.editor(field.column);
        if (!editor || !editor->isVisible()) continue;
        // The caption is found by the name of its editor plus "_caption". A field without such a
        // label skips the check. Both geometries count from the parent, so they can be compared
        // where the two share one.
        const auto *caption = form.findChild<QLabel *>(editor->objectName() + "_caption");
        if (caption && caption->geometry().intersects(editor->geometry()))
            faults << "the caption " + field.caption + " lies below its field";
        if (field.kind == FormField::Date && widthOf(*editor, "2026.12.28") + theme::px(20) > editor->width())
            faults << "the field " + field.caption + " is too narrow for a date";
    }
}

void findCuts(const QWidget &window, QStringList &faults) {
    for (const QLabel *label : shown<QLabel>(window)) {
        // The policy Ignored allows a layout to squeeze a label below the width of its text, so
        // neither a cut nor an overhang is reported there.
        const bool givesWay = label->sizePolicy().horizontalPolicy() == QSizePolicy::Ignored;
        if (!label->text().isEmpty() && !givesWay && (isCut(*label) || sticksOut(*label)))
            faults << "the caption " + label->text() + " is cut";
    }
    for (const QAbstractButton *button : shown<QAbstractButton>(window))
        if (isCut(*button) || sticksOut(*button)) faults << "the button " + captionOf(*button) + " is cut";
    for (const QComboBox *list : shown<QComboBox>(window))
        if (widthOf(*list, list->currentText()) + theme::px(46) > list->width() || sticksOut(*list))
            faults << "the choice " + list->currentText() + " is cut";
    // Free text may be longer than its line, as the user can move through it; only a figure must
    // fit.
    for (const QLineEdit *line : shown<QLineEdit>(window))
        if (sticksOut(*line) ||
            (isFigure(line->text()) && widthOf(*line, line->text()) + theme::px(20) > line->width()))
            faults << "the field " + line->objectName() + " is cut";
    for (const Form *form : shown<Form>(window)) findCutFields(*form, faults);
    for (const QTableView *view : shown<QTableView>(window)) findCutColumns(*view, faults);
}

/// In every dialog the filled button is the last of its row, but for the one that lists what a report prints.
void findMisplacedButtons(const QWidget &window, QStringList &faults) {
    for (const QAbstractButton *button : shown<QAbstractButton>(window)) {
        const auto *row = dynamic_cast<const ButtonRow *>(button->parentWidget());
        // A button that touches the right edge of a row 400 wide has right() == 399.
        const bool isLast = row && button->geometry().right() >= row->width() - 1;
        if (row && !isLast && button->property("kind") == "main" && button->objectName() != "load")
            faults << "the main button " + captionOf(*button) + " is not at the right end";
    }
}

void findDoubleKeys(QWidget &window, QStringList &faults) {
    // Counts the enabled shortcuts and button keys for each key sequence; a disabled shortcut adds
    // 0.
    std::map<QKeySequence, int> uses;
    // The window is added by hand since shown leaves it out, and shortcuts often belong to it
    // directly.
    for (const QWidget *widget : shown<QWidget>(window) + QList{&window}) {
        if (!widget->isEnabled()) continue;
        // Looking at direct children only counts each shortcut once, at its owner. A deep search
        // would count it again at every widget above.
        for (const QShortcut *shortcut : widget->findChildren<QShortcut *>(Qt::FindDirectChildrenOnly))
            uses[shortcut->key()] += shortcut->isEnabled();
        // Buttons without a key all count under the empty sequence, which the loop below passes
        // over.
        if (const auto *button = qobject_cast<const QAbstractButton *>(widget)) ++uses[button->shortcut()];
    }
    for (const auto &[key, count] : uses)
        if (!key.isEmpty() && count > 1) faults << "the key " + key.toString() + " has two meanings";
}

bool hasShortcut(const QWidget &owner, const QKeySequence &key) {
    return std::ranges::count(owner.findChildren<QShortcut *>(), key, &QShortcut::key);
}

bool isReachedByKeys(const QAbstractButton &button) {
    // The test is for a bit: StrongFocus and WheelFocus contain TabFocus and pass, ClickFocus and
    // NoFocus don't.
    if (button.focusPolicy() & Qt::TabFocus || standsForAKey(button)) return true;
    if (!button.shortcut().isEmpty() || button.findChild<QShortcut *>()) return true;
    if (button.autoExclusive()) return true; // arrows lead to it
    if (button.property("kind") == "picker" || button.property("kind") == "cell")
        return true;                                     // F2 in its field
    if (button.property("day").isValid()) return true;   // arrows, in the calendar
    if (captionOf(button).contains(leaves)) return true; // Esc
    if (liesIn<CataloguePanel>(&button)) return true;    // the codes of its goods are typed
    // A tip that names a key is taken at its word; whether the key works is not tried out.
    if (button.toolTip().contains(QRegularExpression("\\b(F\\d+|Alt|Ctrl|Page|Home|End)"))) return true;
    // A Key counts if it shows a hint, or if it can be checked and its window has a shortcut for
    // Page Down.
    const auto *key = dynamic_cast<const Key *>(&button);
    return key &&
           (!key->hint().isEmpty() || (key->isCheckable() && hasShortcut(*key->window(), Qt::Key_PageDown)));
}

void findKeyboardGaps(const QWidget &window, QStringList &faults) {
    const auto takesInput = [](const QWidget *widget) {
        // A button has no property "readOnly"; the invalid value reads as false, so only its being
        // enabled matters.
        return widget->isEnabled() && !widget->property("readOnly").toBool();
    };
    for (const QAbstractButton *button : shown<QAbstractButton>(window))
        if (takesInput(button) && !isReachedByKeys(*button))
            faults << "no key leads to the button " + captionOf(*button);
    for (const QWidget *editor : shown<QWidget>(window))
        if ((editor->inherits("QLineEdit") || editor->inherits("QComboBox")) && takesInput(editor) &&
            !(editor->focusPolicy() & Qt::TabFocus) && !liesIn<PictureBox>(editor)) // there F2 names the file
            faults << "no key leads to the field " + editor->objectName();
}

void findTouchGaps(const QWidget &window, QStringList &faults) {
    const auto hasButton = [&](const QString &pattern) {
        return std::ranges::any_of(shown<QAbstractButton>(window), [&](const QAbstractButton *button) {
            // Caption and tip are joined before the search, so "^7$" needs a button with the
            // caption 7 and no tip. That one key stands for a whole number pad.
            return (captionOf(*button) + button->toolTip()).contains(QRegularExpression(pattern));
        });
    };
    const auto typed = [](const QWidget *editor) {
        return (editor->inherits("QLineEdit") || editor->inherits("QPlainTextEdit")) && editor->isEnabled() &&
               !editor->property("readOnly").toBool();
    };
    if (std::ranges::any_of(shown<QWidget>(window), typed) && !hasButton("鍵盤|^7$"))
        faults << "a finger can't type: there is neither a keyboard button nor a number pad";
    // A button to confirm will do as well, so a message with nothing but 確定 passes.
    if (!hasButton(leaves.pattern() + "|確定")) faults << "a finger can't leave it";
    for (const QAbstractButton *button : shown<QAbstractButton>(window))
        if (std::min(button->width(), button->height()) < theme::px(32))
            faults << "the button " + captionOf(*button) + " is too small for a finger";
}
}

QString captionOf(const QAbstractButton &button) {
    // An ordinary and a full-width blank. Captions spread out with blanks, such as "確 定", thereby
    // match the patterns without them. text() returns a copy, so the button keeps its blanks.
    static const QRegularExpression blanks("[ 　]");
    return button.text().isEmpty() ? button.objectName() : button.text().remove(blanks);
}

bool standsForAKey(const QAbstractButton &button) {
    // The $ belongs to the digits alone: "+10" matches and "10元" doesn't, while the words for
    // turning pages may have more text after them.
    static const QRegularExpression captions("^(上頁|下頁|最前|最後|\\+?\\d+$)");
    const bool typesItself = dynamic_cast<const Key *>(&button) && button.text().size() == 1;
    return typesItself || liesIn<NumberPad>(&button) || captions.match(captionOf(button)).hasMatch() ||
           button.toolTip().contains("鍵盤");
}

QStringList faultsOf(QWidget &window) {
    QStringList faults;
    // This is the whole screen, including what panels of the desktop cover.
    const QSize room = window.screen()->size();
    if (window.width() > room.width() || window.height() > room.height())
        faults << QString("it is %1 x %2").arg(window.width()).arg(window.height());
    findCuts(window, faults);
    findMisplacedButtons(window, faults);
    findDoubleKeys(window, faults);
    findKeyboardGaps(window, faults);
    findTouchGaps(window, faults);
    return faults;
}
