/*
 * Turns the field names a user types into the column order of a file, then stores the file's lines
 * as records of one table. FileColumns holds the names, and its fields() is asked again by the
 * check, the question and the run, so the three work from what is typed at that moment. The file
 * may be read up to three times: for the values of questioned fields, to count lines while other
 * stations are present, and to store it. The last reading lies in one transaction with the hook
 * `stored`; the keys it gathers go on to `note`.
 */
#include "framework/kinds/record_import_window.h"
#include "core/accounts.h"
#include "core/large_write.h"
#include "framework/forms/name_check.h"
#include "framework/kinds/import_window.h"
#include "framework/widgets/theme.h"
#include "store/formats/record_import.h"
#include "store/presence.h"
#include "store/rows.h"
#include <QFrame>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

using namespace theme;

namespace {
/// The columns of the file: twenty names of fields in two blocks, each with its type, length and decimals.
class FileColumns : public QWidget {
public:
    // The first row is the key of the table and can't be changed or entered, so a file has to
    // begin with the key. Focus given to the widget lands on the second name, the first one that
    // can be typed.
    FileColumns(Shop &shop, const RecordImportSpec &spec) : m_shop(shop), m_spec(spec) {
        auto *blocks = new QHBoxLayout(this);
        blocks->setContentsMargins(0, 0, 0, 0);
        blocks->setSpacing(px(10));
        for (int block = 0; block < 2; ++block) blocks->addWidget(makeBlock(), 1);
        m_rows[0].name->setText(QString::fromStdString(spec.key));
        m_rows[0].name->setReadOnly(true);
        m_rows[0].name->setFocusPolicy(Qt::NoFocus);
        describe(m_rows[0]);
        setFocusProxy(m_rows[1].name);
    }

    /// The fields in the order of the file. Refuses a name that is unknown or stands twice.
    std::vector<std::string> fields() const {
        // An empty name leaves no gap: with names in rows 1, 2 and 4 the result has three fields,
        // and row 4 stands for the third column of the file. The names kept and compared are those
        // of the schema, not the typed text.
        std::vector<std::string> names;
        for (const Column &row : m_rows) {
            if (row.typed().isEmpty()) continue;
            const schema::Field *field = fieldOf(row);
            if (!field) throw Refusal(m_spec.unknownField);
            if (std::ranges::count(names, field->name))
                throw Refusal("S 欄位建立已有重複，請檢查" + row.typed());
            names.push_back(field->name);
        }
        return names;
    }

protected:
    /// Enter goes to the next name; it doesn't start the import.
    bool eventFilter(QObject *watched, QEvent *event) override {
        // The line edit never gets the Enter, so its editingFinished comes from losing the focus
        // when focusNextChild moves on. Events that aren't key presses count as key 0 and pass
        // through.
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
        if (key == Qt::Key_Return || key == Qt::Key_Enter) {
            focusNextChild();
            return true;
        }
        return QWidget::eventFilter(watched, event);
    }

private:
    struct Column {
        QLineEdit *name;
        QLabel *type, *length, *decimals;
        QString typed() const { return name->text().trimmed(); }
    };

