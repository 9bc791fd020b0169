#pragma once
#include "core/server.h"
#include <optional>

struct Shop;

// Routines on the shared connection: the one to a SQL Server that Devices::server keeps open. They tell the
// user of a failure themselves.

/// The shared connection. Throws DeviceError when nobody has opened one.
Server &sharedServer(Shop &shop);

/// The name of a table or a column that comes from outside. Throws DeviceError when it is more than a name.
QString sqlName(const QString &name);

/// Runs one statement and gives its rows; nothing when it failed.
std::optional<Rows> sqlrun(Shop &shop, const QString &sql, const std::vector<Value> &values = {});

/// One column of the first row with these keys, one to three of them: getsqlname(shop, "st_goods",
/// "goodname", {{"goodno", code}}). `select` is what the query fetches when that is more than the column.
/// Blank when there is no row, and when the first key is Value(), which is null. After a failure it tries
/// again, until the attempts of `sql_lookup_tries` are used up or the user presses Tab; then it gives a
/// single space.
Value getsqlname(Shop &shop, const QString &table, const QString &column,
                 const std::vector<std::pair<QString, Value>> &keys, const QString &select = {});

/// Shows that a look-up has failed: '1' for a missing column, '3' for the server. False when the user presses
/// Tab to give up.
bool lookUpGoesOn(Shop &shop, char trouble = '3');

/// A new connection for the account that is signed in; empty, without a message, when there is none to be
/// had. The program doesn't keep the account's password, so the caller has to ask for it.
std::unique_ptr<Server> getcnt(Shop &shop, const QString &host, const QString &database,
                               const QString &password);

/// Switches between manual and automatic transactions, and commits. Each makes the attempts of
/// `sql_commit_retries`; false when all failed or the user pressed Tab.
bool sqlsettrans(Shop &shop, Server &server, bool manual);
bool sqlsetcomi(Shop &shop, Server &server);

/// One transaction, begun and committed with the attempts of `sql_commit_retries`. It shows nothing, so it
/// may run inside a write() of the shop. Throws DeviceError.
void saveOnServer(Shop &shop, const std::function<void(Server &)> &change);

/// Writes an entry of the change log into the server's table sysnvlog, or sysnvlog_SUFFIX. Without a suffix,
/// the named setting `log_head` gives it. False when it wasn't written.
bool logOnServer(Shop &shop, const QString &caption, const QString &document, const QString &control,
                 const QString &action, const QString &suffix = {});

/// The SQL Servers that this station's drivers see in the network, sorted.
QStringList GetSQLServersList(Shop &shop);
