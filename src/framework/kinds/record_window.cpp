/*
 * Shows one record of a table at a time in a form, with lines below it if the spec has them, and
 * lets the user add, change and delete it. Buttons and keys lead to press(), which runs an action
 * or passes the button on to the list; setState() then fits the widgets to browsing, adding or
 * changing. m_record and m_recordLines keep what was last read from the store, while m_draft and
 * the form hold what is being typed. A save compares the two with what is stored now, inside the
 * transaction, so that changes from another station are taken over or reported rather than
 * overwritten. The hooks of the spec are called at fixed points on this way, and their order
 * matters to them.
 */
#include "framework/kinds/record_window.h"
#include "base/stopped.h"
#include "base/text.h"
#include "base/text_error.h"
#include "core/attempt.h"
#include "core/change_log.h"
#include "core/large_write.h"
#include "core/server_calls.h"
#include "framework/forms/name_check.h"
#include "framework/forms/scrolled_form.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QKeyEvent>
#include <QLabel>
#include <QScrollArea>
#include <QShortcut>
#include <QToolButton>
#include <QVBoxLayout>

using namespace theme;

/// This many buttons fit beside the title. When there are more, and in a document, only the enabled ones
/// show.
constexpr size_t roomyButtons = 4;

/// Of two buttons with the same hot key neither would answer, so the buttons in `others` give it up.
static void takeHotKey(const QToolButton *button, const QWidget *others) {
    // A button without a shortcut takes nothing away. The other button loses its shortcut and the
    // caption from the "&" on, so "Next&N" becomes "Next". findChildren has given a list of its
    // own, so deleting doesn't disturb the loop.
    const auto *own = button->findChild<QShortcut *>();
    for (QShortcut *other : others->findChildren<QShortcut *>()) {
        if (!own || other->key() != own->key()) continue;
        auto *owner = static_cast<QToolButton *>(other->parent());
        owner->setText(owner->text().section(u'&', 0, 0));
        delete other;
    }
}

/// The records that the window shows. While the variable `dtgmark` is 1, those of a table with data groups
/// must belong to a group in `dtglist`.
static QString shownRecords(const Settings &settings, const RecordSpec &spec) {
    // Tables on a server and tables without the field `dtgno` keep just the condition of the spec.
    if (settings.named("dtgmark") != "1" || !spec.onServer.empty() ||
        !schema::tableNamed(spec.table).field("dtgno"))
        return spec.only;
    QString groups = settings.named("dtglist").isEmpty() ? "DBUSER" : settings.named("dtglist");
    // Doubled quotes keep an apostrophe in the list inside the SQL text. Records without a group
    // are left out. With the list "A1,B2", a record of group B2 is shown.
    const QString allowed = "dtgno <> '' AND instr('" + groups.replace('\'', "''") + "', dtgno)";
    // The brackets keep an OR together: "a OR b" becomes "(a OR b) AND ..." and not "a OR (b AND
    // ...)".
    return spec.only.isEmpty() ? allowed : '(' + spec.only + ") AND " + allowed;
}

// The list has to exist before makeMain(), which takes hot keys from it and renames its grid, and
// the keypad after it, as it needs the form. A record is shown before the first setState(), and
// `opened` runs last, when everything is in place.
RecordWindow::RecordWindow(const Desk &desk, const RecordSpec &spec, const Values &arguments)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_spec(spec)
    , m_arguments(arguments) {
    setObjectName(spec.name);
    setWindowTitle(spec.title);
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(px(12), px(10), px(12), px(12));
    grid->setSpacing(px(10));
    m_commands = new CommandBar(shop(), spec.everybody);
    m_records = new RecordBrowser(shop(), spec.table, spec.order.empty() ? spec.key : spec.order, spec.list,
                                  shownRecords(shop().settings, spec));
    grid->addWidget(m_commands, 0, 0, 1, 2);
    grid->addWidget(m_records, 1, 0);
    grid->addWidget(makeMain(), 1, 1);
    // Shares the grid cell of the list; setState() shows one or the other. The same width keeps
    // the form from shifting when they change places.
    if (m_spec.keypad) {
        m_keypad = new Keypad(m_desk, *m_form, *m_spec.keypad);
        m_keypad->setFixedWidth(m_records->sizeHint().width());
        grid->addWidget(m_keypad, 1, 0);
    }
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(1, 1);

    if (spec.query.isEmpty()) m_commands->button("seabtn")->hide();
    if (spec.print.isEmpty()) m_commands->button("prnbtn")->hide();
    connect(m_commands, &CommandBar::pressed, this, &RecordWindow::press);
    connect(m_records, &RecordBrowser::pressed, this, &RecordWindow::press);
    connect(m_records, &RecordBrowser::chosen, this, [this](const Row &record) {
        // A choice that arrives during an edit would replace the draft, so it is dropped.
        if (state() != Editing::Browsing) return;
        record ? show(record) : refresh(); // another station has deleted it
    });
    show(m_records->first());
    setState(Editing::Browsing);
    setHabits(*this, spec.habits);
    finishWindow(m_desk, *this, WindowSize::Full);
    if (m_spec.opened) m_spec.opened(*this);
}

