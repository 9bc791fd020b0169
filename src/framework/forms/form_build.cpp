#include "base/text.h"
#include "framework/forms/field_extras.h"
#include "framework/forms/form.h"
#include "framework/forms/picture_box.h"
#include "framework/widgets/option_group.h"
#include "framework/widgets/theme.h"
#include <QCheckBox>
#include <QComboBox>
#include <QFrame>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QToolButton>

// How a form is put together from its fields.
using namespace theme;

namespace {
QGridLayout *sectionLayout(QFrame *panel, const QString &caption) {
    auto *fields = new QWidget;
    fields->setMaximumWidth(px(1000)); // in a wider panel they would drift apart
    auto *row = new QHBoxLayout(panel);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(fields, 1);
    row->addStretch();
    auto *grid = new QGridLayout(fields);
    grid->setContentsMargins(px(14), px(10), 0, px(12));
    // Each cell brings its own gap, because a grid spreads gaps unevenly over the twelfths.
    grid->setHorizontalSpacing(0);
    grid->setVerticalSpacing(px(6));
    for (int i = 0; i < 12; ++i) grid->setColumnStretch(i, 1);
    if (!caption.isEmpty()) grid->addWidget(label(caption, "section"), 0, 0, 1, 12);
    return grid;
}

/// The width that suits a field, since one far wider than its content misleads. 0: as wide as its cell.
int usefulWidth(const FormField &field, int bytes) {
    const int least = px(280);
    if (field.kind == FormField::Number || field.kind == FormField::Date) return least;
    if (const schema::Table *codes = bytes ? nullptr : schema::table(field.table))
        if (const schema::Field *code = codes->field(field.tableKey)) bytes = code->width;
    constexpr int wholeLine =
        50; // bytes; such a field would end just short of its neighbours above and below
    return field.kind == FormField::Text && bytes > 0 && bytes < wholeLine
               ? std::max(least, px(12 * bytes + 24))
               : 0;
}

/// Fields with a button that stand below one another end where the widest of them does.
void alignPickers(const auto &entries) {
    const auto ends = [](const auto &entry) {
        return entry.button && !entry.name && entry.editor->maximumWidth() < QWIDGETSIZE_MAX;
    };
    for (const auto &entry : entries)
        for (const auto &other : entries)
            if (ends(entry) && ends(other) && entry.cell->parent() == other.cell->parent() &&
                entry.field->twelfths == other.field->twelfths)
                entry.editor->setMaximumWidth(
                    std::max(entry.editor->maximumWidth(), other.editor->maximumWidth()));
}

QToolButton *fieldButton(const QString &name, const char *picture, const QString &tip) {
    auto *button = new QToolButton;
    button->setProperty("kind", "picker");
    button->setObjectName(name);
    button->setIcon(icon(picture));
    button->setIconSize({px(20), px(20)});
    button->setToolTip(tip);
    button->setFocusPolicy(Qt::NoFocus);
    return button;
}
}

void Form::build(bool sideBySide) {
    std::vector<QFrame *> panels;
    QGridLayout *grid = nullptr;
    int line = 0, at = 0, captionWidth = 0;
    FormField section;
    const auto startSection = [&](size_t firstField) {
        captionWidth = captionWidthFrom(firstField);
        QFrame *frame = panel();
        grid = sectionLayout(frame, section.caption);
        line = section.caption.isEmpty() ? 0 : 1;
        at = 0;
        if (section.belowLines)
            m_totals = frame;
        else
            panels.push_back(frame);
    };
    m_entries.reserve(m_fields.size());
    for (size_t i = 0; i < m_fields.size(); ++i) {
        const FormField &field = m_fields[i];
        if (field.condition && !field.condition(m_desk.shop)) continue;
        if (field.kind == FormField::Section) {
            section = field;
            grid = nullptr; // a section without a field that this shop shows isn't there
            continue;
        }
        if (!grid) startSection(i);
        if (at + field.twelfths > 12) ++line, at = 0;
        m_entries.push_back(makeEntry(field, captionWidth));
        grid->addWidget(m_entries.back().cell, line, at, 1, field.twelfths);
        at += field.twelfths;
    }
    alignPickers(m_entries);
    place(panels, sideBySide);
    for (Entry &entry : m_entries) watch(entry);
}

/// One below the other, or in two columns of about the same height; Tab goes down the left one
/// first.
void Form::place(const std::vector<QFrame *> &panels, bool sideBySide) {
    auto *columns = new QHBoxLayout(this);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(px(10));
    int whole = 0, used = 0;
    for (const QFrame *panel : panels) whole += panel->sizeHint().height();
    QVBoxLayout *column = nullptr;
    for (QFrame *panel : panels) {
        const int height = panel->sizeHint().height();
        if (!column || (sideBySide && columns->count() == 1 && 2 * used + height > whole)) {
            if (column) column->addStretch(1);
            column = new QVBoxLayout;
            column->setSpacing(px(10));
            columns->addLayout(column, 1);
        }
        column->addWidget(panel);
        used += height;
    }
    if (column) column->addStretch(1);
}

