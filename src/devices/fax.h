#pragma once
#include "core/messages.h"

/// Sends faxes with the commands faxstat and sendfax, in the order of these functions. Each gives the number
/// of its step, or that number negative when it failed.
class Fax {
public:
    explicit Fax(Messages &messages) : m_messages(messages) {}

    int MSFaxon(const QString &server = {}); ///< without a server, that of this machine
    int MSFaxSetdoc(const QString &file);
    int MSFaxsend(const QString &recipient, const QString &number, const QString &sender = {},
                  const QString &senderFax = {});
    void MSFaxoff();

    int njobno = 0;  ///< of the last fax that the server took
    QString problem; ///< why the last step failed

private:
    int failed(int step, const QString &why);

    Messages &m_messages;
    QString m_server, m_document;
};