/// Title, form and lines.
QWidget *RecordWindow::makeMain() {
    m_form = new Form(m_desk, m_spec.fields, m_spec.table, wide());
    QScrollArea *area = scrolled(m_form);
    connect(m_form, &Form::left, this, [this](const QString &column) {
        attempt(shop(), [&] {
            // The number of a new document depends on its date, so leaving the date field looks it
            // up again. It is still a preview: store() takes the final one. The hook `filled`
            // comes afterwards and finds the new number in the form.
            if (numbersItself() && state() == Editing::Adding && column.toStdString() == m_spec.series->date)
                m_form->setValue(m_spec.key, nextNumber(draft()));
            if (m_spec.filled) m_spec.filled(*this, column.toStdString());
        });
    });

    auto *main = new QWidget;
    auto *column = new QVBoxLayout(main);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(makeTitle());
    column->addWidget(area, 5);
    if (m_spec.lines) {
        makeLines();
        column->addWidget(m_lines, 3);
        if (QWidget *totals = m_form->totals()) column->addWidget(totals);
        // The form gets no more height than it needs, so that the rest of the window goes to the
        // lines.
        area->setMaximumHeight(m_form->sizeHint().height() + px(4));
    }
    return main;
}

/// The title line, with the window's own buttons and the edit state.
QWidget *RecordWindow::makeTitle() {
    auto *title = new QWidget;
    auto *row = new QHBoxLayout(title);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(m_spec.buttons.size() > roomyButtons ? 4 : 8));
    row->addStrut(px(44)); // with and without buttons
    row->addWidget(label(m_spec.title, "title"));
    row->addStretch();
    for (const RecordButton &each : m_spec.buttons) {
        // Asked once, while the window is built: a button whose condition fails isn't made at all
        // and doesn't appear later.
        if (each.condition && !each.condition(shop())) continue;
        QToolButton *button = wordButton(each.name, each.caption);
        button->setToolTip(each.tip);
        takeHotKey(button, m_records);
        connect(button, &QToolButton::clicked, this, [this, press = each.press] {
            // The title is built before the lines, so m_lines is looked at on the click and not
            // here. When the cell being typed can't be finished, the button does nothing.
            if (!m_lines || m_lines->finish()) attempt(shop(), [&] { press(*this); });
        });
        m_buttons.push_back({button, each.when});
        row->addWidget(button);
    }
    if (!m_spec.keypad) { // a keypad has its own key for the keyboard
        QToolButton *keyboard = keyboardButton(shop());
        m_buttons.push_back({keyboard, RecordButton::Editing});
        row->addWidget(keyboard);
    }
    row->addWidget(m_state = label({}, "state"), 0, Qt::AlignVCenter);
    return title;
}

// Connects the grid to those hooks that the spec has, adding this window as their first argument.
void RecordWindow::makeLines() {
    m_lines = new LineGrid(m_desk, *m_spec.lines);
    // The name xbrowse1 is left to the grid of lines, which is what scripts mean by it.
    m_records->findChild<QWidget *>("xbrowse1")->setObjectName("browse");
    if (m_spec.lineAdded) m_lines->added = [this](Row &line) { m_spec.lineAdded(*this, line); };
    if (m_spec.lineFilled)
        m_lines->filled = [this](Row &line, const std::string &column) {
            m_spec.lineFilled(*this, line, column);
        };
    if (m_spec.lineAsked)
        m_lines->asked = [this](const std::string &column) {
            attempt(shop(), [&] { m_spec.lineAsked(*this, column); });
        };
    if (m_spec.linesChanged)
        connect(m_lines, &LineGrid::edited, this, [this] { m_spec.linesChanged(*this); });
}

