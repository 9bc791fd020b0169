/*
 * Builds the widget for one control of a settings page and moves its value between the screen, the
 * shared draft and, for a stored field, a database row. For a setting, follow() brings the draft
 * to the widget and take() brings a changed entry back. Stored fields bypass the draft: the
 * constructor reads them and take() writes them to their table. Two remembered values keep the
 * directions apart: m_entry tells whether the user changed the widget, m_exact whether the draft
 * changed underneath it. After the constructor, a setting shows its value only once follow() has
 * run; carry() later copies changed settings into another Settings object.
 */
#include "framework/kinds/setting_editor.h"
#include "core/attempt.h"
#include "framework/forms/field_editor.h"
#include "framework/widgets/form_colour.h"
#include "framework/widgets/option_group.h"
#include "framework/widgets/theme.h"
#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QScopedValueRollback>

using theme::px;
using Control = SettingControl;

namespace {
QString nameOf(const Control::Place &place) {
    if (const auto *setting = std::get_if<Setting>(&place)) return Settings::place(*setting).name;
    if (const auto *named = std::get_if<Control::Named>(&place)) return named->name;
    if (const auto *stored = std::get_if<Control::Stored>(&place)) return stored->column;
    return {};
}

// The id breaks ties, so rows with equal order values still give the same first row each time.
Row firstRow(Store &store, const Control::Stored &place) {
    return store.readOne(QString("SELECT * FROM %1 ORDER BY %2, id LIMIT 1").arg(place.table, place.order));
}

QPushButton *pushButton(const QString &caption) {
    auto *button = new QPushButton(caption);
    // In a dialog, Enter would otherwise press an auto-default button while the user is typing in
    // a box.
    button->setAutoDefault(false);
    return button;
}
}

// The control and the draft are kept by reference, so both must outlive the editor.
SettingEditor::SettingEditor(const Desk &desk, const SettingControl &control, Settings &draft)
    : m_desk(desk)
    , m_control(control)
    , m_draft(draft) {
    m_editor = makeEditor();
    m_editor->setObjectName(nameOf(control.place));
    auto *row = new QHBoxLayout(this);
    const bool endsInWords = control.kind == Control::Tick || control.kind == Control::Options;
    row->setContentsMargins(0, 0, endsInWords ? px(10) : 0, 0);
    row->setSpacing(px(6));
    row->addWidget(m_editor);
    if (control.chooser) {
        QPushButton *button = pushButton("...");
        button->setObjectName(name() + "_pick");
        button->setToolTip(control.tip);
        button->setFixedWidth(px(44));
        connect(button, &QPushButton::clicked, this, &SettingEditor::choose);
        row->addWidget(button);
    }
    // An empty table leaves the box blank and m_row at 0. Otherwise the id is remembered, so that
    // a later save reaches the row that was shown, even if another row has come to sort first.
    if (const auto *stored = std::get_if<Control::Stored>(&control.place))
        if (const Row first = firstRow(desk.shop.store, *stored)) {
            m_row = first["id"].integer();
            put(first[stored->column].text());
        }
}

QWidget *SettingEditor::makeEditor() {
    switch (m_control.kind) {
    case Control::Options: {
        auto *group = new OptionGroup(field::choice("", "", m_control.choices).choices);
        connect(group, &OptionGroup::chosen, this, &SettingEditor::edit);
        return group;
    }
    case Control::List: {
        auto *list = new QComboBox;
        list->addItems(m_control.choices);
        list->setMaxVisibleItems(int(m_control.choices.size()));
        list->setMinimumWidth(px(96));
        list->setFocusPolicy(Qt::StrongFocus);
        list->installEventFilter(this);
        // This signal, like those of the other widgets here, comes only from the user and not from
        // put(), so showing a value never counts as an edit.
        connect(list, &QComboBox::activated, this, &SettingEditor::edit);
        return list;
    }
    case Control::Tick: {
        auto *tick = new QCheckBox(m_control.caption);
        connect(tick, &QCheckBox::clicked, this, &SettingEditor::edit);
        return tick;
    }
    case Control::Button: {
        QPushButton *button = pushButton(m_control.caption);
        connect(button, &QPushButton::clicked, this, [this] {
            attempt(m_desk.shop, [this] { m_control.action(m_desk, m_draft); });
            // Sent even if the action was refused, because it may have changed part of the draft
            // before that.
            emit changed();
        });
        return button;
    }
    case Control::Colour: return theme::label(m_control.caption);
    case Control::Words: return theme::label(m_control.caption, "caption");
    default: return makeBox();
    }
}

