#pragma once
#include "core/server.h"
#include <QStringList>

/// The ODBC driver for SQL Server: the one registered as "SQL SERVER", or else FreeTDS.
QString sqlServerDriver();

/// Signs on through this ODBC driver. Throws DeviceError.
std::unique_ptr<Server> openOdbc(const QString &driver, const ServerLogin &login);

/// What a driver answers when it is asked which servers it sees; empty when it can't look for any.
QString browseOdbc(const QString &driver);
