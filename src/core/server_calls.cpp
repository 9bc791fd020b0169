#include "core/server_calls.h"
#include "base/text.h"
#include "core/change_log.h"
#include "core/host.h"
#include "core/shop.h"
#include <QRegularExpression>

namespace {
bool isName(const QString &name) {
    static const QRegularExpression plain(R"(\A[A-Za-z_][A-Za-z0-9_]*\z)");
    return plain.match(name).hasMatch();
}

int transactionAttempts(const Settings &settings) {
    const int wanted = settings.number(Setting::sql_commit_retries);
    return wanted > 0 ? wanted : 20;
}

bool retried(Shop &shop, const std::function<void()> &attempt, const QString &status,
             const QString &failure) {
    const int attempts = transactionAttempts(shop.settings);
    for (int number = 1; number <= attempts; ++number) {
        if (number > 1) {
            shop.messages.msgbox('C' + status + QString::number(number).rightJustified(5));
            if (shop.devices.tabPressed()) break;
        }
        try {
            attempt();
            return true;
        } catch (const DeviceError &) {
            // The user learns of it from the status line, and from the message after the last attempt.
        }
    }
    shop.messages.msgbox(failure);
    return false;
}
}

Server &sharedServer(Shop &shop) {
    if (!shop.devices.server) throw DeviceError(text("尚未連結 SQL SERVER", "Not connected to a SQL SERVER"));
    return *shop.devices.server;
}

QString sqlName(const QString &name) {
    if (!isName(name)) throw DeviceError(text("名稱不正確: ", "Not a name: ") + name);
    return name;
}

std::optional<Rows> sqlrun(Shop &shop, const QString &sql, const std::vector<Value> &values) try {
    return sharedServer(shop).read(sql, values);
} catch (const DeviceError &) {
    shop.messages.msgbox(
        text("W通道無法建立,請重新進入", "WConnection can not be established, please re-enter the"));
    return std::nullopt;
}

Value getsqlname(Shop &shop, const QString &table, const QString &column,
                 const std::vector<std::pair<QString, Value>> &keys, const QString &select) {
    if (keys.at(0).second.kind() == Value::Kind::Blank) return " ";
    QString sql = "SELECT " + (select.isEmpty() ? sqlName(column) : select) + " FROM " + sqlName(table);
    std::vector<Value> values;
    for (const auto &[name, value] : keys) {
        sql += (values.empty() ? " WHERE " : " AND ") + sqlName(name) + "=?";
        values.push_back(value);
    }
    const std::string wanted = column.toLower().toStdString();
    const int attempts = shop.settings.number(Setting::sql_lookup_tries);
    for (int made = 0; attempts <= 0 || made < attempts; ++made) {
        char trouble = '1'; // '1' means a row without the column
        try {
            const Rows rows = sharedServer(shop).read(sql, values);
            if (rows.empty()) return {};
            if (rows[0].has(wanted)) return rows[0][wanted];
        } catch (const DeviceError &) {
            trouble = '3';
        }
        if (!lookUpGoesOn(shop, trouble)) break;
    }
    return " ";
}

bool lookUpGoesOn(Shop &shop, char trouble) {
    shop.messages.msgbox(text("C遠端存取中.........#", "CRemote Access.........#") + trouble);
    return !shop.devices.tabPressed();
}

std::unique_ptr<Server> getcnt(Shop &shop, const QString &host, const QString &database,
                               const QString &password) try {
    return shop.devices.openServer({host, shop.session.user, password, database});
} catch (const DeviceError &) {
    return nullptr;
}

bool sqlsettrans(Shop &shop, Server &server, bool manual) {
    return retried(
        shop, [&] { server.setManualTransactions(manual); },
        text("通道品質不良,請檢查通道<trans error>.....#",
             "Connection quality is poor, check the connection<trans error>.....#"),
        text("W通道連結不成功(Set Trans. Error),請重存",
             "WConnection is not successful(Set Trans. Error),please re-save"));
}

bool sqlsetcomi(Shop &shop, Server &server) {
    return retried(
        shop, [&] { server.commit(); },
        text("通道品質不良,請檢查通道<commimt error>...#",
             "Connection quality is poor, check the connection<commimt error>...#"),
        text("W存檔通道連結不成功(Set Commit. Error),請重存",
             "WSave connection is not successful(Set Commit. Error),請重存"));
}

void saveOnServer(Shop &shop, const std::function<void(Server &)> &change) {
    Server &server = sharedServer(shop);
    server.write([&] { change(server); }, transactionAttempts(shop.settings));
}

bool logOnServer(Shop &shop, const QString &caption, const QString &document, const QString &control,
                 const QString &action, const QString &suffix) {
    const Row entry = shop.log.entry(caption, document, control, action);
    if (!entry) return false;
    const QString ending = (suffix.trimmed().isEmpty() ? shop.settings.named("log_head") : suffix).trimmed();
    QStringList names;
    Values values;
    for (int i = 0; i < entry.size(); ++i) {
        if (entry.name(i) == "rem") continue;
        names << QString::fromStdString(entry.name(i));
        values.push_back(entry.at(i));
    }
    const QString table = ending.isEmpty() ? "sysnvlog" : "sysnvlog_" + ending;
    if (isName(table) && sqlrun(shop, insertInto(table, names), values)) return true;
    shop.messages.msgbox(text("WLOG通道無法建立", "WLog connection can not be established"));
    return false;
}

QStringList GetSQLServersList(Shop &shop) {
    const QString named = qEnvironmentVariable("COMPUTERNAME");
    const QString computer = named.isEmpty() ? host::name() : named;
    shop.messages.msgbox("C 尋找可用的 SQL 伺服器 ... 請稍待");
    QStringList names;
    try {
        for (const char *driver : {"SQL Native Client", "SQL Server"}) {
            const QString listed = shop.devices.browseServers(driver).section('{', 1).section('}', 0, 0);
            for (QString name : listed.split(',')) {
                name = name.trimmed();
                if (name.compare("(local)", Qt::CaseInsensitive) == 0) name = computer;
                if (!name.isEmpty() && !names.contains(name, Qt::CaseInsensitive)) names << name;
            }
        }
    } catch (const DeviceError &) {
        // A station without ODBC sees no further server.
    }
    shop.messages.msgbox({}); // takes the status line away
    names.sort();
    return names;
}