// Takes the key from the draft, so during an edit the log gets the key as typed. Call it before
// the form shows another record.
void RecordWindow::log(const QString &control, const QString &action) {
    const QString key = draft()[m_spec.key].text();
    if (m_spec.onServer.empty()) return shop().log.insert(windowTitle(), key, control, action);
    logOnServer(shop(), windowTitle(), key, control, action);
}

void RecordWindow::logSave(const Row &record, const char *result) {
    if (m_spec.logsSave) shop().log.insert(windowTitle(), record[m_spec.key].text(), "savebtn", result);
}

// Brings the form, the lines, the buttons and the list into one state. The list is disabled during
// an edit, so the record can't change under the draft.
void RecordWindow::setState(Editing state) {
    const bool editing = state != Editing::Browsing;
    m_form->setState(state);
    if (m_lines) m_lines->setState(state);
    m_commands->setEditing(editing);
    m_records->setEnabled(!editing);
    if (m_keypad) m_keypad->setVisible(editing);
    // The list makes room for the keypad or the lines. It is shown again only after the buttons of an edit
    // are gone, or the window would grow.
    const bool makesRoom = m_keypad || (m_lines && !wide());
    if (makesRoom) m_records->hide();
    for (const auto &[button, when] : m_buttons) {
        // `Always` is enabled in both states. For the others the comparison decides: a button
        // marked Editing gives true == false while browsing and is disabled, one with another mark
        // gives false == false and is enabled.
        button->setEnabled(when == RecordButton::Always || (when == RecordButton::Editing) == editing);
        if (m_lines || m_spec.buttons.size() > roomyButtons) button->setVisible(button->isEnabled());
    }
    m_state->setText(state == Editing::Adding     ? text("新增中", "Adding")
                     : state == Editing::Changing ? text("修改中", "Editing")
                                                  : text("瀏覽", "Browsing"));
    mark(m_state, "busy", editing);
    // Lets each layout from the label up to the window settle now, so that the hidden buttons no
    // longer take room when the list comes back. Every widget on this way needs a layout.
    for (QWidget *box = m_state->parentWidget(); box != this; box = box->parentWidget())
        box->layout()->activate();
    if (makesRoom && !editing) m_records->show();
    if (!editing)
        m_records->setFocus();
    else if (state == Editing::Adding || !m_form->focusOn(m_spec.start))
        m_form->focusFirst();
}

// Makes a record as it was read the one in sight and the basis for the next edit. An empty row is
// allowed: the form then shows a blank record and the lines are empty. The hook `shown` comes last
// and finds form, lines and list up to date.
void RecordWindow::show(const Row &record) {
    m_record = record;
    setDraft(record ? record : shop().store.blank(m_spec.table));
    if (m_lines) m_lines->setLines(m_recordLines = storedLines(record));
    m_records->setCurrent(record);
    if (m_spec.shown) m_spec.shown(*this, record);
}

Rows RecordWindow::storedLines(const Row &record) {
    return m_lines && record ? readLines(shop().store, *m_spec.lines, record[m_spec.key]) : Rows();
}

// Gives false and leaves the window as it is when the key is unknown, or when the record isn't
// among those that the list shows.
bool RecordWindow::goTo(const Value &key) {
    const Row found = shop().store.find(m_spec.table, m_spec.key, key);
    if (!found || !m_records->lists(found)) return false;
    show(found);
    return true;
}

// Starts from m_draft because the form overwrites just the fields it has; the others keep the
// values they were read or prepared with.
Row RecordWindow::draft() const {
    Row record = m_draft;
    m_form->takeInto(record);
    return record;
}

// Leaves m_record alone, so that a save can still tell what was read from what was typed.
void RecordWindow::setDraft(const Row &record) {
    m_draft = record;
    m_form->show(record);
}

