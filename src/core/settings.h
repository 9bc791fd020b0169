#pragma once
#include "base/decimal.h"
#include <QString>
#include <QStringList>
#include <array>
#include <map>
#include <memory>
#include <span>
#include <string_view>

/// Every setting by its name. The list in settings_list.h gives each its place and its legal values.
enum class Setting {
#define SETTING(name, string, position, width, kind) name,
#include "core/settings_list.h"
#undef SETTING
};

struct SettingPlace {
    const char *name;
    char string;  ///< 'm' for the first string, '2' to '9', '0', 'a' to 'j'; '+' for none of them
    int position; ///< from 1
    int width;
    enum Kind {
        Option, ///< characters as they stand: a switch ('1' = on), the number of a choice, a prefix
        Mark,   ///< a switch that is on with '!'
        Number,
        Text
    } kind;
};

/// All settings of an installation, kept in the file sysinit.ovl. Most have a fixed position in one of twenty
/// strings of characters, where scripts read them too; the others, the named settings, are kept by name. A
/// value changed here is in force at once and is stored by save().
class Settings {
public:
    /// Reads the file. A missing file gives the defaults; a damaged one throws std::runtime_error and is left
    /// alone.
    explicit Settings(const QString &folder);

    /// The value without blanks around it. A Text that was never filled in holds only zeros and reads as
    /// empty.
    QString text(Setting setting) const;
    /// The value as it is stored, blanks and zeros included.
    QString raw(Setting setting) const;
    bool on(Setting setting) const {
        return is(setting, place(setting).kind == SettingPlace::Mark ? '!' : '1');
    }
    bool is(Setting setting, char option) const;
    /// 0 where the text is no number.
    int number(Setting setting) const;
    Decimal decimal(Setting setting) const;

    /// The value is cut to the width of the setting, in bytes of Big5.
    void set(Setting setting, const QString &value);
    void set(Setting setting, const char *value) { set(setting, QString::fromUtf8(value)); }
    void set(Setting setting, char option) { set(setting, QString(QLatin1Char(option))); }
    void set(Setting setting, int value) { set(setting, QString::number(value)); }
    void set(Setting setting, bool on) {
        set(setting, !on ? '0' : place(setting).kind == SettingPlace::Mark ? '!' : '1');
    }

    /// The named settings: "title", "address", "bkdisk", "cpyaeskey" ...
    QString named(const QString &name) const;
    void setNamed(const QString &name, const QString &value);
    static constexpr int usualFormColour = 14215660; ///< "formrgb" of a shop that chose none

    /// For scripts: characters of a settings string by position.
    QString getmark(int position, int length) const { return mark('m', position, length); }
    QString get2mark(int position, int length) const { return mark('2', position, length); }
    QString getNmark(char string, int position, int length) const { return mark(string, position, length); }

    /// Changes one character of a settings string, for the maintenance console.
    void setMark(char string, int position, QChar character);

    /// The names of the secrets that sysinit.key doesn't open. They read as empty and stay in the file.
    QStringList lockedSecrets() const;

    /// Writes a new file and renames it over the old one. What another till stored since this one read the
    /// file stays, unless the same setting was changed here. Throws std::runtime_error when that fails.
    void save();

    /// While one lives, save() does nothing: the settings belong to data that aren't stored yet.
    class Held {
    public:
        explicit Held(Settings &settings) : m_settings(settings) { m_settings.m_held = true; }
        ~Held() { m_settings.m_held = false; }
        Held(const Held &) = delete;

    private:
        Settings &m_settings;
    };

    /// Passwords among the settings: never shown, never logged, encrypted in the file.
    static std::span<const Setting> secrets();
    /// Whether this character of a settings string belongs to a secret.
    static bool isSecret(char string, int position);

    static std::span<const SettingPlace> places();
    static const SettingPlace &place(Setting setting) { return places()[size_t(setting)]; }
    /// nullptr for an unknown name.
    static const SettingPlace *find(std::string_view name);

private:
    static constexpr int stringCount = 21;
    QString mark(char string, int position, int length) const;
    QStringView view(Setting setting) const;
    void read(const QByteArray &file);
    void write() const;
    void takeChanges(const Settings &from);
    QString secretText(const QString &name) const;
    void setSecretText(const QString &name, const QString &value);

    using Strings = std::array<QString, stringCount>;
    using Values = std::map<QString, QString>;

    QString m_folder;
    bool m_held = false;
    Strings m_strings; ///< one character for each position
    Values m_named;
    /// The settings as they were when the file was last read or written here. Copies of this object share it,
    /// since they share the file.
    std::shared_ptr<std::pair<Strings, Values>> m_stored = std::make_shared<std::pair<Strings, Values>>();
    std::map<QString, QString> m_locked; ///< the locked secrets, still encrypted
};
