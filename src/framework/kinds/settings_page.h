#pragma once
#include "framework/widgets/desk.h"
#include <variant>

/// One control of a settings page, as data. Made with the functions of namespace control and refined by its
/// own. Place and width of a setting come from settings_list.h.
///
/// Hooks work on the `draft`: the settings as the window shows them, which are not in force yet.
struct SettingControl {
    enum Kind { Options, List, Tick, Text, Secret, Colour, Button, Words };
    /// One of Settings::named().
    struct Named {
        const char *name;
        int width;
    };
    /// A field in the first row of a table. It is stored as soon as its box is left, saved or not.
    struct Stored {
        const char *table, *column;
        const char *order = "id";
    };
    using Place = std::variant<std::monostate, Setting, Named, Stored>;
    using Test = std::function<bool(const Settings &draft)>;
    using Action = std::function<void(const Desk &, Settings &draft)>;
    /// Gives the new text of a box; nothing leaves it as it is.
    using Chooser = std::function<std::optional<QString>(const Desk &, const QString &now, Settings &draft)>;

    Kind kind;
    Place place = {};
    QString caption = {};     ///< of a tick, a button or words
    QStringList choices = {}; ///< stored as 0, 1, 2 ...
    QString pattern = {};     ///< a regular expression for all that may be typed
    bool showsZeros = false;  ///< a text of zeros is a code, and not a box that was never filled in
    Action action = {};       ///< when a button is pressed, or after the user changed the value
    Chooser chooser = {};     ///< behind a button "..."
    QString tip = {};         ///< of that button
    Test shown = {};
    Test exists = {}; ///< asks the settings in force, not the draft
    std::function<bool(const Settings &draft, int choice)> offers = {};

    SettingControl then(Action what) const { return with(&SettingControl::action, std::move(what)); }
    SettingControl when(Test test) const { return with(&SettingControl::shown, std::move(test)); }
    SettingControl ifInForce(Test test) const { return with(&SettingControl::exists, std::move(test)); }
    SettingControl offering(std::function<bool(const Settings &, int)> test) const {
        return with(&SettingControl::offers, std::move(test));
    }
    SettingControl only(QString expression) const { return with(&SettingControl::pattern, expression); }
    SettingControl withZeros() const { return with(&SettingControl::showsZeros, true); }
    SettingControl chosenBy(Chooser how, QString buttonTip) const {
        return with(&SettingControl::chooser, std::move(how)).with(&SettingControl::tip, buttonTip);
    }

private:
    template<class Member>
    SettingControl with(Member SettingControl::*member, Member value) const {
        SettingControl copy = *this;
        copy.*member = std::move(value);
        return copy;
    }
};

/// A caption and the controls behind it. Without controls it is the heading of a new panel.
struct SettingRow {
    QString caption;
    std::vector<SettingControl> controls = {};
    SettingControl::Test shown = {};
};

struct SettingsPage {
    QString title;
    QString group = {}; ///< pages are listed by groups where there are many
    std::vector<SettingRow> rows;
};

namespace control {
using Named = SettingControl::Named;
using Stored = SettingControl::Stored;

inline SettingControl options(Setting setting, const QStringList &choices) {
    return {.kind = SettingControl::Options, .place = setting, .choices = choices};
}
/// A drop-down list, for more choices than a row has room for.
inline SettingControl list(Setting setting, const QStringList &choices) {
    return {.kind = SettingControl::List, .place = setting, .choices = choices};
}
inline SettingControl tick(Setting setting, const QString &caption = {}) {
    return {SettingControl::Tick, setting, caption};
}
/// A text box as wide as its setting. The box of a number takes only numbers.
inline SettingControl box(SettingControl::Place place) { return {SettingControl::Text, place}; }
inline SettingControl secret(SettingControl::Place place) { return {SettingControl::Secret, place}; }
/// A sample of the window colour that the draft has.
inline SettingControl colourSample(const QString &caption) {
    return {SettingControl::Colour, Named{"formrgb", 8}, caption};
}
inline SettingControl button(const QString &caption, SettingControl::Action pressed) {
    return SettingControl{SettingControl::Button, {}, caption}.then(std::move(pressed));
}
/// A unit, a note, or the caption of the next box.
inline SettingControl words(const QString &text) { return {SettingControl::Words, {}, text}; }

inline SettingRow heading(const QString &caption) { return {caption}; }
inline SettingRow noYes(const QString &caption, Setting setting) {
    return {caption, {options(setting, {"否", "是"})}};
}
/// A row with yes and no, for settings in which 0 means yes.
inline SettingRow yesNo(const QString &caption, Setting setting) {
    return {caption, {options(setting, {"是", "否"})}};
}
}