// Changes the current line, or the only one even when none is current. `change` works on a copy
// that goes back to the grid only during an edit; while browsing it runs, but its result is
// dropped.
void RecordWindow::changeLine(const std::function<void(Row &)> &change) {
    const int at = m_lines->lines().size() == 1 ? 0 : m_lines->current();
    if (at < 0) return;
    Row line = m_lines->lines()[at];
    change(line);
    if (state() != Editing::Browsing) m_lines->setLine(at, line);
}

void RecordWindow::refresh() {
    m_records->reload();
    // Looks for the `id`, not the key, so a record whose key another station has changed is found
    // again. When it is gone, the first record is shown.
    const Row again = m_record ? shop().store.find(m_spec.table, "id", m_record["id"]) : Row();
    show(again ? again : m_records->first());
}

// The six actions in the table run through attempt(). The buttons below them don't, which is why
// the function has a handler of its own for StoreError.
void RecordWindow::press(const QString &button) try {
    const struct {
        const char *name;
        void (RecordWindow::*run)();
    } actions[] = {{"newbtn", &RecordWindow::add},    {"editbtn", &RecordWindow::edit},
                   {"delbtn", &RecordWindow::erase},  {"savebtn", &RecordWindow::save},
                   {"abortbtn", &RecordWindow::undo}, {"showbtn", &RecordWindow::adjust}};
    for (const auto &action : actions)
        if (button == action.name) return void(attempt(shop(), [&] { (this->*action.run)(); }));
    if (button == "seabtn") return ask(m_spec.query);
    // Without a window of its own for browsing, "browbtn" falls through to the list like the
    // buttons that move.
    if (button == "browbtn" && !m_spec.browse.isEmpty()) return ask(m_spec.browse);
    if (button == "prnbtn" && !m_spec.print.isEmpty())
        m_desk.open(m_spec.print, {draft()[m_spec.key]});
    else if (button == "closebtn")
        log(button, {}), accept();
    else
        m_records->move(button);
} catch (const StoreError &problem) {
    tellProblem(shop().messages, &shop().log, problem);
}

bool RecordWindow::numbersItself() const {
    return m_spec.series && !numberIsTyped(m_desk.shop.settings, m_spec.series->document);
}

// Only looks at the number that would come next and doesn't use it up, so an abandoned document
// leaves no gap. Two stations may see the same one.
QString RecordWindow::nextNumber(const Row &document) {
    return peekNumber(shop().store, shop().settings, m_spec.series->document, dayOf(document));
}

// A missing or invalid date counts as today, so a number can be found before the date is typed.
QDate RecordWindow::dayOf(const Row &document) const {
    const QDate day = document[m_spec.series->date].date();
    return day.isValid() ? day : m_desk.shop.clock.today();
}

// `fresh` runs before the number is looked up, since the date it may set decides the number.
// m_record and m_recordLines still belong to the record shown before; while adding, the other
// methods must not take them for the new one's.
void RecordWindow::add() {
    Row record = shop().store.blank(m_spec.table);
    if (m_spec.fresh) m_spec.fresh(*this, record);
    if (numbersItself()) {
        record.set(m_spec.key, nextNumber(record));
        m_form->setLocked(m_spec.key, true);
    }
    setDraft(record);
    if (m_lines) m_lines->setLines({});
    setState(Editing::Adding);
    if (m_spec.adding) m_spec.adding(*this);
}

void RecordWindow::edit() {
    if (!m_record) {
        shop().messages.msgbox(
            text("S 無資料可修改，請點選新增功能", "SNo data to edit, use the add button"));
        return;
    }
    // The form may show what was read a while ago.
    const Row now = shop().store.find(m_spec.table, "id", m_record["id"]);
    if (!now) {
        shop().messages.msgbox(text("S其他工作站已刪除此筆資料", "SAnother station has deleted this record"));
        return refresh();
    }
    // Showing the record anew also renews m_record and m_recordLines, which rebase() later
    // compares with the store.
    show(now);
    setState(Editing::Changing);
    if (m_spec.editing) m_spec.editing(*this);
}