QLineEdit *SettingEditor::makeBox() {
    const int width = bytes();
    auto *line =
        static_cast<QLineEdit *>(FieldEditor(m_desk.shop, field::text("", "").width(width), nullptr).make());
    const auto *setting = std::get_if<Setting>(&m_control.place);
    // A place that is one of the named values has no type here, so its box gets neither the
    // validator nor the length limit below.
    const bool number = setting ? Settings::place(*setting).kind == SettingPlace::Number
                                : storedField() && storedField()->type == schema::Type::Number;
    if (number) {
        line->setProperty("figure", true);
        const QString pattern = m_control.pattern.isEmpty() ? R"(-?\d*\.?\d*)" : m_control.pattern;
        line->setValidator(new QRegularExpressionValidator(QRegularExpression(pattern), line));
        line->setInputMethodHints(Qt::ImhLatinOnly);
        line->setMaxLength(width);
    }
    if (m_control.kind == Control::Secret) line->setEchoMode(QLineEdit::Password);
    // A width of 10 gives 28 + 100 = 128 units, which is both minimum and maximum. A width of 60
    // counts as 46 and gives 488, but the box may shrink to 130. The 50 added for a chooser are
    // its button of 44 and the spacing of 6.
    const int room = px(28 + 10 * std::clamp(width, 2, 46));
    line->setMinimumWidth(std::min(room, px(130)));
    line->setMaximumWidth(room);
    setMaximumWidth(room + (m_control.chooser ? px(50) : 0));
    line->installEventFilter(this);
    // A draft can follow each keystroke, but a table is written only when the box is left or Enter
    // is pressed.
    if (storedField())
        connect(line, &QLineEdit::editingFinished, this, &SettingEditor::take);
    else
        connect(line, &QLineEdit::textEdited, this, &SettingEditor::edit);
    return line;
}

bool SettingEditor::eventFilter(QObject *watched, QEvent *event) {
    // The wheel scrolls the page. It doesn't choose another port in passing.
    if (event->type() == QEvent::Wheel) {
        event->ignore();
        return true;
    }
    // A small box, or one of zeros, has no room for more, so its text is selected and typing replaces it.
    constexpr int smallBox = 5;
    auto *line = qobject_cast<QLineEdit *>(watched);
    // Focus alone isn't enough: the mouse press that gives it also places the cursor, which drops
    // the selection, so the release selects again.
    const bool entered = event->type() == QEvent::MouseButtonRelease || event->type() == QEvent::FocusIn;
    if (line && entered && (bytes() <= smallBox || line->text().count(u'0') == bytes())) line->selectAll();
    return QWidget::eventFilter(watched, event);
}

const schema::Field *SettingEditor::storedField() const {
    const auto *stored = std::get_if<Control::Stored>(&m_control.place);
    return stored ? schema::tableNamed(stored->table).field(stored->column) : nullptr;
}

// Needs a control with a place: without one, storedField() is null in the last line.
int SettingEditor::bytes() const {
    if (const auto *setting = std::get_if<Setting>(&m_control.place)) return Settings::place(*setting).width;
    if (const auto *named = std::get_if<Control::Named>(&m_control.place)) return named->width;
    return storedField()->width;
}

// The value without any conversion for display, so that comparisons notice every difference. It is
// empty for stored fields, which therefore never count as changed in follow() or carry().
QString SettingEditor::exact(const Settings &settings) const {
    if (const auto *setting = std::get_if<Setting>(&m_control.place)) return settings.raw(*setting);
    if (const auto *named = std::get_if<Control::Named>(&m_control.place)) return settings.named(named->name);
    return {};
}

void SettingEditor::set(Settings &settings, const QString &value) const {
    if (const auto *named = std::get_if<Control::Named>(&m_control.place))
        settings.setNamed(named->name, value.trimmed());
    else if (const auto *setting = std::get_if<Setting>(&m_control.place))
        settings.set(*setting, value);
}

QString SettingEditor::shownText() const {
    if (m_control.kind == Control::Colour) return formColour(m_draft).name();
    const auto *setting = std::get_if<Setting>(&m_control.place);
    const QString stored = exact(m_draft).trimmed();
    // Named values and codes made of zeros leave here, before the conversions below can alter
    // them.
    if (!setting || m_control.showsZeros) return stored;
    if (m_control.kind == Control::Tick) return m_draft.on(*setting) ? "1" : "0";
    if (!m_control.choices.isEmpty()) return QString::number(m_draft.number(*setting));
    const bool number = Settings::place(*setting).kind == SettingPlace::Number;
    return number && !stored.isEmpty() ? m_draft.decimal(*setting).text() : m_draft.text(*setting);
}

