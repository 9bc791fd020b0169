#include "devices/mail_program.h"
#include "devices/mail.h"
#include <QFileInfo>
#include <QProcess>

void openMailProgram(const Mail &mail) {
    checkMail(mail);
    QStringList arguments{"--utf8"};
    if (!mail.subject.isEmpty()) arguments << "--subject" << mail.subject;
    if (!mail.body.isEmpty()) arguments << "--body" << mail.body;
    for (const QString &path : mail.attachments)
        arguments << "--attach" << QFileInfo(path).absoluteFilePath();
    arguments << mail.to;

    auto program = std::make_unique<QProcess>();
    program->setStandardOutputFile(QProcess::nullDevice());
    program->setStandardErrorFile(QProcess::nullDevice());
    program->start("xdg-email", arguments);
    if (program->waitForStarted() && !program->waitForFinished(1500)) {
        // Some mail programs return only when their window closes, which may be after this program ends.
        QProcess *running = program.release();
        QObject::connect(running, &QProcess::finished, running, &QObject::deleteLater);
    } else if (program->error() == QProcess::FailedToStart || program->exitCode() != 0) {
        throw DeviceError("電子郵件服務程式未安裝完整,請洽硬體資訊人員");
    }
}
