#pragma once
#include "framework/kinds/settings_page.h"

/// A window that changes settings, as data. See src/setup/general_settings.cpp.
///
/// Its save stores what the user changed and nothing else, and puts it in force once the file is safe.
/// Opened with a number it starts on that page, counted from 1.
struct SettingsSpec {
    enum Log {
        Nothing, ///< and it runs no script either
        Entering,
        Saving ///< its start and its end as well
    };

    QString name;
    QString title;
    QString script = {}; ///< where it shares that of another window
    std::vector<SettingsPage> pages;
    Log logs = Entering;
    std::function<void(Shop &)> opening = {};
    /// The last word on what is about to be stored. It may correct it, or throw a Refusal.
    SettingControl::Action saving = {};
    std::function<void(const Shop &)> saved = {};
    QString done = "S系統參數更新完成,請關閉本系統,重新進入"; ///< empty: nothing is said
    const char *cancel = "取消";
    bool keyboard = true; ///< has the button for the on-screen keyboard
};

void addSettingsWindow(WindowTable &windows, SettingsSpec spec);
