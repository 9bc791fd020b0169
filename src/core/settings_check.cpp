/*
 * Compares ten settings strings with the copies that note() took and lists each position that
 * differs. note() and compare() walk the strings in the same order, so an index stands for the
 * same string in both.
 */
#include "core/settings_check.h"
#include "core/messages.h"

namespace {
constexpr char order[] = "m234567890";
constexpr int wholeString = 10000;

QString changes(char string, const QString &before, const QString &now, bool english) {
    QString list;
    if (before.size() != now.size())
        list = QString(english ? "Original length:%1New length:%2," : "原長:%1新長:%2,")
                   .arg(before.size())
                   .arg(now.size());
    // Positions past the end of the shorter string show as '^': "01" that became "011" gives "
    // 3:^/1," after the two lengths.
    const auto at = [](const QString &text, qsizetype i) { return i < text.size() ? text[i] : QChar(u'^'); };
    for (qsizetype i = 0; i < qMax(before.size(), now.size()); ++i) {
        const QChar old = at(before, i), present = at(now, i);
        if (old == present) continue;
        list += QString::number(i + 1).rightJustified(4) + u':';
        // For a secret the list tells that it changed, but neither the old nor the new character.
        list +=
            Settings::isSecret(string, int(i) + 1) ? QString("*/*,") : QString(old) + u'/' + present + u',';
    }
    return list;
}

QString tag(char string, bool english) {
    if (string == 'm') return "<參 >";
    const bool translated = english && string != '2' && string != '3';
    return QString(translated ? "<Parameter%1>" : "<參%1>").arg(QLatin1Char(string));
}
}

SettingsCheck::SettingsCheck() {
    for (QString &string : m_strings) string = QString(500, u'0');
}

void SettingsCheck::note(const Settings &settings) {
    for (int i = 0; i < 10; ++i) m_strings[i] = settings.getNmark(order[i], 1, wholeString);
}

QString SettingsCheck::compare(const Settings &settings, Messages &messages) const {
    const bool english = settings.on(Setting::ui_english);
    QString result;
    for (int i = 0; i < 10; ++i) {
        const QString list =
            changes(order[i], m_strings[i], settings.getNmark(order[i], 1, wholeString), english);
        if (!list.isEmpty()) result += tag(order[i], english) + list;
    }
    // With this setting on, the text for "no change" is also returned, so the result is empty only
    // while it is off.
    if (settings.on(Setting::sys_show_settings_changes)) {
        if (result.isEmpty()) result = english ? "Parameter no change" : "參數無異動";
        messages.msgbox("S" + result);
    }
    return result;
}
