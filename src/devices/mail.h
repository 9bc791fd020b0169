#pragma once
#include "core/devices.h"
#include "core/shop.h"

/// The addresses in a text, which commas or semicolons separate.
QStringList mailAddresses(const QString &text);

/// Throws MailRefused for an address that is none, a line break in the subject, or a missing attachment.
void checkMail(const Mail &mail);

/// The server of the named setting smtphost, with smtpacc and smtppwd unless an account is given. Throws
/// DeviceError while they are not set up.
MailServer mailServerOf(const Settings &settings, const QString &account = {}, const QString &password = {});

/// Opens the mail program with whatever of these is given. Throws DeviceError.
void nvmail(Shop &shop, const QString &address, const QString &subject, const QString &text,
            const QString &attachment);

/// Sends without the mail program, with a blind copy to the sender, and tells the user what came of it.
/// `attachments` are paths joined by ";". A body that begins with <HTML> is HTML. Without an account the
/// shop's signs on.
bool SendMailByGmail(Shop &shop, const QString &from, const QString &to, const QString &subject,
                     const QString &body, const QString &attachments, const QString &account = {},
                     const QString &password = {});
