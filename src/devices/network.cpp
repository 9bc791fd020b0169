/*
 * Fetches web answers and sends mail through libcurl. Transfer owns a curl handle and drives it in
 * short turns, between which the caller's Waiting can stop it. httpGet() uses a Transfer for one
 * request, while SmtpLine keeps its own for several mails, so that the connection can be used
 * again. Failures become a DeviceError in the user's words, or MailRefused where the server turned
 * down the mail itself.
 */
#include "devices/network.h"
#include "devices/mail.h"
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QUrl>
#include <QUuid>
#include <curl/curl.h>

namespace {
// silentSeconds ends a transfer that moves less than a byte a second for that long. It matters
// only for mail, since httpGet() is over after 30 seconds anyway.
constexpr long connectSeconds = 15, httpSeconds = 30, mailSeconds = 300, silentSeconds = 45;

using TextList = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

// curl copies the texts, so they may go once the list is made. No texts give a null list.
TextList listOf(const QByteArrayList &texts) {
    curl_slist *list = nullptr;
    for (const QByteArray &text : texts) list = curl_slist_append(list, text.constData());
    return {list, curl_slist_free_all};
}

QString wordsFor(CURLcode code, long status) {
    switch (code) {
    case CURLE_ABORTED_BY_CALLBACK: return "已停止";
    case CURLE_URL_MALFORMAT:
    case CURLE_COULDNT_RESOLVE_HOST: return "找不到主機";
    case CURLE_COULDNT_CONNECT: return "無法連線到主機";
    case CURLE_OPERATION_TIMEDOUT: return "主機逾時未回應";
    case CURLE_LOGIN_DENIED: return "主機不接受此帳號或密碼";
    case CURLE_PEER_FAILED_VERIFICATION: return "無法確認主機的憑證";
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_USE_SSL_FAILED: return "無法與主機建立加密連線";
    // A server's answer of 400 or more says more than curl's code, so 550 is shown as a refusal
    // with that number.
    default: return status >= 400 ? QString("主機拒絕 (%1)").arg(status) : QString("連線中斷 (%1)").arg(code);
    }
}

/// A connection that is waited for in short naps, so that the window stays alive without a thread.
class Transfer {
public:
    // curl copies the URL, so it needn't outlive this call. NOSIGNAL keeps curl from using signals
    // for its timeouts.
    Transfer(const QByteArray &url, long seconds) {
        set(CURLOPT_URL, url.constData());
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_CONNECTTIMEOUT, connectSeconds);
        set(CURLOPT_TIMEOUT, seconds);
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_LOW_SPEED_TIME, silentSeconds);
    }
    ~Transfer() {
        curl_easy_cleanup(m_handle);
        curl_multi_cleanup(m_loop);
    }
    // A copy would release both handles a second time.
    Transfer(const Transfer &) = delete;

    // curl_easy_setopt() takes variadic arguments and can't convert them: an option that wants a
    // long must get one, hence 1L and the casts to long.
    template<class Argument>
    void set(CURLoption option, Argument argument) {
        curl_easy_setopt(m_handle, option, argument);
    }
    CURL *handle() const { return m_handle; }

    CURLcode run(const Waiting &waiting) {
        curl_multi_add_handle(m_loop, m_handle);
        int running = 0;
        // Each turn does what can be done at once, asks waiting, then sleeps for at most 30 ms or
        // until there is traffic. An empty waiting doesn't stop it.
        while (curl_multi_perform(m_loop, &running) == CURLM_OK && running && (!waiting || waiting()))
            curl_multi_poll(m_loop, nullptr, 0, 30, nullptr);
        // No message means that the loop was left before the transfer ended, which counts as
        // stopped. The result is read before the handle is removed, since the message doesn't
        // outlast that. The removal lets run() be called again.
        const CURLMsg *end = curl_multi_info_read(m_loop, &running);
        const CURLcode code = end ? end->data.result : CURLE_ABORTED_BY_CALLBACK;
        curl_multi_remove_handle(m_loop, m_handle);
        return code;
    }
    /// The server's last answer.
    long status() const {
        long status = 0;
        curl_easy_getinfo(m_handle, CURLINFO_RESPONSE_CODE, &status);
        return status;
    }

private:
    CURL *m_handle = curl_easy_init();
    CURLM *m_loop = curl_multi_init();
};

size_t collect(char *bytes, size_t, size_t count, void *into) {
    auto &answer = *static_cast<QByteArray *>(into);
    answer.append(bytes, qsizetype(count));
    // Taking fewer bytes than offered makes curl break off, so an answer beyond a million bytes
    // fails instead of filling the memory.
    return answer.size() > 1'000'000 ? 0 : count;
}

/// Any text as it may stand in a header, in pieces short enough for one line each.
QByteArray headerText(const QString &text, const char *between) {
    QByteArrayList words;
    // Splitting by code points keeps a surrogate pair together. Ten of them are at most 40 bytes,
    // 56 in Base64, and 68 with the frame, below the 75 allowed for an encoded word.
    const QList<uint> letters = text.toUcs4();
    for (qsizetype at = 0; at < letters.size(); at += 10) {
        QString piece;
        for (char32_t letter : letters.mid(at, 10)) piece += QChar::fromUcs4(letter);
        words << "=?UTF-8?B?" + piece.toUtf8().toBase64() + "?=";
    }
    return words.join(between);
}

