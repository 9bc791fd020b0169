/*
 * Hands a mail to the desktop's mail program as arguments of xdg-email, after checkMail() has
 * refused addresses that could pass for options.
 */
#include "devices/mail_program.h"
#include "devices/mail.h"
#include "framework/widgets/desktop.h"
#include <QFileInfo>

void openMailProgram(const Mail &mail) {
    checkMail(mail);
    QStringList arguments{"--utf8"};
    if (!mail.subject.isEmpty()) arguments << "--subject" << mail.subject;
    if (!mail.body.isEmpty()) arguments << "--body" << mail.body;
    for (const QString &path : mail.attachments)
        arguments << "--attach" << QFileInfo(path).absoluteFilePath();
    // The recipients are the only arguments without an option before them.
    arguments << mail.to;
    if (!runDesktopHelper("xdg-email", arguments))
        throw DeviceError("電子郵件服務程式未安裝完整,請洽硬體資訊人員");
}
