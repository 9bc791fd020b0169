/*
 * Builds an entry form from a list of field descriptions and guards what goes in and out of it.
 * build() makes the entries and lays them out in sections of twelve columns; signal handlers and
 * the event filter then work on these entries. put() records the given value and what the editor
 * reads back, and valueOf() uses both to tell an untouched field from a changed one. User input
 * passes through leave() or check() to problemOf() and ends in refuse() or accept(). The state and
 * the locks decide through open() and typable() what may change.
 */
#include "framework/form.h"
#include "framework/optiongroup.h"
#include "framework/picturebox.h"
#include "framework/text.h"
#include "framework/theme.h"
#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QFocusEvent>
#include <QFrame>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QToolButton>

using namespace theme;

namespace {
QGridLayout *sectionLayout(QFrame *panel, const QString &caption) {
    auto *grid = new QGridLayout(panel);
    grid->setContentsMargins(px(14), px(10), 0, px(12));
    grid->setHorizontalSpacing(0); // cells end with their gap: a grid spreads gaps unevenly over the twelfths
    grid->setVerticalSpacing(px(6));
    for (int i = 0; i < 12; ++i) grid->setColumnStretch(i, 1);
    if (!caption.isEmpty()) grid->addWidget(label(caption, "section"), 0, 0, 1, 12);
    return grid;
}
}

Form::Form(const Desk &desk, std::vector<FormField> fields, std::string_view table, QWidget *parent)
    : QWidget(parent)
    , m_desk(desk.under(this))
    , m_fields(std::move(fields))
    , m_table(schema::table(table)) {
    build();
    // The end of a range belongs to the entry right before it, so the two must be neighbours in
    // the field list. An end that comes first has no partner and is passed over.
    for (size_t i = 1; i < m_entries.size(); ++i)
        if (m_entries[i].field->range == FormField::End) prepareRange(m_entries[i - 1], m_entries[i]);
    setState(Editing::Browsing);
}

void Form::build() {
    auto *columns = new QHBoxLayout(this);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(px(10));
    QVBoxLayout *column[2] = {new QVBoxLayout, new QVBoxLayout};
    int used[2] = {0, 0};
    const auto isSection = [](const FormField &f) { return f.kind == FormField::Section; };
    const bool two = wide() && std::ranges::count_if(m_fields, isSection) > 1;
    for (int i = 0; i < (two ? 2 : 1); ++i) {
        column[i]->setSpacing(px(10));
        columns->addLayout(column[i], 1);
    }
    if (!two) delete column[1];

    QGridLayout *grid = nullptr;
    int line = 0, at = 0, target = 0, captionWidth = 0;
    const auto startSection = [&](const QString &caption, size_t firstField) {
        captionWidth = captionWidthFrom(firstField);
        // A section goes to the column with fewer lines so far, the left one on a tie. With 4 on
        // the left and 2 on the right the next goes right; each section adds 1 besides its lines
        // of fields.
        target = two && used[1] < used[0] ? 1 : 0;
        QFrame *frame = panel();
        grid = sectionLayout(frame, caption);
        column[target]->addWidget(frame);
        line = caption.isEmpty() ? 0 : 1;
        at = 0;
        ++used[target];
    };
    m_entries.reserve(m_fields.size());
    for (size_t i = 0; i < m_fields.size(); ++i) {
        const FormField &field = m_fields[i];
        // A field left out here has no entry: value() is empty for it and the setters pass it by,
        // yet values() still lists its column.
        if (field.condition && !field.condition(m_desk.shop)) continue;
        if (field.kind == FormField::Section) {
            startSection(field.caption, i + 1);
            continue;
        }
        if (!grid) startSection({}, i);
        // Twelfths of 6, 4 and 4: the first two reach 10, the third would reach 14 and so begins a
        // new line. A line filled to exactly 12 breaks at the next field in the same way.
        if (at + field.twelfths > 12) ++line, at = 0;
        if (at == 0) used[target] += field.kind == FormField::Picture ? 4 : 1;
        m_entries.push_back(makeEntry(field, captionWidth));
        grid->addWidget(m_entries.back().cell, line, at, 1, field.twelfths);
        at += field.twelfths;
    }
    for (int i = 0; i < (two ? 2 : 1); ++i) column[i]->addStretch(1);
    // Comes after the loop because the handlers keep a reference to their entry. From here on
    // m_entries must not grow or shrink, and goOn() also relies on the entries lying side by side.
    for (Entry &entry : m_entries) watch(entry);
}

