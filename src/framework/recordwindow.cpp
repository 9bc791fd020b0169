/*
 * Lets the user browse and edit the records of one table, with a list at the side, a form and, if
 * the spec has lines, a grid below it. setState() switches these parts together between browsing,
 * adding and changing, and show() puts one record into them and into m_record. press() leads each
 * button to its method. m_record is the record as last read: save() and erase() hand it to the
 * store, which raises StaleRecord when another station was faster. After a write the list is
 * reloaded before a record is shown.
 */
#include "framework/recordwindow.h"
#include "core/changelog.h"
#include "framework/text.h"
#include "framework/theme.h"
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QScrollArea>
#include <QScroller>
#include <QTableView>
#include <QToolButton>
#include <QVBoxLayout>

using namespace theme;

RecordWindow::RecordWindow(const Desk &desk, const RecordSpec &spec)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_spec(spec) {
    setObjectName(spec.name);
    setWindowTitle(spec.title);
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(px(12), px(10), px(12), px(12));
    grid->setSpacing(px(10));

    m_commands = new CommandBar(shop());
    grid->addWidget(m_commands, 0, 0, 1, 2);

    auto *side = new QVBoxLayout;
    side->setSpacing(px(8));
    m_navigator = new Navigator(shop());
    m_list = new RowList(shop(), spec.list, this);
    m_view = makeListView(m_list);
    m_view->setObjectName("xbrowse1");
    // A single column needs no heading.
    m_view->horizontalHeader()->setVisible(spec.list.size() > 1);
    m_view->setFixedWidth(m_navigator->sizeHint().width());
    m_place = label({}, "caption");
    m_place->setAlignment(Qt::AlignCenter);
    side->addWidget(m_navigator);
    side->addWidget(m_view, 1);
    side->addWidget(m_place);
    grid->addLayout(side, 1, 0);

    auto *right = new QVBoxLayout;
    auto *head = new QHBoxLayout;
    m_state = label({}, "state");
    head->addWidget(label(spec.title, "title"));
    head->addStretch();
    head->addWidget(m_state);
    m_form = new Form(m_desk, spec.fields, spec.table);
    auto *area = new QScrollArea;
    area->setWidgetResizable(true);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setWidget(m_form);
    QScroller::grabGesture(area->viewport(), QScroller::TouchGesture);
    right->addLayout(head);
    right->addWidget(area, spec.lines ? 0 : 1);
    if (m_spec.lines) {
        m_lines = new LineGrid(m_desk, *m_spec.lines);
        // With lines, the form keeps its own height and the grid takes the spare space; without
        // them, the form stretches.
        area->setFixedHeight(m_form->sizeHint().height() + px(4));
        right->addWidget(m_lines, 1);
    }
    grid->addLayout(right, 1, 1);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(1, 1);

    connect(m_commands, &CommandBar::pressed, this, &RecordWindow::press);
    connect(m_navigator, &Navigator::pressed, this, &RecordWindow::press);
    // Only browsing follows the list, since show() would overwrite what is being typed. show()
    // itself selects with signals blocked, so it doesn't come back here.
    connect(m_view->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this](const QModelIndex &index) {
                if (state() == Editing::Browsing && index.isValid()) show(m_list->row(index.row()));
            });
    // More rows change the count and maybe the place of the record, so both are worked out again.
    connect(m_list, &RowList::rowsInserted, this, [this] { show(m_record); });

    m_list->select(spec.table, {}, {}, order());
    // The list may be empty; show() then gets an empty record and shows a blank form.
    show(m_list->row(0));
    setState(Editing::Browsing);
    // Comes after show(), because log() reads the key from the form.
    log({}, text("進入處理", "Enter ther form"));
    if (m_spec.opened) m_spec.opened(*this);
}

// The key is the one in the form, so while editing it is what was typed and not what is stored.
void RecordWindow::log(const QString &control, const QString &action) {
    shop().log.insert(windowTitle(), m_form->value(m_spec.key).text(), control, action);
}

// Changes what can be used, not which record is shown. Callers put the fitting record into the
// form themselves.
void RecordWindow::setState(Editing state) {
    const bool editing = state != Editing::Browsing;
    m_form->setState(state);
    if (m_lines) m_lines->setState(state);
    m_commands->setEditing(editing);
    m_navigator->setEnabled(!editing);
    m_view->setEnabled(!editing);
    m_state->setText(state == Editing::Adding     ? text("新增中", "Adding")
                     : state == Editing::Changing ? text("修改中", "Editing")
                                                  : text("瀏覽", "Browsing"));
    mark(m_state, "busy", editing);
    // Comes after the form has changed its state, because Qt gives no focus to a disabled widget.
    if (editing) m_form->focusFirst();
}

