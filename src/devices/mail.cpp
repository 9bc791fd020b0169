/*
 * Builds and checks mails, then sends them one of two ways: nvmail() hands them to the desktop's
 * mail program, SendMailByGmail() to a mail server. Both run checkMail() before the mail leaves.
 */
#include "devices/mail.h"
#include <QFileInfo>
#include <QRegularExpression>

QStringList mailAddresses(const QString &text) {
    // Takes the blanks around a separator along, so "a ; b,,c" gives a, b and c. Blanks at the
    // ends are trimmed separately, and an empty text gives an empty list.
    static const QRegularExpression separator(" *[,;] *");
    return text.trimmed().split(separator, Qt::SkipEmptyParts);
}

void checkMail(const Mail &mail) {
    // Nothing that a command line, a mailto: link or a header would take for more than an address.
    static const QRegularExpression address(R"(\A[\w'+][\w.'+=-]*@\w[\w.-]*\z)"), lineBreak("[\r\n]");
    // A mail without recipients passes, as the user can still fill them in; SmtpLine::send()
    // refuses it.
    QStringList addresses = mail.to + mail.blindCopies;
    if (!mail.from.isEmpty()) addresses << mail.from;
    for (const QString &text : addresses)
        if (!address.match(text).hasMatch()) throw MailRefused("郵件地址不正確: " + text.simplified());
    if (mail.subject.contains(lineBreak)) throw MailRefused("主旨不可換行");
    for (const QString &path : mail.attachments)
        if (const QFileInfo file(path); !file.isFile() || !file.isReadable())
            throw MailRefused("找不到附件 " + path);
}

MailServer mailServerOf(const Settings &settings, const QString &account, const QString &password) {
    // A given account brings its own password, so the shop's password isn't tried with it. The
    // host comes from the settings in both cases.
    const bool own = !account.isEmpty();
    const MailServer server{settings.named("smtphost").trimmed(),
                            own ? account : settings.named("smtpacc").trimmed(),
                            own ? password : settings.named("smtppwd")};
    if (server.host.isEmpty() || server.account.isEmpty())
        throw DeviceError("尚未設定郵件主機與帳號,請至郵件精靈參數設定");
    return server;
}

void nvmail(Shop &shop, const QString &address, const QString &subject, const QString &text,
            const QString &attachment) {
    Mail mail{mailAddresses(address), subject, text};
    // A blank path means no attachment; checkMail() would refuse it as a missing file.
    if (!attachment.trimmed().isEmpty()) mail.attachments << attachment;
    checkMail(mail);
    shop.devices.composeMail(mail);
}

bool SendMailByGmail(Shop &shop, const QString &from, const QString &to, const QString &subject,
                     const QString &body, const QString &attachments, const QString &account,
                     const QString &password) try {
    QStringList paths = attachments.split(u';').mid(0, 99);
    // Without an empty piece indexOf() gives -1, and mid(0, -1) keeps the whole list. "a;b;;c"
    // gives a and b.
    paths = paths.mid(0, paths.indexOf(QString())); // an empty piece ends the list
    // An empty sender gives no blind copy, and SmtpLine then sends under the account's name.
    const Mail mail{mailAddresses(to),
                    subject,
                    body,
                    paths,
                    from.trimmed(),
                    mailAddresses(from),
                    body.startsWith("<HTML>", Qt::CaseInsensitive)};
    checkMail(mail);
    // The empty Waiting means that the user can't stop this transfer.
    shop.devices.openMail(mailServerOf(shop.settings, account, password))->send(mail, {});
    shop.messages.msgbox("S郵件已傳送成功至\n" + to);
    return true;
} catch (const DeviceError &error) {
    shop.messages.msgbox("W傳送失敗\n錯誤訊息: " + error.text());
    return false;
}