/// Captions of one section end in one line.
int Form::captionWidthFrom(size_t field) const {
    // Checks carry their caption in the editor and take no part. Fields whose condition fails are
    // still measured, so they can widen the captions of the section.
    int width = 0;
    for (; field < m_fields.size() && m_fields[field].kind != FormField::Section; ++field)
        if (m_fields[field].kind != FormField::Check)
            width = std::max(width, fontMetrics().horizontalAdvance(m_fields[field].caption));
    // With px() at 1:1, a widest caption of 60 gives 64, and one of 150 is held at 112 + 4 = 116.
    return std::min(width, px(112)) + px(4);
}

Form::Entry Form::makeEntry(const FormField &field, int captionWidth) {
    const FieldEditor type(m_desk.shop, field, m_table);
    // The entry points into m_fields, which therefore must stay as it is for the life of the form.
    Entry entry{.field = &field, .type = type, .cell = new QWidget, .editor = type.make()};
    const QString name = QString::fromStdString(field.column);
    entry.editor->setObjectName(name);
    entry.editor->setMinimumWidth(px(40));
    entry.locked = field.locked;
    // The twelfths alone decide about widths, so that fields of all sections stand below one another.
    entry.cell->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto *row = new QHBoxLayout(entry.cell);
    row->setContentsMargins(0, 0, px(14), 0);
    row->setSpacing(px(6));
    if (field.kind != FormField::Check && !field.caption.isEmpty()) {
        entry.caption = label(field.caption, "caption");
        entry.caption->setObjectName(name + "_caption");
        if (field.range != FormField::End) entry.caption->setFixedWidth(captionWidth);
        if (field.kind == FormField::Memo) entry.caption->setAlignment(Qt::AlignTop);
        row->addWidget(entry.caption);
    }
    row->addWidget(entry.editor, field.tableName.empty() ? 1 : 2);
    if (const QString suffix = field.suffix ? field.suffix(m_desk.shop.settings) : QString();
        !suffix.isEmpty())
        row->addWidget(label(suffix, "caption"));
    const bool picture = field.kind == FormField::Picture;
    // A date gets its button even without a picker, as lookUp() opens the calendar for it. A
    // picture gets none: its picker opens through PictureBox::enlarge in watch().
    if ((!field.picker.isEmpty() && !picture) || field.kind == FormField::Date) {
        entry.button = new QToolButton;
        entry.button->setProperty("kind", "picker");
        entry.button->setObjectName(name + "_pick");
        entry.button->setIcon(icon(field.kind == FormField::Date ? "date" : "find"));
        entry.button->setIconSize({px(20), px(20)});
        entry.button->setFocusPolicy(Qt::NoFocus);
        row->addWidget(entry.button);
    }
    if (!field.tableName.empty()) {
        entry.name = label({}, "caption");
        entry.name->setObjectName(name + "_name");
        row->addWidget(entry.name, 3);
    }
    return entry;
}

