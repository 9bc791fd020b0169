#include "home/server_commands.h"
#include "base/text.h"
#include "core/server_calls.h"
#include "core/settings_copy.h"
#include "core/shop.h"
#include "core/typed_sql.h"

namespace {
/// What follows the name of a command.
struct Arguments {
    QString all;
    QStringList words = all.split(u' ', Qt::SkipEmptyParts);
};

QString told(bool done) { return done ? text("完成", "Done") : text("失敗", "Failed"); }

QString run(Shop &shop, const Arguments &given) {
    const std::optional<Rows> rows = sqlrun(shop, given.all);
    return rows && !rows->empty() ? TypedSql::Result{*rows}.text() : told(rows.has_value());
}

QString lookUp(Shop &shop, const Arguments &given) {
    std::vector<std::pair<QString, Value>> keys;
    for (qsizetype i = 2; i + 1 < given.words.size(); i += 2)
        keys.emplace_back(given.words[i], given.words[i + 1]);
    return getsqlname(shop, given.words[0], given.words[1], keys).text();
}

QString load(Shop &shop, const Arguments &given) {
    const int result = getsqlmark(shop, given.words[0]);
    if (result == 1) shop.settings.save();
    return QString::number(result);
}

const struct {
    const char *name;
    int words; ///< at least
    QString (*run)(Shop &, const Arguments &);
} commands[] = {
    {"sqlrun", 1, run},
    {"getsqlname", 4, lookUp},
    {"getsqlmark", 1, load},
    {"savesqlmark", 2,
     [](Shop &shop, const Arguments &given) {
         return QString::number(savesqlmark(shop, given.words[0], given.words[1]));
     }},
    {"sqlsettrans", 1,
     [](Shop &shop, const Arguments &given) {
         return told(sqlsettrans(shop, sharedServer(shop), given.words[0] == "2"));
     }},
    {"sqlsetcomi", 0,
     [](Shop &shop, const Arguments &) { return told(sqlsetcomi(shop, sharedServer(shop))); }},
    {"insertlog", 1,
     [](Shop &shop, const Arguments &given) { return told(logOnServer(shop, "nvtool", {}, {}, given.all)); }},
    {"GetSQLServersList", 0,
     [](Shop &shop, const Arguments &) { return GetSQLServersList(shop).join('\n'); }},
};
}

std::optional<QString> runServerCommand(Shop &shop, const QString &line) {
    const QString name = line.trimmed().section(u' ', 0, 0);
    const Arguments given{line.trimmed().section(u' ', 1)};
    for (const auto &command : commands) {
        if (name.compare(QLatin1String(command.name), Qt::CaseInsensitive) != 0) continue;
        return given.words.size() < command.words ? text("參數不足", "Too few arguments")
                                                  : command.run(shop, given);
    }
    return std::nullopt;
}

QStringList serverCommandNames() {
    QStringList names;
    for (const auto &command : commands) names << command.name;
    return names;
}
