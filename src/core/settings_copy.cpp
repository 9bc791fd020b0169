/*
 * Carries settings strings to and from a program's row in sysinit, one column for each string.
 * savesqlmark() writes one string and adds the row if needed; getsqlmark() takes back all filled
 * columns. Both leave out secrets.
 */
#include "core/settings_copy.h"
#include "core/server_calls.h"
#include "core/shop.h"

namespace {
constexpr int stringSize = 500;
constexpr std::string_view strings = "m1234567890abcdefghij"; ///< '1' has a column but no string

QString columnOf(char string) { return string == 'm' ? QString("sysmark") : QString("sysmark") + string; }

// No value means that the query failed, an empty result that the program has no row.
std::optional<Rows> lookUp(Shop &shop, const QString &program) try {
    return sharedServer(shop).read("SELECT * FROM sysinit WHERE prgname=?", {program});
} catch (const DeviceError &) {
    return std::nullopt;
}
}

int savesqlmark(Shop &shop, const QString &program, const QString &column) {
    const auto string = std::ranges::find(strings, column.trimmed().toLower(), columnOf);
    if (string == strings.end()) return -4;
    const std::optional<Rows> rows = lookUp(shop, program);
    if (!rows) return -1;
    // Padding makes every position up to 500 valid to index in the loop below.
    QString copy = shop.settings.getNmark(*string, 1, stringSize).leftJustified(stringSize);
    for (int position = 1; position <= stringSize; ++position)
        if (Settings::isSecret(*string, position)) copy[position - 1] = u' ';
    // Both statements take the string first and the program second, so one list of parameters
    // serves either.
    const QString sql = rows->empty() ? "INSERT INTO sysinit (%1, prgname) VALUES (?, ?)"
                                      : "UPDATE sysinit SET %1=? WHERE prgname=?";
    if (sqlrun(shop, sql.arg(columnOf(*string)), {copy, program})) return 1;
    return rows->empty() ? -3 : -2;
}

int getsqlmark(Shop &shop, const QString &program) {
    const std::optional<Rows> rows = lookUp(shop, program);
    if (!rows) return -1;
    if (rows->empty()) return -2;
    for (const char string : strings) {
        const std::string column = columnOf(string).toStdString();
        // A blank column leaves the present string as it is.
        if (string == '1' || !rows->front().has(column) || rows->front()[column].isBlank()) continue;
        const QString copy = rows->front()[column].text().leftJustified(stringSize);
        // Secrets are blank in the copy; taking them over would wipe the passwords kept here.
        for (int position = 1; position <= stringSize; ++position)
            if (!Settings::isSecret(string, position))
                shop.settings.setMark(string, position, copy[position - 1]);
    }
    return 1;
}
