#pragma once
#include "core/settings.h"

class Messages;

/// Which characters of the first ten settings strings changed since a moment that was noted.
class SettingsCheck {
public:
    SettingsCheck(); ///< compares with strings of zeros until note() is called
    void note(const Settings &settings);
    /// "<參0>  97:0/1," for a character that changed from 0 to 1; empty when nothing did.
    /// Also shown when sys_show_settings_changes is on.
    QString compare(const Settings &settings, Messages &messages) const;

private:
    QString m_strings[10];
};
