#include "core/outside_program.h"
#include "base/text.h"
#include "core/devices.h"
#include <QProcess>

QString runProgram(const QString &program, const QStringList &arguments, int milliseconds) {
    QProcess process;
    process.setStandardInputFile(QProcess::nullDevice());
    process.start(program, arguments);
    if (!process.waitForStarted()) throw DeviceError(text("找不到程式 ", "There is no program ") + program);
    if (!process.waitForFinished(milliseconds)) {
        process.kill();
        process.waitForFinished();
        throw DeviceError(program + text(" 沒有回應", " doesn't answer"));
    }
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        throw DeviceError(program + ": " + QString::fromLocal8Bit(process.readAllStandardError()).trimmed());
    return QString::fromLocal8Bit(process.readAllStandardOutput());
}
