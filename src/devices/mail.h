#pragma once
#include "core/devices.h"
#include "core/shop.h"

/// The addresses in a text, which commas or semicolons separate.
QStringList mailAddresses(const QString &text);

/// Throws MailRefused for an address that is none, a line break in the subject, or a missing attachment.
void checkMail(const Mail &mail);

/// From the named values smtphost, smtpacc and smtppwd. Throws DeviceError while they are not set up.
MailServer mailServerOf(const Settings &settings);
