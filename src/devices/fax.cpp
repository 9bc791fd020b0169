/*
 * Sends a fax in three steps that build on each other: MSFaxon asks the server for its state and
 * remembers it, MSFaxSetdoc remembers the document, and MSFaxsend hands both to sendfax. A step
 * refuses when what it needs from an earlier one is absent.
 */
#include "devices/fax.h"
#include "base/text.h"
#include "core/devices.h"
#include "core/outside_program.h"
#include <QFileInfo>
#include <QRegularExpression>

int Fax::failed(int step, const QString &why) {
    problem = why;
    return -step;
}

int Fax::MSFaxon(const QString &server) try {
    // Forgets the old server and document first, so that after a failed connection nothing can be
    // sent to the old server.
    MSFaxoff();
    const QString host = server.isEmpty() ? QString("localhost") : server;
    runProgram("faxstat", {"-h", host});
    m_server = host;
    return 1;
} catch (const DeviceError &error) {
    return failed(1, error.text());
}

int Fax::MSFaxSetdoc(const QString &file) {
    // Cleared before the checks, or a refused file would leave the previous document to be faxed.
    m_document.clear();
    if (file.isEmpty()) {
        m_messages.msgbox("W未設定傳真文件檔!");
        return failed(2, {});
    }
    if (m_server.isEmpty()) return failed(2, text("尚未連上傳真伺服器", "No fax server is connected"));
    const QFileInfo document(file);
    if (!document.isFile() || !document.isReadable())
        return failed(2, text("檔案無法開啟", "The file can't be opened"));
    m_document = document.absoluteFilePath();
    return 2;
}

int Fax::MSFaxsend(const QString &recipient, const QString &number, const QString &sender,
                   const QString &senderFax) try {
    static const QRegularExpression dialled("\\A[0-9+(][0-9()*, -]*\\z"), job("request id is (\\d+)");
    if (number.isEmpty()) {
        m_messages.msgbox("W未設定傳真號碼!");
        return failed(3, {});
    }
    // The whole number must match, and it can't begin with a hyphen or a comma.
    if (!dialled.match(number).hasMatch()) return failed(3, text("傳真號碼有誤", "This is no fax number"));
    if (m_document.isEmpty()) return failed(3, text("未設定傳真文件檔", "There is no document"));
    QStringList arguments{"-n", "-h", m_server}; // no cover page
    if (!sender.isEmpty()) arguments << "-f" << sender;
    if (!senderFax.isEmpty()) arguments << "-W" << senderFax;
    // What follows an @ is dialled.
    arguments << "-d" << QString(recipient).replace(u'@', u' ') + '@' + number << m_document;
    // If the answer names no request, njobno becomes 0, though the step still counts as done.
    njobno = job.match(runProgram("sendfax", arguments)).captured(1).toInt();
    return 3;
} catch (const DeviceError &error) {
    return failed(3, error.text());
}

void Fax::MSFaxoff() {
    m_server.clear();
    m_document.clear();
}
