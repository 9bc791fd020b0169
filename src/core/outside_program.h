#pragma once
#include <QStringList>

/// Runs a program of the system, without a shell, and gives what it wrote. Throws DeviceError when it is
/// missing, fails or takes too long.
QString runProgram(const QString &program, const QStringList &arguments, int milliseconds = 30000);
