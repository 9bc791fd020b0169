#pragma once
#include "core/devices.h"

/// Throws DeviceError when there is no answer in time, or one with an error status.
QByteArray httpGet(const QByteArray &url, const Waiting &waiting);

/// SMTP over TLS from the first byte, or on port 587 after STARTTLS. A server whose certificate can't be
/// verified never sees the password.
std::unique_ptr<MailLine> openMailLine(const MailServer &server);