/// How many lines a save adds, changes or removes.
static size_t changedLines(const Rows &stored, const Rows &lines) {
    // Begins with every stored line as changed, takes one off for each that is still the same and
    // adds one for each new one. With three stored lines, of which one is kept, one altered and
    // one removed, and one line added: 3 - 1 + 1 = 3. A line without an `id` counts as new.
    QHash<qint64, Row> known;
    for (const Row &line : stored) known.insert(line["id"].integer(), line);
    size_t changed = stored.size();
    for (const Row &line : lines) {
        const auto before = line.has("id") ? known.constFind(line["id"].integer()) : known.cend();
        if (before == known.cend())
            ++changed;
        else if (*before == line)
            --changed;
    }
    return changed;
}

/// F4 lies beside F3, which saves.
bool RecordWindow::mayDiscard() {
    // Asks from two changed lines on; one alone is given up without a question. Lines that the
    // grid calls new aren't counted, nor are the fields of the header, and a document being added
    // is compared with no lines.
    if (!m_lines) return true;
    Rows typed = m_lines->lines();
    std::erase_if(typed, [this](const Row &line) { return m_lines->isNew(line); });
    return changedLines(state() == Editing::Adding ? Rows() : m_recordLines, typed) <= 1 ||
           shop().messages.ask(
               text("N修改的內容尚未存檔,是否放棄?", "NYour changes are not saved. Discard them?"));
}

void RecordWindow::undo() {
    if (!mayDiscard()) return;
    // Logged first, while the draft still has the key of the edit. `wasNew` also has to be read
    // before setState() changes the answer. After adding, the last record is shown; after a
    // change, the same one as it was read.
    log("abortbtn", {});
    const bool wasNew = state() == Editing::Adding;
    setState(Editing::Browsing);
    show(wasNew ? m_records->last() : m_record);
}

/// Tells which number the record can't hold. The store knows its field, as "amount: 12345 is too wide".
static TextError withCaption(const RecordSpec &spec, const std::range_error &problem) {
    // For "amount: 12345 is too wide" the number is 12345 and the column is "amount". A caption of
    // the form wins over one of the lines with the same column, and a column found in neither is
    // told by its own name.
    const QString told = problem.what(), number = told.section(u' ', 1, 1);
    const std::string column = told.section(u':', 0, 0).toStdString();
    QString caption = QString::fromStdString(column);
    if (spec.lines)
        for (const LineColumn &each : spec.lines->columns)
            if (each.field.column == column) caption = each.field.caption;
    for (const FormField &field : spec.fields)
        if (field.column == column) caption = field.caption;
    return TextError(text("數字太大,請檢查「%1」: %2", "The number is too large: %1 %2")
                         .arg(caption.simplified(), number));
}

// Without a note nobody is kept waiting, and the save goes on without a question.
static bool mayKeepOthersWaiting(const Shop &shop, size_t changed) {
    const QString note = othersWillWait(shop, changed);
    return note.isEmpty() || shop.messages.ask(withNote(text("Y是否現在存檔", "YSave now"), note));
}

/// Writes a document; a long one below a bar. Throws Stopped when its user has stopped it.
static void writeDocument(QWidget *parent, size_t lines, const std::function<void(const Going &)> &write) {
    // Below this number of lines `write` gets an empty Going: no bar appears and the user can't
    // stop it. Whoever uses Going has to test it first.
    constexpr size_t quick = 2000;
    if (lines < quick) return write({});
    withProgress(parent, text("資料處理中,請稍候...", "Writing..."), [&](const Going &going) {
        write(going);
        return true;
    });
}

