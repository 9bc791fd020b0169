#include "devices/mail.h"
#include <QFileInfo>
#include <QRegularExpression>

QStringList mailAddresses(const QString &text) {
    static const QRegularExpression separator(" *[,;] *");
    return text.trimmed().split(separator, Qt::SkipEmptyParts);
}

void checkMail(const Mail &mail) {
    // Nothing that a command line, a mailto: link or a header would take for more than an address.
    static const QRegularExpression address(R"(\A[\w'+][\w.'+=-]*@\w[\w.-]*\z)"), lineBreak("[\r\n]");
    QStringList addresses = mail.to + mail.blindCopies;
    if (!mail.from.isEmpty()) addresses << mail.from;
    for (const QString &text : addresses)
        if (!address.match(text).hasMatch()) throw MailRefused("郵件地址不正確: " + text.simplified());
    if (mail.subject.contains(lineBreak)) throw MailRefused("主旨不可換行");
    for (const QString &path : mail.attachments)
        if (const QFileInfo file(path); !file.isFile() || !file.isReadable())
            throw MailRefused("找不到附件 " + path);
}

MailServer mailServerOf(const Settings &settings) {
    const MailServer server{settings.named("smtphost").trimmed(), settings.named("smtpacc").trimmed(),
                            settings.named("smtppwd")};
    if (server.host.isEmpty() || server.account.isEmpty())
        throw DeviceError("尚未設定郵件主機與帳號,請至郵件精靈參數設定");
    return server;
}
