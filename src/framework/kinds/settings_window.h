#pragma once
#include "framework/kinds/settings_page.h"

/// A window that changes settings, as data. See src/setup/general_settings.cpp.
///
/// Its save stores what the user changed and nothing else, and puts it in force once the file is written.
/// Opened with the title of a page it starts there.
struct SettingsSpec {
    enum Log {
        Nothing, ///< nothing is logged, and no script runs
        Entering,
        Saving ///< the start and the end of a save are logged as well
    };

    QString name;
    QString title;
    QString script = {}; ///< a script shared with other windows; empty: its own
    std::vector<SettingsPage> pages;
    Log logs = Entering;
    std::function<void(Shop &)> opening = {};
    /// Called with the settings that are about to be stored. It may correct them, or throw a Refusal.
    SettingControl::Action saving = {};
    std::function<void(const Shop &)> saved = {};
    QString done = "S系統參數更新完成,請關閉本系統,重新進入"; ///< empty: nothing is said
    const char *cancel = "取消";
};

void addSettingsWindow(WindowTable &windows, SettingsSpec spec);