// Checks the form first and then finishes the cell being typed, as the lines are read from the
// grid afterwards. When something fails, the window stays in its state with the input in place, so
// the user can correct it and save again.
void RecordWindow::save() {
    if (state() == Editing::Browsing || !m_form->check() || (m_lines && !m_lines->finish())) return;
    const bool adding = state() == Editing::Adding;
    Row after = draft();
    try {
        if (m_spec.beforeSave && !m_spec.beforeSave(*this, after)) return;
        const Rows none, &stored = adding ? none : m_recordLines; // those are of the record shown before
        if (m_lines && !mayKeepOthersWaiting(shop(), changedLines(stored, m_lines->lines()))) return;
        writeDocument(this, m_lines ? std::max(stored.size(), m_lines->lines().size()) : 0,
                      [&](const Going &going) { after = store(after, going); });
    } catch (const Stopped &) {
        logSave(after, "REVERT");
        shop().messages.msgbox(text("S已停止,資料未存檔", "SStopped: nothing was saved"));
        return;
    } catch (const StaleRecord &) {
        logSave(after, "REVERT");
        return meetOtherStation(after);
    } catch (const std::exception &problem) {
        logSave(after, "REVERT");
        const QString failed = text(m_spec.document ? "S存檔不成功,請重存!" : "S存檔不成功!請檢查及重新輸入!",
                                    "SSave unsuccessful,please check and re-input!!");
        if (const auto *tooWide = dynamic_cast<const std::range_error *>(&problem))
            tellProblem(shop().messages, &shop().log, withCaption(m_spec, *tooWide), failed);
        else
            tellProblem(shop().messages, &shop().log, problem, failed);
        if (after[m_spec.key].isBlank()) m_form->focusOn(m_spec.key);
        return;
    }
    logSave(after, "COMMIT");
    const Value key = after[m_spec.key];
    // The list is reloaded before goTo() marks the saved record in it. The window is back to
    // browsing by then, so the offer to continue starts an ordinary new add() or edit().
    m_records->reload();
    setState(Editing::Browsing);
    goTo(key);
    // A document offers to go on only after adding one; other records offer it after each save,
    // unless the setting turns it off.
    const bool asks = m_spec.document ? adding : !shop().settings.on(Setting::ui_no_continue_after_save);
    if (asks && shop().messages.ask(text(m_spec.document ? "Y存檔完成,是否繼續" : "Y存檔完畢!是否繼續",
                                         "YSave success! To continue")))
        adding ? add() : edit();
}

/// Gives the edited record as it is stored now, and copies into `typed` what another station has changed in
/// it. Throws StaleRecord when the user has changed the same field, or the other station a line.
Row RecordWindow::rebase(Row &typed) {
    // Compares three versions field by field. If the price was read as 10 and is now stored as 12,
    // a typed 10 was left alone and becomes 12, while a typed 11 is a conflict. Lines aren't
    // merged here: any difference in them is one. Fields are matched by place, so both rows must
    // have the same order.
    const Row stored = shop().store.find(m_spec.table, "id", m_record["id"]);
    if (!stored || storedLines(stored) != m_recordLines) throw StaleRecord();
    for (int i = 0; i < stored.size(); ++i) {
        if (stored.at(i) == m_record.at(i)) continue;
        if (typed[stored.name(i)] != m_record.at(i)) throw StaleRecord();
        typed.set(stored.name(i), stored.at(i));
    }
    return stored;
}

/// The key is looked up again inside the transaction: another station may have taken it meanwhile.
Row RecordWindow::store(Row after, const Going &going) {
    Store &store = shop().store;
    // A copy, so that `inSave` can change the lines without touching the grid.
    Rows lines = m_lines ? m_lines->lines() : Rows();
    const auto report = [&](double part) {
        // Throwing inside the transaction is what undoes a stopped save.
        if (going && !going(part)) throw Stopped();
    };
    store.write([&] {
        // An empty `before` means a new record from here on: it decides about the number, the
        // search for the key, and insert or update.
        const Row before = state() == Editing::Adding ? Row() : rebase(after);
        report(0.2);
        // Takes the number for good and replaces the preview in the draft. `inSave` comes after
        // it, so it knows the final key, and before the checks, so a key that it sets is checked
        // too.
        if (!before && numbersItself())
            after.set(m_spec.key, takeNumber(store, shop().settings, m_spec.series->document, dayOf(after)));
        if (m_spec.inSave) m_spec.inSave(*this, before, after, lines);
        report(0.4);
        if (after[m_spec.key].isBlank() && !m_spec.blankKey)
            throw Refusal(m_spec.keyMissing.isEmpty() ? text("S代號未輸入", "SThe code is missing")
                                                      : m_spec.keyMissing);
        if (!before && store.find(m_spec.table, m_spec.key, after[m_spec.key]))
            throw Refusal(text("W此編號已存在檔內", "WThis number already exists within the file"));
        if (before)
            store.update(m_spec.table, before, after);
        else
            store.insert(m_spec.table, after);
        if (!m_lines) return;
        const Value &key = after[m_spec.key];
        // The stored lines that the new ones replace: those read with the record or, for a new
        // record, whatever already lies under its key. The first 0.4 of the bar is used up above,
        // so the lines fill the rest.
        storeLines(store, *m_spec.lines, key, lines,
                   before ? m_recordLines : readLines(store, *m_spec.lines, key), stretch(going, 0.4, 1));
    });
    return after;
}

