#pragma once
#include "base/decimal.h"
#include <QString>
#include <array>
#include <map>
#include <span>

/// Every setting by its name. The list in settings_list.h gives each its place in the settings strings.
enum class Setting {
#define SETTING(name, string, position, width, kind) name,
#include "core/settings_list.h"
#undef SETTING
};

struct SettingPlace {
    const char *name;
    char string;  ///< 'm' for the first string, '2' to '9', '0', 'a' to 'j'; '+' for a text with a place of its own
    int position; ///< from 1
    int width;
    enum Kind { Option, Number, Text } kind;
};

/// All settings of an installation: the twenty strings and the named values, kept in one file.
/// A value changed here is in force at once and is stored by save().
class Settings {
public:
    /// Reads the file. A missing file gives the defaults; a damaged one throws std::runtime_error.
    explicit Settings(const QString &folder);

    /// Trimmed. A Text that was never filled in holds only zeros and reads as empty.
    QString text(Setting setting) const;
    /// As it stands, blanks included.
    QString raw(Setting setting) const;
    bool on(Setting setting) const { return is(setting, '1'); }
    bool is(Setting setting, char option) const;
    int number(Setting setting) const;
    Decimal decimal(Setting setting) const;
    void set(Setting setting, const QString &value);
    void set(Setting setting, bool on) { set(setting, QString(on ? "1" : "0")); }

    /// Values beside the settings strings: "title", "address", "bkdisk", "cpyaeskey" ...
    QString named(const QString &name) const;
    void setNamed(const QString &name, const QString &value);

    /// For scripts: characters of a settings string by position.
    QString getmark(int position, int length) const { return mark('m', position, length); }
    QString get2mark(int position, int length) const { return mark('2', position, length); }
    QString getNmark(char string, int position, int length) const { return mark(string, position, length); }

    /// Writes a new file and renames it over the old one. Throws std::runtime_error when that fails.
    void save();

    static std::span<const SettingPlace> places();
    static const SettingPlace &place(Setting setting) { return places()[size_t(setting)]; }
    static const SettingPlace *find(std::string_view name);

private:
    QString mark(char string, int position, int length) const;
    QString m_folder;
    std::map<char, QString> m_strings;
    std::map<QString, QString> m_named; ///< also the texts with places of their own
};