/// Tells of what the user does in an editor; what the program writes is not "edited".
void Form::watch(Entry &entry) {
    const QString column = entry.editor->objectName();
    const auto tell = [this, column] { emit edited(column); };
    entry.editor->installEventFilter(this);
    if (auto *line = qobject_cast<QLineEdit *>(entry.editor)) {
        connect(line, &QLineEdit::textEdited, this, [this, line, tell, &entry](const QString &text) {
            const bool code = entry.field->isKey || !entry.field->table.empty();
            if (code && m_desk.shop.settings.on(Setting::ui_upper_case_codes) && text != text.toUpper()) {
                // setText() puts the cursor at the end; without restoring it, a letter typed in
                // the middle of a code would throw the user there.
                const int at = line->cursorPosition();
                line->setText(text.toUpper());
                line->setCursorPosition(at);
            }
            tell();
        });
    } else if (auto *box = qobject_cast<QCheckBox *>(entry.editor)) {
        connect(box, &QCheckBox::clicked, this, [this, &entry, tell] {
            tell();
            leave(entry);
        });
    } else if (auto *list = qobject_cast<QComboBox *>(entry.editor)) {
        connect(list, &QComboBox::activated, this, [this, &entry, tell] {
            tell();
            leave(entry);
        });
    } else if (auto *group = qobject_cast<OptionGroup *>(entry.editor)) {
        connect(group, &OptionGroup::chosen, this, [this, &entry, tell] {
            tell();
            leave(entry);
        });
    } else if (auto *text = qobject_cast<QPlainTextEdit *>(entry.editor)) {
        connect(text, &QPlainTextEdit::textChanged, this, tell);
    } else if (auto *picture = qobject_cast<PictureBox *>(entry.editor)) {
        picture->setEnlarging(!entry.field->picker.isEmpty());
        // This works while browsing too: the window is told the state, and ask() drops its answer
        // because the field isn't open.
        connect(picture, &PictureBox::enlarge, this, [this, &entry] {
            if (!entry.field->picker.isEmpty())
                ask(entry, entry.field->picker, {valueOf(entry), int(m_state)}, false, false);
        });
        connect(picture, &PictureBox::changed, this, [this, &entry, tell] {
            tell();
            leave(entry);
        });
    }
    if (entry.button) connect(entry.button, &QToolButton::clicked, this, [this, &entry] { lookUp(entry); });
}

void Form::prepareRange(Entry &begin, Entry &end) {
    const auto most = [this](const char *which, const FormField &field) {
        return m_desk.shop.store.readValue(
            QString("SELECT %1(%2) FROM %3")
                .arg(which, QString::fromStdString(field.tableKey), QString::fromStdString(field.table)));
    };
    // The range begins as wide as the table: with keys from 001 to 350 the fields start as 001 and
    // 350. put() makes these the given values, so they don't count as typed.
    if (!begin.field->table.empty()) {
        put(begin, most("min", *begin.field));
        put(end, most("max", *end.field));
    }
    // A right click on the end or on either caption copies the begin into the end. Captions can be
    // null, as makeEntry() makes none for an empty text.
    for (QWidget *widget :
         {end.editor, static_cast<QWidget *>(begin.caption), static_cast<QWidget *>(end.caption)}) {
        if (!widget) continue;
        widget->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(widget, &QWidget::customContextMenuRequested, this, [&] { put(end, valueOf(begin)); });
    }
}

bool Form::eventFilter(QObject *watched, QEvent *event) {
    Entry *entry = entryOf(watched);
    if (!entry) return QWidget::eventFilter(watched, event);
    auto *line = qobject_cast<QLineEdit *>(watched);
    switch (event->type()) {
    case QEvent::FocusIn:
        emit entered(watched->objectName());
        // Typing replaces an empty value. A scanner may have typed already when the click is through.
        if (line && open(*entry) && valueOf(*entry).isBlank())
            QMetaObject::invokeMethod(
                line,
                [line] {
                    if (!line->isModified()) line->selectAll();
                },
                Qt::QueuedConnection);
        break;
    case QEvent::FocusOut: {
        // Switching windows or opening a popup doesn't leave the field. In the other cases leave()
        // is queued, since it asks hasFocus() and must run when the focus has settled.
        const auto reason = static_cast<QFocusEvent *>(event)->reason();
        if (reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason) break;
        QMetaObject::invokeMethod(
            this, [this, entry] { leave(*entry); }, Qt::QueuedConnection);
        break;
    }
    case QEvent::MouseButtonDblClick:
        if (entry->field->offersPhrases && open(*entry)) return addPhrase(*entry), true;
        if (entry->button && open(*entry)) return lookUp(*entry), true;
        break;
    case QEvent::KeyPress: {
        const int key = static_cast<QKeyEvent *>(event)->key();
        // A field with both a button and phrases opens the look-up with F2 and the phrases with a
        // double click, because the two tests are made in opposite order.
        if (key == Qt::Key_F2 && entry->button && open(*entry)) return lookUp(*entry), true;
        if (key == Qt::Key_F2 && entry->field->offersPhrases && open(*entry)) return addPhrase(*entry), true;
        if ((key == Qt::Key_Return || key == Qt::Key_Enter) && !qobject_cast<QPlainTextEdit *>(watched))
            return goOn(*entry);
        break;
    }
    default: break;
    }
    return QWidget::eventFilter(watched, event);
}

