#include "framework/kinds/table_window.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/change_log.h"
#include "framework/forms/name_check.h"
#include "framework/widgets/command_bar.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/theme.h"
#include <QDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

using theme::px;

namespace {
/// Writes the fields that were typed, also over what another station has stored in them since they were read.
void storeTyped(Store &store, const TableSpec &spec, const Rows &read, const Rows &typed) {
    const std::string &table = spec.lines.table;
    std::map<qint64, Row> gone;
    for (const Row &row : read) gone[row["id"].integer()] = row;
    Rows added;
    std::vector<std::pair<Row, Row>> changed;
    for (const Row &line : typed) {
        if (line[spec.pdelkey].isBlank()) continue;
        const auto was = gone.extract(line.has("id") ? line["id"].integer() : 0);
        if (!was)
            added.push_back(line);
        else if (was.mapped() != line)
            changed.emplace_back(was.mapped(), line);
    }
    for (const auto &[id, row] : gone)
        if (const Row stored = store.find(table, "id", id)) store.remove(table, stored);
    for (const auto &[was, line] : changed) {
        const Row stored = store.find(table, "id", was["id"]);
        if (!stored) {
            added.push_back(line);
            continue;
        }
        Row after = stored;
        for (int i = 0; i < was.size(); ++i)
            if (line[was.name(i)] != was.at(i)) after.set(was.name(i), line[was.name(i)]);
        store.update(table, stored, after);
    }
    for (const Row &line : added) {
        Row record = store.blank(table);
        record.take(line);
        store.insert(table, record);
    }
}

class TableWindow : public QDialog {
public:
    TableWindow(const Desk &opener, const TableSpec &spec)
        : QDialog(opener.parent)
        , m_desk(opener.under(this))
        , m_spec(spec)
        , m_commands(new CommandBar(opener.shop))
        , m_grid(new LineGrid(m_desk, spec.lines)) {
        setObjectName(spec.name);
        setWindowTitle(spec.title);
        m_commands->setObjectName("cmdmenu2");
        for (const char *name : {"newbtn", "delbtn"})
            m_commands->button(name)->hide(); // the grid has its own buttons for these
        if (spec.query.isEmpty()) m_commands->button("seabtn")->hide();
        if (spec.print.isEmpty()) m_commands->button("prnbtn")->hide();
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(px(12), px(10), px(12), px(12));
        column->setSpacing(px(10));
        column->addWidget(m_commands);
        column->addWidget(theme::label(spec.title, "title"));
        column->addWidget(m_grid, 1);
        connect(m_commands, &CommandBar::pressed, this,
                [this](const QString &button) { attempt(m_desk.shop, [&] { press(button); }); });
        browse();
        setHabits(*this, spec.habits);
        finishWindow(m_desk, *this, WindowSize::Full);
    }

private:
    void press(const QString &button) {
        if (button == "editbtn") edit();
        if (button == "savebtn") save();
        if (button == "abortbtn") endEditing(m_read);
        if (button == "seabtn") m_desk.open(m_spec.query);
        if (button == "prnbtn") m_desk.open(m_spec.print);
        if (button == "showbtn") m_desk.open("Scr_" + m_spec.name);
        if (button != "closebtn") return;
        m_desk.shop.log.insert(windowTitle(), text("離開處理", "Quit"), button, {});
        accept();
    }

    void setEditing(bool editing) {
        m_editing = editing;
        m_grid->setState(editing ? Editing::Changing : Editing::Browsing);
        m_commands->setEditing(editing);
    }

    void browse() {
        const std::string order = m_spec.lines.order.empty() ? "id" : m_spec.lines.order;
        setEditing(false);
        m_read = m_desk.shop.store.read(
            QString::fromStdString("SELECT * FROM " + m_spec.lines.table + " ORDER BY " + order));
        m_grid->setLines(m_read);
    }

    void edit() {
        browse();
        setEditing(true);
        m_grid->startTyping();
    }

    void endEditing(const Rows &lines) {
        if (m_spec.pviewdbf) return browse();
        setEditing(false);
        m_grid->setLines(lines);
    }

    /// After a failure, what was typed stays.
    void save() {
        if (!m_grid->finish()) return;
        Shop &shop = m_desk.shop;
        const auto write = [&] {
            shop.store.write([&] { storeTyped(shop.store, m_spec, m_read, m_grid->lines()); });
        };
        if (!attempt(shop, write,
                     text("W存檔不成功!請重存!", "WSave unsuccessful,please check and re-save!")))
            return;
        Rows saved = m_grid->lines();
        std::erase_if(saved, [&](const Row &line) { return line[m_spec.pdelkey].isBlank(); });
        endEditing(saved);
        shop.messages.msgbox(text("S存檔完畢!", "SSave completed!"));
    }

    void keyPressEvent(QKeyEvent *event) override {
        if (event->key() == Qt::Key_F3) return m_commands->button("savebtn")->click();
        if (event->key() == Qt::Key_F4) return m_commands->button("abortbtn")->click();
        QDialog::keyPressEvent(event);
    }

    void reject() override {
        if (!m_editing) QDialog::reject();
    }

    const Desk m_desk;
    const TableSpec m_spec;
    CommandBar *m_commands;
    LineGrid *m_grid;
    Rows m_read;
    bool m_editing = false;
};
}

void addTableWindow(WindowTable &windows, const TableSpec &spec) {
    const NameCheck names(spec.name, spec.lines.table);
    names.field(spec.pdelkey);
    names.fields(QString::fromStdString(spec.lines.order));
    for (const LineColumn &column : spec.lines.columns) {
        if (!column.text) names.form({column.field});
        windows.mention(column.field.picker);
    }
    for (const QString &window : {spec.query, spec.print}) windows.mention(window);
    windows.add(spec.name, [spec](const Desk &desk, const Values &) -> std::optional<Value> {
        TableWindow(desk, spec).exec();
        return std::nullopt;
    });
}