// An empty record gives blank fields and no lines, and leaves m_record empty, which the other
// methods read as "there is no record".
void RecordWindow::show(const Row &record) {
    m_record = record;
    m_form->show(record ? record : shop().store.blank(m_spec.table));
    if (m_lines)
        m_lines->setLines(record ? readLines(shop().store, *m_spec.lines, record[m_spec.key]) : Rows());
    // -1 when there is no record or the list doesn't hold it.
    const int at = record ? m_list->find(record["id"].integer()) : -1;
    {
        // Without this, the new current row would call show() again through the connection in the
        // constructor.
        const QSignalBlocker quiet(m_view->selectionModel());
        m_view->setCurrentIndex(m_list->index(at, 0));
        // The view doesn't hear the blocked signal either, so it has to be told to repaint the
        // selection.
        m_view->viewport()->update();
    }
    // The two values say whether the record is the first and the last. Among 5 rows, place 0 is
    // the first and 4 the last. In an empty list `at` is -1 and so is size - 1, so both are true.
    m_navigator->setPlace(at <= 0, at == m_list->size() - 1);
    m_place->setText(record ? text("第 %1 筆，共 %2 筆", "%1 of %2").arg(at + 1).arg(m_list->size())
                            : text("尚無資料", "No data"));
    if (m_spec.shown) m_spec.shown(*this, record);
}

// Gives false for an unknown key and then leaves the window as it is.
bool RecordWindow::goTo(const Value &key) {
    const Row found = shop().store.find(m_spec.table, m_spec.key, key);
    if (!found) return false;
    // The store may hold a record that came after the list was read; without a reload it would
    // have no place in it.
    if (m_list->find(found["id"].integer()) < 0) m_list->reload();
    show(found);
    return true;
}

void RecordWindow::refresh() {
    m_list->reload();
    // Looks by id and not by key, because the key itself may have been changed. If the record is
    // gone, the first of the list is shown.
    const Row again = m_record ? shop().store.find(m_spec.table, "id", m_record["id"]) : Row();
    show(again ? again : m_list->row(0));
}

void RecordWindow::press(const QString &button) {
    const struct {
        const char *name;
        void (RecordWindow::*run)();
    } actions[] = {{"newbtn", &RecordWindow::add},    {"seabtn", &RecordWindow::query},
                   {"editbtn", &RecordWindow::edit},  {"delbtn", &RecordWindow::erase},
                   {"savebtn", &RecordWindow::save},  {"abortbtn", &RecordWindow::undo},
                   {"showbtn", &RecordWindow::adjust}};
    // The first match runs and ends the call. The navigator's buttons aren't in the table and
    // reach move() at the end.
    for (const auto &action : actions)
        if (button == action.name) return (this->*action.run)();
    if (button == "prnbtn" && !m_spec.print.isEmpty())
        m_desk.open(m_spec.print);
    else if (button == "browbtn")
        m_view->setFocus();
    else if (button == "closebtn")
        log(button, {}), accept();
    else
        move(button);
}

// The new record lives only in the form until save() stores it; m_record still holds the one shown
// before.
void RecordWindow::add() {
    setState(Editing::Adding);
    Row record = shop().store.blank(m_spec.table);
    // Runs before the form is filled, so that its start values are shown.
    if (m_spec.fresh) m_spec.fresh(*this, record);
    m_form->show(record);
    if (m_lines) m_lines->setLines({});
}

void RecordWindow::edit() {
    if (!m_record) {
        shop().messages.msgbox(
            text("S 無資料可修改，請點選新增功能", "SNo data to edit, use the add button"));
        return;
    }
    // The form may show what was read a while ago.
    const Row now = shop().store.find(m_spec.table, "id", m_record["id"]);
    if (!now) return refresh();
    // Also renews m_record, against which save() will check for changes by others.
    show(now);
    setState(Editing::Changing);
}

void RecordWindow::undo() {
    // Logged while the form still holds the abandoned input, whose key goes into the entry.
    log("abortbtn", {});
    const bool wasNew = state() == Editing::Adding;
    setState(Editing::Browsing);
    // After adding, the last record of the list is shown; after changing, m_record replaces the
    // typed values.
    show(wasNew ? m_list->row(m_list->size() - 1) : m_record);
}