/// Another station was faster. What was typed stays; the other fields and lines take the newer values, so
/// that the next save knows what it replaces.
void RecordWindow::meetOtherStation(const Row &typed) {
    const Row now = shop().store.find(m_spec.table, "id", m_record["id"]);
    shop().messages.msgbox(
        now ? text("S存檔不成功!其他工作站已修改此筆資料,您輸入的內容仍保留,請確認後再存檔",
                   "SNot saved: another station changed this record. Your input is kept; check it and save "
                   "again")
            : text("S存檔不成功!其他工作站已刪除此筆資料,您輸入的內容仍保留,再存檔將重新新增",
                   "SNot saved: another station deleted this record. Your input is kept; saving again adds "
                   "it anew"));
    Row merged = typed;
    // A field that still equals m_record wasn't touched by the user and takes the newer value; a
    // field that was typed stays, even against the other station's change.
    if (now)
        for (int i = 0; i < typed.size(); ++i)
            if (typed.at(i) == m_record.at(i)) merged.set(i, now.at(i));
    // From now on the other station's version is the basis, so the next rebase() no longer sees
    // its changes as conflicts. It is set after the loop, which still needs the old values.
    m_record = now;
    setDraft(merged);
    if (m_lines && now) {
        const Rows theirs = storedLines(now);
        // The exchange hands over the old lines as the common basis and makes the newer ones the
        // basis for the next save in the same step.
        m_lines->setLines(mergeLines(std::exchange(m_recordLines, theirs), m_lines->lines(), theirs));
    }
    // With the record gone there is nothing to update, so the next save has to insert what was
    // typed.
    if (!now) setState(Editing::Adding);
}

void RecordWindow::erase() {
    if (!m_record) {
        shop().messages.msgbox(text("S檔內無任何資料", "SFile without any data"));
        return;
    }
    if (m_spec.beforeDelete && !m_spec.beforeDelete(*this, m_record)) return;
    QString question = m_spec.deleteQuestion ? m_spec.deleteQuestion(*this, m_record) : QString();
    if (question.isEmpty())
        question =
            text(m_spec.document ? "Y確定刪除本筆資料" : "N是否確定刪除?", "NAre you sure you deleted?");
    const QString note = othersWillWait(shop(), m_recordLines.size());
    // The question appears when the property `pdelask` is set or when others would have to wait;
    // otherwise the record is deleted at once.
    if ((property("pdelask").toBool() || !note.isEmpty()) && !shop().messages.ask(withNote(question, note)))
        return;
    // Found before the deletion, while the record still has a place in the order.
    const Row next = m_records->after(m_record);
    try {
        const auto remove = [&](const Going &going) {
            // Read again inside the transaction, so that `inDelete` and the removal of lines work
            // with what is stored now. If another station was faster, StaleRecord ends this
            // quietly: the wish is fulfilled, and the list is reloaded as usual.
            const Row stored = shop().store.find(m_spec.table, "id", m_record["id"]);
            if (!stored) throw StaleRecord();
            if (m_spec.inDelete) m_spec.inDelete(*this, stored);
            Rows none;
            // Storing no lines in place of the stored ones removes them, before the record they
            // belong to.
            if (m_lines)
                storeLines(shop().store, *m_spec.lines, m_record[m_spec.key], none, storedLines(stored),
                           going);
            shop().store.remove(m_spec.table, m_record);
        };
        writeDocument(this, m_recordLines.size(),
                      [&](const Going &going) { shop().store.write([&] { remove(going); }); });
        if (!m_spec.document) log("delbtn", {});
    } catch (const Stopped &) {
        shop().messages.msgbox(text("S已停止,資料未刪除", "SStopped: nothing was deleted"));
        return;
    } catch (const StaleRecord &) { // gone already
    } catch (const std::exception &problem) {
        return tellProblem(shop().messages, &shop().log, problem,
                           text(m_spec.document ? "S存檔不成功,請重存!" : "S存檔不成功!請重存!",
                                "SSave unsuccessful re-deposit!"));
    }
    m_records->reload();
    show(next ? next : m_records->last());
}

