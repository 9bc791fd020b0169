#pragma once
#include "framework/widgets/desk.h"

/// One button of a module menu. It opens a window by its name, and the menu waits behind it:
///     {"進貨處理系統", "input"}
///     MenuEntry{"日發票傳輸", "erecpup1"}.when([](const Settings &settings) { … })
struct MenuEntry {
    using Test = std::function<bool(const Settings &)>;

    QString caption;
    QString window; ///< also the button's object name
    Values arguments = {};
    Test shown = {};
    Test allowed = {};
    QString refusal = {};

    /// The button is there only while this holds. Two entries of one caption with opposite tests make a
    /// button that opens one window or the other.
    MenuEntry when(Test test) const;
    /// While this doesn't hold, the button says `message` and opens nothing.
    MenuEntry needs(Test test, const QString &message) const;
};

/// The button that opens the advanced settings on the page of a module, which is named by its title.
MenuEntry settingsEntry(const QString &caption, const QString &page);

/// The small menu of a module, as data.
struct MenuSpec {
    QString name;
    QString title;
    std::vector<MenuEntry> entries;
    QString leave = {}; ///< caption of the key that closes it, where that isn't 離開
};

void addModuleMenu(WindowTable &windows, MenuSpec spec);