void RecordWindow::save() {
    if (state() == Editing::Browsing || !m_form->check()) return;
    const bool adding = state() == Editing::Adding;
    // Columns without a field in the form must get a value too: blank ones for a new record, the
    // present ones for a changed record.
    Row after = adding ? shop().store.blank(m_spec.table) : m_record;
    m_form->takeInto(after);
    try {
        // On false the window goes on editing, and no message comes from here.
        if (m_spec.beforeSave && !m_spec.beforeSave(*this, after)) return;
        if (after[m_spec.key].isBlank()) {
            shop().messages.msgbox(m_spec.keyMissing.isEmpty() ? text("S代號未輸入", "SThe code is missing")
                                                               : m_spec.keyMissing);
            m_form->focusOn(m_spec.key);
            return;
        }
        // Each failure below returns before the state goes back to browsing, so the user's input
        // isn't lost.
        store(after);
    } catch (const Refusal &refusal) {
        shop().messages.msgbox(refusal.text());
        return;
    } catch (const StaleRecord &) {
        return meetOtherStation(after);
    } catch (const std::exception &error) {
        shop().messages.msgbox(
            text("S存檔不成功!請檢查及重新輸入!", "SSave unsuccessful,please check and re-input!!") + '\n' +
            QString::fromUtf8(error.what()));
        return;
    }
    // Read only now, because store() takes the row by reference and may change it.
    const Value key = after[m_spec.key];
    m_list->reload();
    setState(Editing::Browsing);
    // Reads the record back from the store, so that m_record, and with it afterSave, has what was
    // really stored.
    goTo(key);
    if (m_spec.afterSave) m_spec.afterSave(*this, m_record);
    if (!shop().settings.on(Setting::ui_no_continue_after_save) &&
        shop().messages.ask(text("Y存檔完畢!是否繼續", "YSave success! To continue")))
        adding ? add() : edit();
}

/// The key is looked up again inside the transaction: another station may have taken it meanwhile.
void RecordWindow::store(Row &after) {
    Store &store = shop().store;
    // Empty for a new record, which below decides between insert and update.
    const Row before = state() == Editing::Adding ? Row() : m_record;
    Rows lines = m_lines ? m_lines->lines() : Rows();
    store.write([&] {
        // Runs inside the transaction, so what it writes is kept or undone together with the
        // record. It comes before the check of the key, which thus sees its changes.
        if (m_spec.inSave) m_spec.inSave(*this, before, after, lines);
        if (!before && store.find(m_spec.table, m_spec.key, after[m_spec.key]))
            throw Refusal(text("W此編號已存在檔內", "WThis number already exists within the file"));
        if (before)
            store.update(m_spec.table, before, after);
        else
            store.insert(m_spec.table, after);
        // Written last and under the key from `after`; if this fails, the record isn't stored
        // either.
        if (m_lines) storeLines(store, *m_spec.lines, after[m_spec.key], lines);
    });
}

/// Another station was faster. What was typed stays; the other fields take the newer values, so that the
/// next save knows what it replaces.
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
    // A field that still equals what was read wasn't touched and takes the newer value. If price
    // 10 and note A were read, the user typed price 12 and the other station stored price 11 and
    // note B, the form gets price 12 and note B.
    if (now)
        for (int i = 0; i < typed.size(); ++i)
            if (typed.at(i) == m_record.at(i)) merged.set(i, now.at(i));
    // Must follow the merge, which compares with the old m_record.
    m_record = now;
    // With the record deleted, m_record is empty and the next save has to insert instead of
    // update.
    if (!now) setState(Editing::Adding);
    m_form->show(merged);
}

void RecordWindow::erase() {
    if (!m_record || (m_spec.beforeDelete && !m_spec.beforeDelete(*this, m_record))) return;
    if (!shop().messages.ask(text("Y是否確定刪除?", "YAre you sure you deleted?"))) return;
    // Looked up before the removal, to be shown in place of the deleted record.
    Row next = neighbour(">", "ASC");
    try {
        shop().store.write([&] {
            if (m_spec.inDelete) m_spec.inDelete(*this, m_record);
            Rows none;
            // Replaces the record's lines by none in the same transaction, so that none are left
            // behind without their record.
            if (m_lines) storeLines(shop().store, *m_spec.lines, m_record[m_spec.key], none);
            shop().store.remove(m_spec.table, m_record);
        });
        // Reached only if the removal went through; the form still shows the deleted record, so
        // its key is logged.
        log("delbtn", {});
    } catch (const Refusal &refusal) {
        shop().messages.msgbox(refusal.text());
        return;
    } catch (const StaleRecord &) { // gone already
    } catch (const std::exception &error) {
        shop().messages.msgbox(text("S存檔不成功!請重存!", "SSave unsuccessful re-deposit!") + '\n' +
                               QString::fromUtf8(error.what()));
        return;
    }
    m_list->reload();
    // After the last record was deleted there is no next one, so the new last is shown. An empty
    // list gives an empty record.
    show(next ? next : m_list->row(m_list->size() - 1));
}

