#include "framework/kinds/settings_window.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "core/change_log.h"
#include "core/settings_check.h"
#include "framework/forms/dialog.h"
#include "framework/forms/name_check.h"
#include "framework/kinds/setting_editor.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/key.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScroller>
#include <QShortcut>
#include <QStackedWidget>

using namespace theme;

namespace {
class SettingsWindow : public Dialog {
public:
    SettingsWindow(const Desk &opener, const SettingsSpec &spec);
    void run(const QString &page);
    void setVisible(bool visible) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void reject() override;

private:
    struct Line {
        QWidget *widget;
        const SettingRow *row;
        bool shown = true;
    };
    struct Tab {
        Key *key;
        int page;
    };

    QWidget *makePages();
    QLayout *makeTabRow();
    QLayout *makeTabGroups();
    Key *makeTab(int page);
    QWidget *makePage(const SettingsPage &page);
    QWidget *makePanel(const QString &title, std::span<const SettingRow> rows, int captionWidth);
    QWidget *makeLine(const SettingRow &row, int captionWidth);
    int pageNamed(const QString &title) const;
    void turnTo(int page);
    void turnBy(int steps);
    void follow();
    void save();

    const SettingsSpec &m_spec;
    const Settings m_before;
    Settings m_draft;
    QStackedWidget *m_pages = nullptr; ///< where there is more than one
    std::vector<Tab> m_tabs;           ///< in the order on the screen
    std::vector<Line> m_lines;
    std::vector<SettingEditor *> m_editors;
};

SettingsWindow::SettingsWindow(const Desk &opener, const SettingsSpec &spec)
    : Dialog(opener, spec.name, spec.title, spec.script)
    , m_spec(spec)
    , m_before(opener.shop.settings)
    , m_draft(opener.shop.settings) {
    add(spec.pages.size() > 1 ? makePages() : makePage(spec.pages.front()), 1);
    // Enter in the last control leads to 確定, past the other button.
    buttons->stretch();
    buttons->addLeave(spec.cancel, "Cancel")->setFocusPolicy(Qt::NoFocus);
    buttons->addMain("確定", "OK", [this] { save(); });
    add(buttons);
    follow();
}

void SettingsWindow::run(const QString &page) {
    if (m_spec.logs != SettingsSpec::Nothing) finishWindow(desk, *this);
    if (m_pages) {
        makeFull(*this);
        turnTo(page.isEmpty() ? 0 : pageNamed(page));
    } else {
        resize(sizeHint().expandedTo({px(640), 0}));
    }
    exec();
}

/// Qt opens a dialog with the text of its first box selected, which a stray key would replace. This unselects
/// it.
void SettingsWindow::setVisible(bool visible) {
    Dialog::setVisible(visible);
    if (auto *line = qobject_cast<QLineEdit *>(focusWidget())) line->end(false);
}

/// A few pages have their tabs above them; many have them at their side, by groups.
QWidget *SettingsWindow::makePages() {
    const bool grouped = !m_spec.pages.front().group.isEmpty();
    auto *body = new QWidget;
    auto *parts = new QBoxLayout(grouped ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, body);
    parts->setContentsMargins(0, 0, 0, 0);
    parts->setSpacing(px(10));
    parts->addLayout(grouped ? makeTabGroups() : makeTabRow());
    m_pages = new QStackedWidget;
    parts->addWidget(m_pages, 1);
    for (const SettingsPage &page : m_spec.pages) {
        auto *scroll = new QScrollArea;
        scroll->setWidgetResizable(true);
        scroll->setFocusPolicy(Qt::NoFocus);
        scroll->setWidget(makePage(page));
        QScroller::grabGesture(scroll->viewport(), QScroller::TouchGesture);
        m_pages->addWidget(scroll);
    }
    connect(new QShortcut(Qt::Key_PageUp, this), &QShortcut::activated, this, [this] { turnBy(-1); });
    connect(new QShortcut(Qt::Key_PageDown, this), &QShortcut::activated, this, [this] { turnBy(1); });
    return body;
}

QLayout *SettingsWindow::makeTabRow() {
    auto *row = new QHBoxLayout;
    row->setSpacing(px(4));
    for (int page = 0; page < std::ssize(m_spec.pages); ++page) {
        Key *key = makeTab(page);
        key->setFixedWidth(px(140));
        row->addWidget(key);
    }
    row->addStretch();
    return row;
}

QLayout *SettingsWindow::makeTabGroups() {
    constexpr int across = 3;
    QStringList groups;
    for (const SettingsPage &page : m_spec.pages) groups << page.group;
    groups.removeDuplicates();
    auto *grid = new QGridLayout;
    grid->setSpacing(px(2));
    int line = 0;
    for (const QString &group : groups) {
        QLabel *title = label(group, "section");
        title->setContentsMargins(px(2), line ? px(4) : 0, 0, 0);
        grid->addWidget(title, line++, 0, 1, across);
        int count = 0;
        for (int page = 0; page < std::ssize(m_spec.pages); ++page) {
            if (m_spec.pages[page].group != group) continue;
            grid->addWidget(makeTab(page), line + count / across, count % across);
            ++count;
        }
        line += (count + across - 1) / across;
    }
    grid->setRowStretch(line, 1);
    return grid;
}

Key *SettingsWindow::makeTab(int page) {
    auto *key = new Key(m_spec.pages[page].title, {}, Key::Tab);
    key->setObjectName(QString("Page%1").arg(page + 1));
    key->setCheckable(true);
    key->setFixedSize(px(84), px(44));
    connect(key, &Key::clicked, this, [this, page] { turnTo(page); });
    m_tabs.push_back({key, page});
    return key;
}

QWidget *SettingsWindow::makePage(const SettingsPage &page) {
    const auto isHeading = [](const SettingRow &row) { return row.controls.empty(); };
    int captionWidth = 0;
    for (const SettingRow &row : page.rows)
        if (!isHeading(row))
            captionWidth = std::max(captionWidth, fontMetrics().size(0, row.caption).width() + px(10));
    captionWidth = std::min(captionWidth, px(page.group.isEmpty() || wide() ? 410 : 232));
    auto *widget = new QWidget;
    auto *panels = new QVBoxLayout(widget);
    panels->setContentsMargins(0, 0, 0, 0);
    panels->setSpacing(px(8));
    for (auto row = page.rows.begin(); row != page.rows.end();) {
        const QString title = isHeading(*row) ? (row++)->caption : page.title;
        const auto end = std::find_if(row, page.rows.end(), isHeading);
        panels->addWidget(makePanel(title, {row, end}, captionWidth));
        row = end;
    }
    panels->addStretch();
    return widget;
}

QWidget *SettingsWindow::makePanel(const QString &title, std::span<const SettingRow> rows, int captionWidth) {
    QFrame *frame = panel();
    auto *lines = new QVBoxLayout(frame);
    lines->setContentsMargins(px(14), px(8), px(8), px(6));
    lines->setSpacing(0);
    if (!title.isEmpty()) lines->addWidget(label(title, "section"));
    for (const SettingRow &row : rows) lines->addWidget(makeLine(row, captionWidth));
    return frame;
}

/// The right ends of the captions line up, unless the controls of a row need the room.
QWidget *SettingsWindow::makeLine(const SettingRow &row, int captionWidth) {
    auto *line = new QWidget;
    auto *layout = new QHBoxLayout(line);
    layout->setContentsMargins(0, px(3), 0, px(3));
    layout->setSpacing(px(8));
    layout->addStrut(px(38));
    QLabel *caption = label(row.caption);
    caption->setWordWrap(true);
    caption->setMinimumWidth(std::min(captionWidth, px(120)));
    caption->setMaximumWidth(captionWidth);
    layout->addWidget(caption, 1000);
    for (const SettingControl &control : row.controls) {
        if (control.exists && !control.exists(m_before)) continue;
        auto *editor = new SettingEditor(desk, control, m_draft);
        const bool box = control.kind == SettingControl::Text || control.kind == SettingControl::Secret;
        layout->addWidget(editor, box ? 100 : 0);
        connect(editor, &SettingEditor::changed, this, &SettingsWindow::follow);
        if (caption->objectName().isEmpty() && !editor->name().isEmpty())
            caption->setObjectName(editor->name() + "_caption");
        m_editors.push_back(editor);
    }
    layout->addStretch(1);
    if (row.shown) m_lines.push_back({line, &row});
    return line;
}

int SettingsWindow::pageNamed(const QString &title) const {
    const auto found = std::ranges::find(m_spec.pages, title, &SettingsPage::title);
    if (found == m_spec.pages.end())
        throw std::logic_error("no page of settings named " + title.toStdString());
    return int(found - m_spec.pages.begin());
}

void SettingsWindow::turnTo(int page) {
    m_pages->setCurrentIndex(page);
    for (const Tab &tab : m_tabs) tab.key->setChecked(tab.page == page);
    for (QWidget *widget : m_pages->currentWidget()->findChildren<QWidget *>()) {
        if (!(widget->focusPolicy() & Qt::TabFocus) || !widget->isVisibleTo(m_pages)) continue;
        // In a group of options the chosen one gets the focus.
        QWidget *group = widget->parentWidget();
        return (group->focusProxy() ? group : widget)->setFocus();
    }
}

void SettingsWindow::turnBy(int steps) {
    const auto at = std::ranges::find(m_tabs, m_pages->currentIndex(), &Tab::page) - m_tabs.begin();
    turnTo(m_tabs[(at + steps + std::ssize(m_tabs)) % std::ssize(m_tabs)].page);
}

/// Enter leads from control to control, and at last to 確定.
void SettingsWindow::keyPressEvent(QKeyEvent *event) {
    const int key = event->key();
    if ((key != Qt::Key_Return && key != Qt::Key_Enter) || !focusWidget())
        return Dialog::keyPressEvent(event);
    QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
    QApplication::sendEvent(focusWidget(), &tab);
}

void SettingsWindow::follow() {
    for (SettingEditor *editor : m_editors) editor->follow();
    for (Line &line : m_lines)
        if (line.row->shown(m_draft) != line.shown) line.widget->setVisible(line.shown = !line.shown);
}

/// A counter that is being typed is stored however the window is left.
void SettingsWindow::reject() {
    for (SettingEditor *editor : m_editors) editor->take();
    Dialog::reject();
}

void SettingsWindow::save() {
    if (!std::ranges::all_of(m_editors, &SettingEditor::take)) return;
    Shop &shop = desk.shop;
    const auto log = [&](const char *step) {
        if (m_spec.logs == SettingsSpec::Saving) shop.log.insert(m_spec.title, {}, step, {});
    };
    log("s參數設定-START");
    SettingsCheck check;
    check.note(shop.settings);
    // The draft isn't stored as a whole: a window that this one opened may have saved in the meantime.
    Settings next = shop.settings;
    for (const SettingEditor *editor : m_editors) editor->carry(m_before, next);
    const auto store = [&] {
        if (m_spec.saving) m_spec.saving(desk, next);
        next.save();
    };
    if (!attempt(shop, store)) return;
    shop.settings = next;
    log("s參數設定-END");
    check.compare(shop.settings, shop.messages);
    if (!m_spec.done.isEmpty()) shop.messages.msgbox(m_spec.done);
    accept();
}

void checkStoredFields(const SettingsSpec &spec) {
    for (const SettingsPage &page : spec.pages)
        for (const SettingRow &row : page.rows)
            for (const SettingControl &control : row.controls)
                if (const auto *stored = std::get_if<SettingControl::Stored>(&control.place))
                    NameCheck(spec.name, stored->table).field(stored->column);
}
}

void addSettingsWindow(WindowTable &windows, SettingsSpec spec) {
    checkStoredFields(spec);
    const QString name = spec.name;
    windows.add(name, [spec = std::move(spec)](const Desk &desk, const Values &page) -> std::optional<Value> {
        requireRight(desk.shop, Session::Edit); // the rights themselves are switched here
        if (spec.opening) spec.opening(desk.shop);
        SettingsWindow window(desk, spec);
        window.run(page.empty() ? QString() : page.front().text());
        if (spec.saved && window.result() == QDialog::Accepted) spec.saved(desk.shop);
        return std::nullopt;
    });
}