    // Appends ten rows to m_rows, numbered on from those already there: the first call makes 1 to
    // 10, the second 11 to 20.
    QWidget *makeBlock() {
        QFrame *frame = panel();
        auto *grid = new QGridLayout(frame);
        grid->setContentsMargins(px(14), px(8), px(14), px(10));
        grid->setHorizontalSpacing(px(12));
        grid->setVerticalSpacing(px(3));
        grid->setColumnStretch(1, 1);
        int at = 0;
        for (const char *heading : {"項次", "欄位名稱", "型別", "長度", "小數"})
            grid->addWidget(label(heading, "caption"), 0, at++);
        for (int line = 1; line <= 10; ++line) {
            // A copy of the four pointers, not a reference: m_rows moves its elements as it grows,
            // and the lambdas below keep `row` for as long as the widgets live.
            const Column row = m_rows.emplace_back(Column{new QLineEdit, label({}), label({}), label({})});
            const QString number = QString::number(m_rows.size());
            row.name->setObjectName("field" + number);
            row.name->setInputMethodHints(Qt::ImhLatinOnly);
            row.name->installEventFilter(this);
            row.length->setObjectName("length" + number);
            at = 0;
            for (QWidget *cell : std::initializer_list<QWidget *>{label(number, "caption"), row.name,
                                                                  row.type, row.length, row.decimals})
                grid->addWidget(cell, line, at++);
            connect(row.name, &QLineEdit::textChanged, this, [this, row] { describe(row); });
            // Queued, so that the focus has finished moving before check() opens a message and
            // pulls it back.
            connect(
                row.name, &QLineEdit::editingFinished, this, [this, row] { check(row); },
                Qt::QueuedConnection);
        }
        return frame;
    }

    const schema::Field *fieldOf(const Column &row) const {
        return schema::tableNamed(m_spec.table).field(row.typed().toStdString());
    }

    // Clears the three labels first, so an unknown or half typed name shows none of the values of
    // the name before it.
    void describe(const Column &row) const {
        for (QLabel *each : {row.type, row.length, row.decimals}) each->clear();
        if (!fieldOf(row)) return;
        const schema::Field field = RecordImport::inFile(*fieldOf(row));
        row.type->setText(QChar("CNID"[int(field.type)]));
        row.length->setNum(field.width);
        row.decimals->setNum(field.decimals);
    }

    void check(const Column &row) {
        // As the call comes late, the window may be closed by now or another one may be in front;
        // then the user isn't held back.
        if (row.typed().isEmpty() || fieldOf(row) || !isVisible() || !isActiveWindow()) return;
        m_shop.messages.msgbox(m_spec.unknownField);
        row.name->setFocus();
        row.name->selectAll();
    }