/// A window that answers the key to go to.
void RecordWindow::ask(const QString &window) {
    if (window.isEmpty()) return;
    // A closed window, a blank key or "NOSHOW" leaves the record in sight. Another key that can't
    // be shown leads to the first record.
    if (const auto key = m_desk.open(window); key && !key->isBlank() && key->text() != "NOSHOW")
        if (!goTo(*key)) show(m_records->first());
}

void RecordWindow::adjust() { m_desk.open("Scr_" + m_spec.name); }

void RecordWindow::keyPressEvent(QKeyEvent *event) {
    // Goes through the button because click() does nothing on a disabled one; a key therefore
    // can't do what its button doesn't allow at the moment.
    const auto click = [&](const char *name) { m_commands->button(name)->click(); };
    switch (event->key()) {
    case Qt::Key_F3: return click("savebtn");
    case Qt::Key_F4: return click("abortbtn");
    case Qt::Key_F5: return m_form->focusOn(m_spec.key) ? void() : m_form->focusFirst();
    case Qt::Key_F6:
        return m_lines && state() != Editing::Browsing ? m_lines->startTyping() : m_records->setFocus();
    case Qt::Key_F7: return m_form->focusOn(m_spec.start) ? void() : m_form->focusFirst();
    case Qt::Key_Return:
    case Qt::Key_Enter: // after the last field of the header
        if (m_lines && state() != Editing::Browsing) return m_lines->startTyping();
        [[fallthrough]];
    default: QDialog::keyPressEvent(event);
    }
}

// Escape and closing the window both end here in a QDialog. During an edit they are ignored, so
// typed input isn't lost; the user has to save or abort first.
void RecordWindow::reject() {
    if (state() == Editing::Browsing) QDialog::reject();
}

// Names of the header are checked against the table of the records, names of the lines against
// their own table. Columns with `text` are left out of the check.
static void checkNames(const RecordSpec &spec) {
    const NameCheck names(spec.name, spec.table);
    for (const std::string &name : {spec.key, spec.order, spec.start}) names.field(name);
    names.form(spec.fields);
    names.columns(spec.list);
    if (spec.series) names.field(spec.series->date);
    if (!spec.lines) return;
    const NameCheck lines(spec.name, spec.lines->table);
    for (const std::string &name : {spec.lines->link, spec.lines->number}) lines.field(name);
    lines.fields(QString::fromStdString(spec.lines->order));
    for (const LineColumn &column : spec.lines->columns)
        if (!column.text) lines.form({column.field});
}

// Checks the names and mentions the windows that the spec refers to when the window is registered,
// not when it is first opened. The lambda keeps a copy of the spec for each later opening.
void addRecordWindow(WindowTable &windows, const RecordSpec &spec) {
    checkNames(spec);
    for (const QString &window : {spec.query, spec.print, spec.browse}) windows.mention(window);
    mentionPickers(windows, spec.fields);
    if (spec.lines)
        for (const LineColumn &column : spec.lines->columns)
            for (const QString &window : {column.field.picker, column.search}) windows.mention(window);
    const auto show = [spec](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        // Declared before the window, so it is destroyed after it: the window uses the shop on the
        // server until its end.
        std::optional<ShopOnServer> remote;
        Shop &shop = spec.onServer.empty() ? desk.shop : remote.emplace(desk.shop, spec.onServer).shop;
        RecordWindow window({shop, desk.windows, desk.parent}, spec, arguments);
        // An argument is the key to start with; if it can't be shown, the first record stays.
        // Without one, a window on a server starts at the last record.
        if (!arguments.empty())
            window.goTo(arguments.front());
        else if (remote && window.record())
            window.press("endbtn");
        window.exec();
        // The answer is the key of the record in sight when the window closes, or nothing when
        // there is none.
        return window.record() ? std::optional(window.record()[spec.key]) : std::nullopt;
    };
    windows.add(spec.name, show, spec.adjustment);
}