/// Enter goes to the next field. Behind the last one it belongs to the dialog's main button.
bool Form::goOn(const Entry &entry) {
    // `entry` must be an element of m_entries, not a copy, since the search steps on from its
    // address. Fields hidden by setShown() are skipped.
    for (const Entry *next = &entry + 1; next != m_entries.data() + m_entries.size(); ++next)
        if (open(*next) && next->cell->isVisible()) return next->editor->setFocus(Qt::TabFocusReason), true;
    return false;
}

Form::Entry *Form::entryOf(const QObject *editor) {
    for (Entry &entry : m_entries)
        if (entry.editor == editor) return &entry;
    return nullptr;
}

const Form::Entry *Form::entryOf(std::string_view column) const {
    for (const Entry &entry : m_entries)
        if (entry.field->column == column) return &entry;
    return nullptr;
}

/// What nobody touched stays as it came: a cost of 12.3456 shown as 12.35 isn't rounded by a save.
Value Form::valueOf(const Entry &entry) const {
    const Value now = entry.type.value(entry.editor);
    // `checked` is what the editor gave back right after put(). Typing 12.40 returns 12.40, while
    // typing 12.35 over the shown 12.35 still returns 12.3456.
    return now == entry.checked ? entry.given : now;
}

// The order matters: `checked` must be read after the editor has taken the value, and showName()
// needs both members because it goes through valueOf(). Afterwards the field counts as untouched.
void Form::put(Entry &entry, const Value &value) {
    entry.type.put(entry.editor, value);
    entry.given = value;
    entry.checked = entry.type.value(entry.editor);
    showName(entry);
}

// A column that the record lacks leaves its field as it is; takeInto() in turn adds no column to
// the record.
void Form::show(const Row &record) {
    for (Entry &entry : m_entries)
        if (record.has(entry.field->column)) put(entry, record[entry.field->column]);
}

void Form::takeInto(Row &record) const {
    for (const Entry &entry : m_entries)
        if (record.has(entry.field->column)) record.set(entry.field->column, valueOf(entry));
}

Value Form::value(std::string_view column) const {
    const Entry *entry = entryOf(column);
    return entry ? valueOf(*entry) : Value();
}

Row Form::values() const {
    std::vector<std::string> names;
    Values values;
    // Goes through m_fields and not m_entries, so the columns of the row are the same whichever
    // conditions hold.
    for (const FormField &field : m_fields) {
        if (field.column.empty()) continue;
        names.push_back(field.column);
        values.push_back(value(field.column));
    }
    return {std::make_shared<const Columns>(std::move(names)), std::move(values)};
}

void Form::setValue(std::string_view column, const Value &value) {
    if (const Entry *entry = entryOf(column)) put(const_cast<Entry &>(*entry), value);
}

QString Form::typed(std::string_view column) const {
    const Entry *entry = entryOf(column);
    if (!entry || (entry->field->kind == FormField::Number && valueOf(*entry).isBlank())) return {};
    const auto *line = qobject_cast<QLineEdit *>(entry->editor);
    return line ? line->text() : valueOf(*entry).text();
}

