#pragma once
#include <QStringList>
#include <optional>

struct Shop;

/// The console's commands for the SQL Server that its connection test has signed on to:
///
///     sqlrun STATEMENT                          sqlsettrans 1 (automatic) or 2 (manual)
///     getsqlname TABLE COLUMN KEY VALUE ...     sqlsetcomi
///     savesqlmark PROGRAM COLUMN                getsqlmark PROGRAM
///     insertlog TEXT                            GetSQLServersList
///
/// Gives the answer to show; nothing when the line is none of them. Throws std::runtime_error.
std::optional<QString> runServerCommand(Shop &shop, const QString &line);
QStringList serverCommandNames();