    Shop &m_shop;
    const RecordImportSpec &m_spec;
    std::vector<Column> m_rows;
};

// `endings` and `kinds` share the index that the field `kind` holds: 1 means both "CSV" and
// FileFormat::Csv. Keep them in the same order.
const QStringList endings{"TXT", "CSV", "XLS"};
constexpr FileFormat::Kind kinds[]{FileFormat::Fixed, FileFormat::Csv, FileFormat::Sheet};

// Replacing needs the right to edit on top of the right to add. With kind 1 the file's name must
// contain ".CSV" in upper or lower case: "list.csv" passes, "list.txt" is refused.
void checkChoice(const Shop &shop, const Row &chosen) {
    requireRight(shop, Session::New);
    if (chosen["replace"].on()) requireRight(shop, Session::Edit);
    if (!chosen["file"].text().contains(u'.' + endings[chosen["kind"].integer()], Qt::CaseInsensitive))
        throw Refusal("S所選擇匯入的檔案,與選擇的標準型態不一致,無法匯入");
}

/// Gives the keys of the records that took something.
QStringList store(const RecordImportSpec &spec, const std::vector<std::string> &fields,
                  const ImportRun &run) {
    Shop &shop = run.desk.shop;
    RecordImport records(shop.store, spec.table, fields, run.chosen["replace"].on());
    const FileFormat::Kind kind = kinds[run.chosen["kind"].integer()];
    QStringList keys;
    // One transaction around the whole reading, so the hook `stored` sees each record before
    // anything is committed. A line for which take() gives no key is passed over: no hook, no key
    // in the result.
    shop.store.write([&] {
        run.read(records.format(kind), [&](const FileLine &line) {
            const auto key = records.take(line);
            if (!key) return;
            if (spec.stored) spec.stored(shop, *key, fields);
            keys << *key;
        });
    });
    return keys;
}

QString ownQuestion(const RecordImportSpec &spec, const std::vector<std::string> &fields,
                    const ImportRun &run) {
    // Collects the places of the questioned fields in the file. With fields code, name, price and
    // only price questioned, `columns` is {2} and `names` is {price}. Without such a field, or
    // when existing records are ignored, the file isn't read here.
    std::vector<int> columns;
    Names names;
    for (int column = 0; column < std::ssize(fields); ++column) {
        if (!std::ranges::count(spec.questioned, fields[column])) continue;
        columns.push_back(column);
        names.push_back(fields[column]);
    }
    if (columns.empty() || !run.chosen["replace"].on()) return {};
    const Row blank = blankRow(std::move(names));
    const schema::Table &table = schema::tableNamed(spec.table);
    const RecordImport records(run.desk.shop.store, spec.table, fields, true);
    std::map<QString, Row> imported;
    run.read(records.format(kinds[run.chosen["kind"].integer()]), [&](const FileLine &line) {
        // Starts again from the blank row, so when a key stands twice in the file the later line
        // counts.
        Row &row = imported[records.keyOf(line)] = blank;
        for (const int column : columns)
            row.set(fields[column], line.value(column, *table.field(fields[column])));
    });
    return spec.question(run.desk.shop, imported, run.going);
}

/// Adds that other stations will have to wait, since the file is stored in one transaction.
QString questionOf(const RecordImportSpec &spec, const std::vector<std::string> &fields,
                   const ImportRun &run) {
    const QString question = ownQuestion(spec, fields, run);
    const Shop &shop = run.desk.shop;
    // Counting costs another reading of the file, so it is done only when somebody could be kept
    // waiting. A note without a question of its own is put under the plain question whether to
    // import now.
    if (!shop.presence.othersAreHere()) return question;
    size_t lines = 0;
    const RecordImport records(shop.store, spec.table, fields, true);
    run.read(records.format(kinds[run.chosen["kind"].integer()]), [&](const FileLine &) { ++lines; });
    const QString note = othersWillWait(shop, lines);
    return note.isEmpty() ? question : withNote(question.isEmpty() ? "Y是否現在匯入" : question, note);
}

bool show(const Desk &desk, const RecordImportSpec &spec) {
    // Set when `below` builds the widget; the callbacks for check, question, run and note use it
    // after that. They refer to these locals, so they must not be called once show() has returned.
    FileColumns *columns = nullptr;
    QStringList stored;
    const auto check = [&](const Desk &, const Row &chosen) {
        checkChoice(desk.shop, chosen);
        // The key fills the first place, so fewer than two fields would leave nothing to import.
        if (columns->fields().size() < 2) throw Refusal("S 請從第2項起,照檔案的欄位順序填入欄位名稱");
    };
    return showImport(
        desk,
        {.name = spec.name,
         .title = spec.title,
         .fields = {field::options("標準型態", "kind", endings),
                    field::options("重新更新方式", "replace", {"忽略", "取代"})},
         .run = [&](const ImportRun &run) { stored = store(spec, columns->fields(), run); },
         .note = [&] { return spec.note ? spec.note(desk.shop, stored, columns->fields()) : QString(); },
         .opened =
             [](Form &form) {
                 form.show({{"kind", 0}, {"replace", 1}});
             },
         .below = [&](const Desk &) { return columns = new FileColumns(desk.shop, spec); },
         .check = check,
         .question = [&](const ImportRun &run) { return questionOf(spec, columns->fields(), run); }});
}
}

void addRecordImport(WindowTable &windows, const RecordImportSpec &spec) {
    NameCheck(spec.name, spec.table).field(spec.key);
    // The lambda keeps its own copy of the spec, since the window is opened long after this call;
    // FileColumns refers to that copy. The window answers 1 after an import and nothing otherwise.
    windows.add(spec.name, [spec](const Desk &desk, const Values &) {
        return show(desk, spec) ? std::optional<Value>(1) : std::nullopt;
    });
}
