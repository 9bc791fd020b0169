#include "framework/kinds/tick_picker.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/command_bar.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include <QKeyEvent>
#include <QTableView>
#include <QToolButton>

using namespace theme;

namespace {
class TickPicker : public Dialog {
public:
    TickPicker(const Desk &opener, const TickPickerSpec &spec)
        : Dialog(opener, spec.name, spec.title, spec.script)
        , m_spec(spec)
        , m_tick(spec.columns.front().field.column) {
        if (!spec.criteria.empty()) {
            m_form = add(new Form(desk, spec.criteria));
            m_form->setState(Editing::Changing);
        }
        add(makeListButtons());
        m_grid = add(new LineGrid(desk, {.columns = spec.columns, .fixed = true}), 1);
        m_grid->setState(Editing::Changing);
        m_grid->filled = [this](Row &row, const std::string &column) {
            if (!row[column].isBlank()) row.set(m_tick, true); // nobody types a quantity for goods left out
        };
        addPagingButtons(*buttons, m_grid->findChild<QTableView *>());
        buttons->stretch();
        buttons->addLeave("離開", "Close");
        buttons->addMain("確定", "OK", [this] {
            if (m_grid->finish()) accept();
        });
        resize(px(960), px(720));
        if (!m_form) m_grid->setLines(spec.rows(desk, {}));
    }

    std::optional<Rows> choose() {
        if (!ask(m_form) || m_grid->lines().empty()) return std::nullopt;
        Rows ticked = m_grid->lines();
        std::erase_if(ticked, [&](const Row &row) { return !row[m_tick].on(); });
        return ticked;
    }

protected:
    /// Enter after the last criterion lists the rows, and F3 takes them.
    void keyPressEvent(QKeyEvent *event) override {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (enter && m_form && m_form->isAncestorOf(focusWidget())) return load();
        if (event->key() == Qt::Key_F3 && m_grid->finish()) return accept();
        Dialog::keyPressEvent(event);
    }

private:
    QWidget *makeListButtons() {
        auto *bar = new QWidget;
        auto *row = new QHBoxLayout(bar);
        row->setContentsMargins(0, 0, 0, 0);
        const auto addButton = [&](const char *name, const QString &caption, std::function<void()> press) {
            QToolButton *button = wordButton(name, caption);
            connect(button, &QToolButton::clicked, this, std::move(press));
            row->addWidget(button);
        };
        if (m_form) addButton("load", m_spec.load, [this] { load(); });
        row->addStretch();
        addButton("all", m_spec.all, [this] { tickAll(true); });
        addButton("none", m_spec.none, [this] { tickAll(false); });
        return bar;
    }

    void load() {
        if (!m_grid->finish() || !m_form->check()) return;
        Rows rows = m_grid->lines();
        std::ranges::move(m_spec.rows(desk, m_form->values()), std::back_inserter(rows));
        m_grid->setLines(std::move(rows));
        m_grid->startTyping();
    }

    void tickAll(bool ticked) {
        if (!m_grid->finish()) return;
        Rows rows = m_grid->lines();
        for (Row &row : rows) row.set(m_tick, ticked);
        m_grid->setLines(std::move(rows));
    }

    const TickPickerSpec &m_spec;
    const std::string m_tick;
    Form *m_form = nullptr;
    LineGrid *m_grid = nullptr;
};
}

std::optional<Rows> pickTicked(const Desk &desk, const TickPickerSpec &spec) {
    return TickPicker(desk, spec).choose();
}
