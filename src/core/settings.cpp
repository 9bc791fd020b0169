#include "core/settings.h"
#include "base/big5.h"
#include "base/secret.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <stdexcept>
#include <unordered_map>

namespace {
/// '+' stands last. In memory its settings lie one after the other in a string; in the file each stands under
/// its name.
constexpr std::string_view strings = "m234567890abcdefghij+";
constexpr int stringSize = 500;

constexpr auto table = [] {
    std::array places{
#define SETTING(name, string, position, width, kind)                                                         \
    SettingPlace{#name, string, position, width, SettingPlace::kind},
#include "core/settings_list.h"
#undef SETTING
    };
    int next = 1;
    for (SettingPlace &place : places)
        if (place.string == '+') {
            place.position = next;
            next += place.width;
        }
    return places;
}();

constexpr int ownSize = [] {
    int size = 0;
    for (const SettingPlace &place : table)
        if (place.string == '+') size += place.width;
    return size;
}();

/// The string of every setting by number, so that reading one doesn't search.
constexpr auto stringOf = [] {
    std::array<quint8, table.size()> result{};
    for (size_t i = 0; i < table.size(); ++i) result[i] = quint8(strings.find(table[i].string));
    return result;
}();

constexpr Setting secretSettings[] = {Setting::sms_password, Setting::xfer_up_password,
                                      Setting::xfer_down_password};
constexpr const char *secretValues[] = {"cpyaeskey", "smtppwd"};

/// A string in which nothing was ever set. The first string is all blanks, so neither '0' nor '1' is chosen
/// there.
QString fresh(char string) {
    if (string == 'm') return QString(stringSize, u' ');
    if (string == '+') return QString(ownSize, u'0');
    if (string >= 'a' && string <= 'j') return QString(stringSize, u'0');
    return QString(400, u'0') + QString(100, u' ');
}

/// A stored string as it is used: the first ten have their full size.
QString normalised(char string, const QString &stored) {
    if (stored.trimmed().isEmpty()) return fresh(string);
    return string >= 'a' && string <= 'j' ? stored : stored.leftJustified(stringSize, u' ', true);
}

const std::map<QString, QString> usualValues{{"bkdir", "NV_BACK"}, {"syspath", "rpt,prg,udf;jpg;lib"}};

/// Texts of one part of the file; throws where something else stands in it.
std::map<QString, QString> textsOf(const QJsonObject &file, const char *part) {
    std::map<QString, QString> texts;
    const QJsonValue value = file.value(QLatin1String(part));
    if (!value.isObject() && !value.isUndefined()) throw std::runtime_error(part);
    const QJsonObject object = value.toObject();
    for (auto entry = object.begin(); entry != object.end(); ++entry) {
        if (!entry->isString()) throw TextError(entry.key());
        texts[entry.key()] = entry->toString();
    }
    return texts;
}

TextError problem(const QString &what, const QString &path, const QString &why = {}) {
    return TextError(QString("%1\n%2\n%3").arg(what, path, why).trimmed());
}
}

std::span<const Setting> Settings::secrets() { return secretSettings; }
bool Settings::isSecret(char string, int position) {
    return std::ranges::any_of(secretSettings, [&](Setting setting) {
        const SettingPlace &secret = place(setting);
        return secret.string == string && position >= secret.position &&
               position < secret.position + secret.width;
    });
}
std::span<const SettingPlace> Settings::places() { return table; }

const SettingPlace *Settings::find(std::string_view name) {
    static const auto byName = [] {
        std::unordered_map<std::string_view, const SettingPlace *> result;
        for (const SettingPlace &place : table) result.emplace(place.name, &place);
        return result;
    }();
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

Settings::Settings(const QString &folder) : m_folder(folder), m_named(usualValues) {
    for (int i = 0; i < stringCount; ++i) m_strings[size_t(i)] = fresh(strings[size_t(i)]);
    QFile file(QDir(folder).filePath("sysinit.ovl"));
    if (file.exists()) {
        if (!file.open(QIODevice::ReadOnly))
            throw problem("設定檔無法讀取", file.fileName(), file.errorString());
        try {
            read(file.readAll());
        } catch (const std::exception &error) {
            qWarning("sysinit.ovl: %s", error.what());
            throw problem("設定檔已損壞,請由備份還原", file.fileName());
        }
    }
    if (named("formrgb").toInt() == 0) setNamed("formrgb", QString::number(usualFormColour));
    *m_stored = {m_strings, m_named};
}

void Settings::read(const QByteArray &text) {
    QJsonParseError error;
    const QJsonObject file = QJsonDocument::fromJson(text, &error).object();
    if (error.error) throw TextError(error.errorString());
    if (!file.contains("strings")) throw std::runtime_error("strings");

    for (const auto &[name, stored] : textsOf(file, "strings")) {
        const size_t at = name.size() == 1 ? strings.find(name[0].toLatin1()) : std::string_view::npos;
        if (at < strings.size() - 1) m_strings[at] = normalised(strings[at], stored);
    }
    for (const auto &[name, value] : textsOf(file, "settings"))
        if (const SettingPlace *place = find(name.toStdString())) set(Setting(place - table.data()), value);
    for (const auto &[name, value] : textsOf(file, "values")) m_named[name] = value;

    m_locked = textsOf(file, "secrets");
    const QString keyPath = QDir(m_folder).filePath("sysinit.key");
    if (m_locked.empty() || !QFile::exists(keyPath)) return;
    QByteArray key;
    try {
        key = secret::keyFile(keyPath);
    } catch (const std::exception &) {
        return; // lockedSecrets() reports them
    }
    std::erase_if(m_locked, [&](const auto &entry) {
        const auto value = secret::open(key, entry.first, entry.second);
        if (value) setSecretText(entry.first, *value);
        return value.has_value();
    });
}

void Settings::save() {
    if (m_held) return;
    if (QFile::exists(QDir(m_folder).filePath("sysinit.ovl"))) {
        Settings present(m_folder);
        present.takeChanges(*this);
        present.write();
    } else {
        write();
    }
    *m_stored = {m_strings, m_named};
}

void Settings::takeChanges(const Settings &from) {
    const auto &[strings, values] = *from.m_stored;
    const auto take = [&](size_t string, qsizetype at, qsizetype width) {
        const QString now = from.m_strings[string].mid(at, width);
        if (now == QStringView(strings[string]).mid(at, width)) return;
        m_strings[string] = m_strings[string].leftJustified(at + width, u' ');
        m_strings[string].replace(at, width, now.leftJustified(width, u' '));
    };
    for (size_t string = 0; string < m_strings.size(); ++string) // scripts use places without a name, too
        for (qsizetype at = 0; at < from.m_strings[string].size(); ++at) take(string, at, 1);
    for (size_t i = 0; i < table.size(); ++i) take(stringOf[i], table[i].position - 1, table[i].width);

    Values names = values;
    names.insert(from.m_named.begin(), from.m_named.end());
    for (const auto &[name, any] : names) {
        const auto before = values.find(name);
        const QString now = from.named(name);
        if (now != (before == values.end() ? QString() : before->second)) m_named[name] = now;
    }
}

void Settings::write() const {
    Settings open = *this; // without its secrets
    QJsonObject secrets, values, settings, texts;
    QByteArray key;
    const auto keep = [&](const QString &name) {
        const QString value = secretText(name);
        if (value.isEmpty()) {
            const auto locked = m_locked.find(name);
            if (locked != m_locked.end()) secrets[name] = locked->second;
            return;
        }
        if (key.isEmpty()) key = secret::keyFile(QDir(m_folder).filePath("sysinit.key"));
        secrets[name] = secret::seal(key, name, value);
        open.setSecretText(name, QString());
    };
    for (Setting setting : secretSettings) keep(place(setting).name);
    for (const char *name : secretValues) keep(name);

    for (size_t i = 0; i + 1 < strings.size(); ++i)
        texts[QString(QLatin1Char(strings[i]))] = open.m_strings[i];
    for (const SettingPlace &place : table)
        if (place.string == '+') settings[place.name] = open.raw(Setting(&place - table.data())).trimmed();
    for (const auto &[name, value] : open.m_named)
        if (!value.isEmpty()) values[name] = value;

    const QJsonObject file{
        {"strings", texts}, {"settings", settings}, {"values", values}, {"secrets", secrets}};
    WholeFile out(QDir(m_folder).filePath("sysinit.ovl"));
    if (!out.put(QJsonDocument(file).toJson()))
        throw problem("設定檔無法存檔,原設定檔未變動", out.fileName(), out.errorString());
}

QStringList Settings::lockedSecrets() const {
    QStringList names;
    for (const auto &[name, sealed] : m_locked)
        if (secretText(name).isEmpty()) names << name;
    return names;
}

QString Settings::secretText(const QString &name) const {
    const SettingPlace *place = find(name.toStdString());
    return place ? text(Setting(place - table.data())) : named(name);
}

void Settings::setSecretText(const QString &name, const QString &value) {
    if (const SettingPlace *place = find(name.toStdString()))
        set(Setting(place - table.data()), value);
    else
        setNamed(name, value);
}

QStringView Settings::view(Setting setting) const {
    const SettingPlace &place = table[size_t(setting)];
    const QString &string = m_strings[stringOf[size_t(setting)]];
    return QStringView(string).mid(place.position - 1, place.width);
}

QString Settings::raw(Setting setting) const { return view(setting).toString(); }

QString Settings::text(Setting setting) const {
    const QStringView stored = view(setting);
    if (place(setting).kind == SettingPlace::Text &&
        std::ranges::all_of(stored, [](QChar c) { return c == u'0'; }))
        return {};
    return stored.trimmed().toString();
}

bool Settings::is(Setting setting, char option) const {
    const QStringView stored = view(setting);
    return !stored.isEmpty() && stored.front() == QLatin1Char(option);
}

Decimal Settings::decimal(Setting setting) const { return Decimal::from(view(setting)); }

int Settings::number(Setting setting) const { return int(decimal(setting).whole()); }

void Settings::set(Setting setting, const QString &value) {
    const SettingPlace &place = table[size_t(setting)];
    QString &string = m_strings[stringOf[size_t(setting)]];
    const qsizetype start = place.position - 1;
    if (string.size() < start + place.width) string = string.leftJustified(start + place.width, u' ');
    string.replace(start, place.width,
                   big5::fit(value.trimmed(), place.width).leftJustified(place.width, u' '));
}

QString Settings::named(const QString &name) const {
    const auto found = m_named.find(name);
    return found == m_named.end() ? QString() : found->second;
}

void Settings::setNamed(const QString &name, const QString &value) { m_named[name] = value; }

QString Settings::mark(char string, int position, int length) const {
    const size_t at = strings.find(string >= 'A' && string <= 'J' ? char(string + 32) : string);
    if (at >= strings.size() - 1 || position < 1 || length < 1) return {};
    return m_strings[at].mid(position - 1, length);
}

void Settings::setMark(char string, int position, QChar character) {
    const size_t at = strings.find(string);
    if (at >= strings.size() - 1 || position < 1 || position > stringSize)
        throw std::out_of_range("settings string");
    m_strings[at] = m_strings[at].leftJustified(position, u' ');
    m_strings[at][position - 1] = character;
}