// Buttons and labels give an empty text, which equals their m_entry, so take() does nothing for
// them.
QString SettingEditor::entry() const {
    if (const auto *group = qobject_cast<OptionGroup *>(m_editor)) return group->value();
    if (const auto *list = qobject_cast<QComboBox *>(m_editor)) return QString::number(list->currentIndex());
    if (const auto *tick = qobject_cast<QCheckBox *>(m_editor)) return tick->isChecked() ? "1" : "0";
    if (const auto *line = qobject_cast<QLineEdit *>(m_editor)) return line->text();
    return {};
}

void SettingEditor::put(const QString &value) {
    if (auto *group = qobject_cast<OptionGroup *>(m_editor)) group->setValue(value);
    if (auto *list = qobject_cast<QComboBox *>(m_editor)) list->setCurrentIndex(value.toInt());
    if (auto *tick = qobject_cast<QCheckBox *>(m_editor)) tick->setChecked(value == "1");
    if (auto *line = qobject_cast<QLineEdit *>(m_editor)) {
        line->setText(value);
        line->setCursorPosition(0);
    }
    if (m_control.kind == Control::Colour)
        m_editor->setStyleSheet(QString("background: %1; border: 1px solid %2; padding: 0 %3px")
                                    .arg(value, theme::colour("edge").name())
                                    .arg(px(28)));
    // Read back from the widget instead of copying `value`. If a list of three choices is given 7,
    // nothing is selected and entry() says "-1"; with "-1" remembered, take() sees no change and
    // the 7 stays in the draft.
    m_entry = entry();
}

void SettingEditor::follow() {
    // m_exact has no value at first, so the first call shows even an empty setting.
    if (const QString now = exact(m_draft); !storedField() && now != m_exact) {
        m_exact = now;
        put(shownText());
    }
    // Compared with m_shown and not with isVisible(), which is also false while the parent is
    // hidden.
    if (m_control.shown && m_control.shown(m_draft) != m_shown) setVisible(m_shown = !m_shown);
    if (m_control.offers)
        for (QAbstractButton *choice : m_editor->findChildren<QAbstractButton *>())
            choice->setEnabled(m_control.offers(m_draft, choice->objectName().toInt()));
}

bool SettingEditor::take() {
    const QString now = entry();
    if (now == m_entry || m_storing) return true;
    if (storedField()) {
        // A message would take the focus, and so call this again.
        const QScopedValueRollback storing(m_storing, true);
        if (!attempt(
                m_desk.shop, [&] { store(now.trimmed()); }, "S存檔不成功,請重存!"))
            return false;
    } else {
        set(m_draft, now);
        // Noted so that the next follow() doesn't rewrite the box and move the cursor while the
        // user types. It comes before the action: if that changes this same setting, follow() sees
        // the difference and shows it.
        m_exact = exact(m_draft);
        if (m_control.action) m_control.action(m_desk, m_draft);
    }
    // A failed store returns before this, so the entry still counts as changed and the next take()
    // tries it again.
    m_entry = now;
    return true;
}

void SettingEditor::edit() {
    take();
    emit changed();
}

void SettingEditor::choose() {
    // The cast relies on choosers being given only to controls that are text boxes.
    auto *line = static_cast<QLineEdit *>(m_editor);
    if (const auto chosen = m_control.chooser(m_desk, line->text().trimmed(), m_draft)) {
        line->setText(fitAndTell(m_desk.shop.messages, *chosen, bytes()));
        // setText() doesn't emit textEdited, so the new text has to be taken explicitly.
        edit();
    }
    line->setFocus();
    // Getting the focus may have selected the whole text in eventFilter(). This clears the
    // selection, so that further typing adds to the chosen text.
    line->end(false);
}

/// Only this field is written: other stations take numbers from the same row.
void SettingEditor::store(const QString &value) {
    const auto &place = std::get<Control::Stored>(m_control.place);
    const schema::Field &field = *storedField();
    Store &store = m_desk.shop.store;
    store.write([&] {
        // The row is read again here, because its other fields may have changed since the box was
        // filled. If the remembered row is gone, the first one takes its place, and an empty table
        // gets a blank row.
        Row row = m_row ? store.find(place.table, "id", m_row) : Row();
        if (!row) row = firstRow(store, place);
        if (!row) row = store.find(place.table, "id", store.insert(place.table, store.blank(place.table)));
        Row changed = row;
        changed.set(place.column, field.type == schema::Type::Number ? Value(Decimal::from(value)) : value);
        store.update(place.table, row, changed);
    });
}

// With "1" before and "1" in the draft, a "3" in `settings` stays; with "2" in the draft it
// becomes "2". Changes made elsewhere to untouched settings thus survive.
void SettingEditor::carry(const Settings &before, Settings &settings) const {
    if (exact(m_draft) != exact(before)) set(settings, exact(m_draft));
}
