/*
 * Turns a list of entries into a modal menu and registers it under its name. The window table
 * keeps the description, and each opening builds a menu from it that answers nothing. A press
 * tests the entry, opens its window and then lays the buttons out again, since the settings decide
 * which are there. Buttons and entries are matched by index, so both lists must keep the same
 * order.
 */
#include "framework/kinds/module_menu.h"
#include "base/text.h"
#include "framework/kinds/menu_window.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/theme.h"
#include <QFrame>
#include <QGridLayout>
#include <QPushButton>
#include <QShowEvent>

using theme::px;

namespace {
// Links settingsEntry() with the menu, which knows the button by this name, gives it an icon and
// passes it over for the first focus.
constexpr char settingsWindow[] = "advmark";

class ModuleMenu : public MenuWindow {
public:
    ModuleMenu(const Desk &opener, const MenuSpec &spec)
        : MenuWindow(opener, spec.name, spec.title, {},
                     spec.leave.isEmpty() ? text("離開", "Leave") : spec.leave)
        , m_spec(spec)
        , m_grid(new QGridLayout) {
        QFrame *panel = theme::panel();
        panel->setLayout(m_grid);
        m_grid->setContentsMargins(px(12), px(12), px(12), px(12));
        m_grid->setSpacing(px(8));
        rows->addWidget(panel);
        rows->setSizeConstraint(QLayout::SetFixedSize);
        for (const MenuEntry &entry : spec.entries) {
            // The lambda holds a reference to the entry, so the description must outlive the menu.
            QPushButton *made = button(entry.window, entry.caption, [this, &entry] { start(entry); });
            made->setParent(panel);
            made->setProperty("large", true);
            if (entry.window == settingsWindow) made->setIcon(theme::icon("adjust", "soft"));
            m_buttons.push_back({made});
        }
        arrange();
    }

protected:
    /// The daily work comes before the settings.
    void showEvent(QShowEvent *event) override {
        MenuWindow::showEvent(event);
        const auto first = std::ranges::find_if(m_buttons, [](const Button &each) {
            return !each.widget->isHidden() && each.widget->objectName() != settingsWindow;
        });
        // A spontaneous event comes from the window system, as when the window is restored; the
        // focus then stays where it was.
        if (first != m_buttons.end() && !event->spontaneous()) first->widget->setFocus();
    }

private:
    struct Button {
        QPushButton *widget;
        bool shown = true; ///< what the settings say; a script may still hide it
    };

    /// A long menu has two columns.
    void arrange() {
        constexpr size_t longestColumn = 5;
        std::vector<QPushButton *> shown;
        for (size_t i = 0; i < m_buttons.size(); ++i) {
            const MenuEntry::Test &test = m_spec.entries[i].shown;
            const bool now = !test || test(desk.shop.settings);
            Button &each = m_buttons[i];
            m_grid->removeWidget(each.widget);
            // Touched only when the answer of the test changes, so a button that a script has
            // hidden isn't shown again by a mere new layout.
            if (now != std::exchange(each.shown, now)) each.widget->setVisible(now);
            if (now) shown.push_back(each.widget);
        }
        // Six buttons give a height of 3, so the fourth (i = 3) lands in row 0 of column 1. With
        // none the height is 0, but then the loop that divides by it doesn't run.
        const size_t height = shown.size() > longestColumn ? (shown.size() + 1) / 2 : shown.size();
        for (size_t i = 0; i < shown.size(); ++i)
            m_grid->addWidget(shown[i], int(i % height), int(i / height));
    }

    void start(const MenuEntry &entry) {
        if (entry.allowed && !entry.allowed(desk.shop.settings)) {
            desk.shop.messages.msgbox(entry.refusal);
            return;
        }
        desk.open(entry.window, entry.arguments);
        arrange(); // the settings may have changed
    }

    const MenuSpec &m_spec;
    QGridLayout *m_grid;
    std::vector<Button> m_buttons;
};
}

MenuEntry MenuEntry::when(Test test) const {
    // Works on a copy, so calls can be chained; a second when() replaces the first test.
    MenuEntry entry = *this;
    entry.shown = std::move(test);
    return entry;
}

MenuEntry MenuEntry::needs(Test test, const QString &message) const {
    MenuEntry entry = *this;
    entry.allowed = std::move(test);
    entry.refusal = message;
    return entry;
}

MenuEntry settingsEntry(const QString &caption, const QString &page) {
    return {caption, settingsWindow, {page}};
}

void addModuleMenu(WindowTable &windows, MenuSpec spec) {
    for (const MenuEntry &entry : spec.entries) windows.mention(entry.window);
    // Copied beforehand, because the capture below moves `spec` and the order in which arguments
    // are evaluated isn't fixed.
    const QString name = spec.name;
    windows.add(name, [spec = std::move(spec)](const Desk &desk, const Values &) -> std::optional<Value> {
        ModuleMenu menu(desk, spec);
        finishWindow(desk, menu);
        menu.exec();
        return std::nullopt;
    });
}