void addPart(curl_mime *message, const QByteArray &bytes, const QByteArray &type, const QString &name = {}) {
    curl_mimepart *part = curl_mime_addpart(message);
    curl_mime_data(part, bytes.constData(), size_t(bytes.size()));
    curl_mime_type(part, type.constData());
    // Base64 keeps lines short and free of 8-bit bytes, whatever the part holds.
    curl_mime_encoder(part, "base64");
    if (!name.isEmpty()) curl_mime_filename(part, headerText(name, " ").constData());
}

void fill(curl_mime *message, const Mail &mail) {
    // Makes every line end CR LF. Pairs are reduced to LF first, or they would be doubled: a CR LF
    // b CR c becomes a CR LF b CR LF c.
    const QString body = QString(mail.body).replace("\r\n", "\n").replace('\r', '\n').replace("\n", "\r\n");
    addPart(message, body.toUtf8(), mail.html ? "text/html; charset=utf-8" : "text/plain; charset=utf-8");
    for (const QString &path : mail.attachments) {
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly)) throw DeviceError("無法讀取附件 " + path);
        addPart(message, file.readAll(), QMimeDatabase().mimeTypeForFile(path).name().toUtf8(),
                QFileInfo(path).fileName());
    }
}

QByteArray urlOf(const MailServer &server) {
    QUrl url;
    url.setAuthority(server.host);
    // Port 587 starts in plain text and then switches to TLS; with another port, or none, TLS is
    // spoken from the first byte.
    url.setScheme(url.port() == 587 ? "smtp" : "smtps");
    return url.toEncoded();
}

class SmtpLine : public MailLine {
public:
    explicit SmtpLine(const MailServer &server)
        : m_account(server.account)
        , m_transfer(urlOf(server), mailSeconds) {
        // Demands encryption, so that the transfer fails where the server doesn't offer it, before
        // the password is sent.
        m_transfer.set(CURLOPT_USE_SSL, long(CURLUSESSL_ALL));
        m_transfer.set(CURLOPT_USERNAME, server.account.toUtf8().constData());
        m_transfer.set(CURLOPT_PASSWORD, server.password.toUtf8().constData());
        if (!server.certificates.isEmpty())
            m_transfer.set(CURLOPT_CAINFO, QFile::encodeName(server.certificates).constData());
    }

    void send(const Mail &mail, const Waiting &waiting) override {
        checkMail(mail);
        if (mail.to.isEmpty()) throw MailRefused("沒有收件人");
        const QByteArray from = (mail.from.isEmpty() ? m_account : mail.from).toUtf8();
        QByteArrayList envelope;
        // Blind copies stand only in the envelope. The To header below leaves them out, so the
        // other recipients don't see them.
        for (const QString &address : mail.to + mail.blindCopies) envelope << '<' + address.toUtf8() + '>';
        // curl keeps only pointers to its lists and the message, so these three have to live until
        // run() returns.
        const TextList recipients = listOf(envelope);
        const TextList headers = listOf(
            {"Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toUtf8(), "From: " + from,
             "To: " + mail.to.join(", ").toUtf8(), "Subject: " + headerText(mail.subject, "\r\n "),
             "Message-ID: <" + QUuid::createUuid().toByteArray(QUuid::Id128) + '@' + from.split('@').last() +
                 '>'});
        const std::unique_ptr<curl_mime, decltype(&curl_mime_free)> message(
            curl_mime_init(m_transfer.handle()), curl_mime_free);
        fill(message.get(), mail);

        m_transfer.set(CURLOPT_MAIL_FROM, QByteArray('<' + from + '>').constData());
        m_transfer.set(CURLOPT_MAIL_RCPT, recipients.get());
        m_transfer.set(CURLOPT_HTTPHEADER, headers.get());
        m_transfer.set(CURLOPT_MIMEPOST, message.get());
        const CURLcode code = m_transfer.run(waiting);
        // The handle outlives the message, which is freed at the end of this method, so it must
        // let go of it first.
        m_transfer.set(CURLOPT_MIMEPOST, static_cast<curl_mime *>(nullptr));

        const long status = m_transfer.status();
        // Here the server answered and turned down the sender or a recipient, so the fault is in
        // this mail. Other failures concern the connection or the account.
        if (code == CURLE_SEND_ERROR && status >= 400) throw MailRefused(wordsFor(code, status));
        if (code != CURLE_OK) throw DeviceError(wordsFor(code, status));
    }

private:
    QString m_account;
    Transfer m_transfer;
};
}

QByteArray httpGet(const QByteArray &url, const Waiting &waiting) {
    QByteArray answer;
    Transfer transfer(url, httpSeconds);
    transfer.set(CURLOPT_WRITEFUNCTION, collect);
    transfer.set(CURLOPT_WRITEDATA, &answer);
    const CURLcode code = transfer.run(waiting);
    // curl counts an answer such as 404 as a success, so the status is checked too. Redirects
    // aren't followed, hence 300 and up is refused.
    if (code != CURLE_OK || transfer.status() >= 300)
        throw DeviceError(code == CURLE_OK ? QString("主機拒絕 (%1)").arg(transfer.status())
                                           : wordsFor(code, transfer.status()));
    return answer;
}

// Only sets options; the connection is made by the first send(), so a wrong host or password shows
// there.
std::unique_ptr<MailLine> openMailLine(const MailServer &server) {
    return std::make_unique<SmtpLine>(server);
}