void RecordWindow::query() {
    if (m_spec.query.isEmpty()) return;
    // A cancelled query, a blank key and the answer NOSHOW all leave the present record.
    if (const auto key = m_desk.open(m_spec.query); key && !key->isBlank() && key->text() != "NOSHOW")
        goTo(*key);
}

void RecordWindow::adjust() { m_desk.open("Scr_" + m_spec.name); }

/// The next record in this direction as it stands in the store now.
Row RecordWindow::neighbour(const char *compare, const char *direction, bool orFirst) {
    // The key column must be fetched here, because the local `order` below hides the method of
    // that name.
    const QString key = order(), table = QString::fromStdString(m_spec.table);
    const QString order = QString(" ORDER BY %1 %2 LIMIT 1").arg(key, direction);
    // Without a condition the direction alone decides: ASC gives the first record and DESC the
    // last.
    if (orFirst) return shop().store.readOne("SELECT * FROM " + table + order);
    // The comparison and the direction must fit together. ">" with ASC gives the nearest larger
    // key; with DESC it would jump to the largest.
    return shop().store.readOne(QString("SELECT * FROM %1 WHERE %2 %3 ?").arg(table, key, compare) + order,
                                {m_record[key.toStdString()]});
}

void RecordWindow::move(const QString &button) {
    // topbtn counts as forward because the first record is found with ASC, and endbtn as backward
    // because the last is found with DESC.
    const bool forward = button == "nextbtn" || button == "topbtn";
    const bool end = button == "topbtn" || button == "endbtn";
    if (!m_record && m_list->size() == 0) {
        shop().messages.msgbox(text("S檔內無任何資料", "SFile without any data"));
        return;
    }
    // Without a present record there is no key to compare with, so this goes to an end of the
    // table too.
    const Row next = neighbour(forward ? ">" : "<", forward ? "ASC" : "DESC", end || !m_record);
    if (!next) {
        shop().messages.msgbox(forward ? text("S已最後一筆", "SHas been for the last data")
                                       : text("S已最上一筆", "SThe first data"));
        return;
    }
    // The record comes from the store, which may be ahead of the list.
    if (m_list->find(next["id"].integer()) < 0) m_list->reload();
    show(next);
}

void RecordWindow::keyPressEvent(QKeyEvent *event) {
    // Goes through the button, because click() does nothing while the button is disabled. The keys
    // thus follow the same state as the mouse.
    const auto click = [&](const char *name) { m_commands->button(name)->click(); };
    switch (event->key()) {
    case Qt::Key_F3: return click("savebtn");
    case Qt::Key_F4: return click("abortbtn");
    case Qt::Key_F5: return void(m_form->focusOn(m_spec.key));
    case Qt::Key_F6:
        // While editing, the key leads to the lines; otherwise, or without lines, to the list.
        return m_lines && state() != Editing::Browsing ? m_lines->startTyping() : m_view->setFocus();
    case Qt::Key_F7: return m_form->focusFirst();
    default: QDialog::keyPressEvent(event);
    }
}

// Escape and the window's own close button end up here. They are ignored while editing, so input
// is only given up through abortbtn.
void RecordWindow::reject() {
    if (state() == Editing::Browsing) QDialog::reject();
}

void addRecordWindow(WindowTable &windows, const RecordSpec &spec) {
    windows.add(spec.name, [spec](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        RecordWindow window(desk, spec);
        // The first argument is the key to start with. If it isn't found, the window stays at the
        // first record.
        if (!arguments.empty()) window.goTo(arguments.front());
        window.resize(desk.parent ? desk.parent->window()->size() : QSize(1024, 768));
        window.exec();
        // Answers with the key of the record shown when the window closed, so that the caller can
        // use it as a choice.
        return window.record() ? std::optional(window.record()[spec.key]) : std::nullopt;
    });
}