void Form::type(std::string_view column, const QString &text) {
    const Entry *entry = entryOf(column);
    // Unlike setValue(), this leaves `given` and `checked` alone, so a different value counts as a
    // change made by the user.
    if (entry && open(*entry)) entry->type.type(entry->editor, text);
}

QWidget *Form::editor(std::string_view column) const {
    const Entry *entry = entryOf(column);
    return entry ? entry->editor : nullptr;
}

std::vector<std::string> Form::columns() const {
    std::vector<std::string> names;
    for (const Entry &entry : m_entries) names.push_back(entry.field->column);
    return names;
}

void Form::setShown(std::string_view column, bool shown) {
    if (const Entry *entry = entryOf(column)) entry->cell->setVisible(shown);
}

void Form::setCaption(std::string_view column, const QString &caption) {
    const Entry *entry = entryOf(column);
    if (!entry) return;
    // Without a caption label the editor is taken for a check box, so this is only for checks and
    // for fields made with a caption.
    if (entry->caption)
        entry->caption->setText(caption);
    else
        static_cast<QCheckBox *>(entry->editor)->setText(caption);
}

// A key field opens only while adding; other unlocked fields open in each state but Browsing.
bool Form::open(const Entry &entry) const {
    return m_state != Editing::Browsing && !entry.locked &&
           (!entry.field->isKey || m_state == Editing::Adding);
}

bool Form::typable(const Entry &entry) const { return open(entry) && !entry.field->onlyPicked; }

void Form::setState(Editing state) {
    m_state = state;
    for (Entry &entry : m_entries) applyState(entry);
}

// This replaces the lock from the field's description, so false opens a field that was described
// as locked, if the state allows it.
void Form::setLocked(std::string_view column, bool locked) {
    for (Entry &entry : m_entries)
        if (entry.field->column == column) {
            entry.locked = locked;
            applyState(entry);
        }
}

/// What takes no input is read-only and not disabled: the form stays readable and its texts can be copied.
void Form::applyState(Entry &entry) {
    const bool takesInput = open(entry);
    if (auto *line = qobject_cast<QLineEdit *>(entry.editor))
        line->setReadOnly(!typable(entry));
    else if (auto *text = qobject_cast<QPlainTextEdit *>(entry.editor))
        text->setReadOnly(!takesInput);
    else if (auto *picture = qobject_cast<PictureBox *>(entry.editor))
        picture->setReadOnly(!takesInput);
    else if (auto *group = qobject_cast<OptionGroup *>(entry.editor))
        group->setReadOnly(!takesInput);
    else
        entry.editor->setAttribute(Qt::WA_TransparentForMouseEvents, !takesInput);
    const bool reachable = typable(entry) || entry.field->kind == FormField::Picture; // it can be enlarged
    // ClickFocus keeps fields that can't be typed in out of the Tab order, while a click still
    // reaches them for copying.
    entry.editor->setFocusPolicy(reachable ? Qt::StrongFocus : Qt::ClickFocus);
    mark(entry.editor, "readOnly", !typable(entry));
    if (entry.button) entry.button->setVisible(takesInput);
}

void Form::focusFirst() {
    for (const Entry &entry : m_entries)
        if (typable(entry)) return enter(entry);
}

bool Form::focusOn(std::string_view column) {
    const Entry *entry = entryOf(column);
    if (entry) enter(*entry);
    return entry;
}

/// With the caret behind the text, ready to go on typing.
void Form::enter(const Entry &entry) {
    // setFocus() on a field that already has the focus sends no FocusIn, so eventFilter() wouldn't
    // emit `entered`.
    const bool there = entry.editor->hasFocus();
    entry.editor->setFocus();
    if (auto *line = qobject_cast<QLineEdit *>(entry.editor)) line->end(false);
    if (there) emit entered(entry.editor->objectName());
}

QString Form::problemOf(const Entry &entry) const {
    return entry.type.problem(entry.editor, m_state == Editing::Adding);
}