/// The width of the captions from this field to the end of its section, so that their right ends line up.
int Form::captionWidthFrom(size_t field) const {
    int width = 0;
    for (; field < m_fields.size() && m_fields[field].kind != FormField::Section; ++field)
        if (m_fields[field].kind != FormField::Check)
            width = std::max(width, fontMetrics().horizontalAdvance(m_fields[field].caption));
    return std::min(width, px(112)) + px(4);
}

Form::Entry Form::makeEntry(const FormField &field, int captionWidth) {
    const FieldEditor type(m_desk.shop, field, m_table);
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
        const bool joins = field.range == FormField::End || field.caption == "~"; // two fields
        if (!joins) entry.caption->setMinimumWidth(captionWidth);
        entry.caption->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred); // a script may lengthen it
        if (field.kind == FormField::Memo) entry.caption->setAlignment(Qt::AlignTop);
        row->addWidget(entry.caption);
    }
    row->addWidget(entry.editor, field.tableName.empty() ? 1 : 2);
    addExtras(m_desk.shop, field, entry.editor, row);
    const bool picture = field.kind == FormField::Picture;
    if ((!field.picker.isEmpty() && !picture) || field.kind == FormField::Date) {
        entry.button =
            fieldButton(name + "_pick", field.kind == FormField::Date ? "date" : "find", field.tip);
        row->addWidget(entry.button);
    }
    if (!field.query.isEmpty())
        row->addWidget(entry.search =
                           fieldButton(name + "_search", "list", text("按此鈕可查詢資料", "Search")));
    if (const QString suffix = field.suffix ? field.suffix(m_desk.shop.settings) : QString();
        !suffix.isEmpty())
        row->addWidget(label(suffix, "caption"));
    if (!field.tableName.empty()) {
        entry.name = label({}, "caption");
        entry.name->setObjectName(name + "_name");
        entry.name->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // the code needs its room
        row->addWidget(entry.name, 3);
    }
    if (const int most = usefulWidth(field, type.bytes())) {
        entry.editor->setMaximumWidth(most);
        if (!entry.name) row->addStretch();
    }
    return entry;
}

/// Tells of what the user does in an editor; what the program writes is not "edited".
void Form::watch(Entry &entry) {
    const QString column = entry.editor->objectName();
    const auto tell = [this, column] { emit edited(column); };
    entry.editor->installEventFilter(this);
    if (auto *line = qobject_cast<QLineEdit *>(entry.editor)) {
        connect(line, &QLineEdit::textEdited, this, tell);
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
            accept(entry); // at once: the option that was touched has the focus, so leave() would wait
        });
    } else if (auto *text = qobject_cast<QPlainTextEdit *>(entry.editor)) {
        connect(text, &QPlainTextEdit::textChanged, this, tell);
        text->viewport()->installEventFilter(this);
    } else if (auto *picture = qobject_cast<PictureBox *>(entry.editor)) {
        picture->setEnlarging(!entry.field->picker.isEmpty());
        connect(picture, &PictureBox::enlarge, this, [this, &entry] {
            if (!entry.field->picker.isEmpty())
                ask(entry, entry.field->picker, {valueOf(entry), int(m_state)}, false, false);
        });
        connect(picture, &PictureBox::changed, this, [this, &entry, tell] {
            tell();
            leave(entry);
        });
    }
    if (entry.button)
        connect(entry.button, &QToolButton::clicked, this, [this, &entry] { lookUp(entry, true); });
    if (entry.caption) entry.caption->installEventFilter(this);
    if (entry.search) watchSearch(entry);
}

void Form::watchSearch(Entry &entry) {
    const auto search = [this, &entry] {
        if (open(entry)) ask(entry, entry.field->query, {}, false, true);
    };
    entry.editor->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(entry.editor, &QWidget::customContextMenuRequested, this, search);
    connect(entry.search, &QToolButton::clicked, this, search);
}

void Form::prepareRange(Entry &begin, Entry &end) {
    const auto most = [this](const char *which, const FormField &field) {
        return m_desk.shop.store.readValue(
            QString("SELECT %1(%2) FROM %3")
                .arg(which, QString::fromStdString(field.tableKey), QString::fromStdString(field.table)));
    };
    if (!begin.field->table.empty()) {
        put(begin, most("min", *begin.field));
        put(end, most("max", *end.field));
    }
    for (QWidget *widget :
         {end.editor, static_cast<QWidget *>(begin.caption), static_cast<QWidget *>(end.caption)}) {
        if (!widget || (widget == end.editor && end.search)) continue;
        widget->setContextMenuPolicy(Qt::CustomContextMenu);
        connect(widget, &QWidget::customContextMenuRequested, this, [&] { put(end, valueOf(begin)); });
    }
}