/// Says what is wrong and returns to the field; what was typed stays.
bool Form::refuse(Entry &entry, const QString &problem) {
    // The message takes the focus, and a queued leave() may run while it is open. The flag makes
    // that call return, or the same complaint could come again on top.
    m_speaking = true;
    m_desk.shop.messages.msgbox(problem);
    m_speaking = false;
    if (m_desk.shop.settings.named("touchmode") == "!")
        if (auto *line = qobject_cast<QLineEdit *>(entry.editor)) line->clear();
    entry.editor->setFocus();
    return false;
}

void Form::leave(Entry &entry) {
    // Because the call may have been queued, everything is asked afresh: the focus may be back,
    // the field locked or the form hidden by now.
    if (m_speaking || !open(entry) || entry.editor->hasFocus() || !isVisible()) return;
    const bool changed = entry.type.value(entry.editor) != entry.checked;
    const auto *line = qobject_cast<const QLineEdit *>(entry.editor);
    if (!changed && !(line && line->isModified())) return; // a text that is no date has no value either
    if (const QString problem = problemOf(entry); !problem.isEmpty()) {
        refuse(entry, problem);
        return;
    }
    accept(entry);
}

void Form::accept(Entry &entry) {
    // Must be asked before put(), which sets `checked` anew. put() runs even without a change, so
    // that the editor is written again from its value.
    const bool changed = entry.type.value(entry.editor) != entry.checked;
    put(entry, valueOf(entry));
    if (changed) emit left(entry.editor->objectName());
}

bool Form::check() {
    // Stops at the first problem; the open fields before it have been accepted by then and may
    // have emitted `left`.
    for (Entry &entry : m_entries) {
        if (!open(entry)) continue;
        if (const QString problem = problemOf(entry); !problem.isEmpty()) return refuse(entry, problem);
        accept(entry);
    }
    return true;
}

/// The answer of another window comes into the field as if it had been typed and left.
void Form::ask(Entry &entry, const QString &window, const Values &arguments, bool appends, bool keeps) {
    m_speaking = true;
    const std::optional<Value> answer = m_desk.open(window, arguments);
    m_speaking = false;
    entry.editor->setFocus();
    // A blank answer clears a plain field but is dropped where the text is to be appended or kept.
    // No answer at all changes nothing.
    if (!answer || !open(entry) || (answer->isBlank() && (appends || keeps))) return;
    put(entry, appends ? Value(valueOf(entry).text().trimmed() + answer->text().trimmed()) : *answer);
    // put() has just set `checked` to the new value, so without this flag leave() would see
    // nothing to examine.
    if (auto *line = qobject_cast<QLineEdit *>(entry.editor))
        line->setModified(true); // what was picked is looked at like what was typed
    emit edited(entry.editor->objectName());
    emit left(entry.editor->objectName());
}

void Form::choose(std::string_view column) {
    if (const Entry *entry = entryOf(column)) lookUp(const_cast<Entry &>(*entry));
}

void Form::lookUp(Entry &entry) {
    const FormField &field = *entry.field;
    const QString window = field.kind == FormField::Date ? QString("calendar") : field.picker;
    ask(entry, window, {valueOf(entry)}, field.appendsText, field.keepsText);
    // This moves on even if the look-up was left without an answer.
    if (field.onlyPicked) goOn(entry);
}

void Form::addPhrase(Entry &entry) {
    ask(entry, "lookphrase", {valueOf(entry), entry.field->phrasesOf()}, true, true);
}

void Form::showName(Entry &entry) {
    if (!entry.name) return;
    // A blank or unknown key empties the name, so that the name of an earlier key isn't left
    // standing. Otherwise each put() into such a field makes one search in the store.
    const Row record =
        valueOf(entry).isBlank()
            ? Row()
            : m_desk.shop.store.find(entry.field->table, entry.field->tableKey, valueOf(entry));
    entry.name->setText(record ? record[entry.field->tableName].text() : QString());
}
