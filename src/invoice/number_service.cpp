#include "invoice/number_service.h"
#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

InvoiceNumbers fetchNumbers(const QString &base, const InvoicePeriod &period) {
    constexpr int patience = 8000; // milliseconds for the whole answer
    QNetworkAccessManager network;
    QNetworkRequest request(QUrl(InvoiceBooks::serviceAddress(base, period)));
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    const std::unique_ptr<QNetworkReply> reply(network.get(request));
    QEventLoop wait;
    QObject::connect(reply.get(), &QNetworkReply::finished, &wait, &QEventLoop::quit);
    QTimer::singleShot(patience, reply.get(), &QNetworkReply::abort);
    if (!reply->isFinished()) wait.exec(QEventLoop::ExcludeUserInputEvents);
    const auto numbers = reply->error() == QNetworkReply::NoError
                             ? InvoiceBooks::serviceAnswer(QString::fromUtf8(reply->readAll()))
                             : std::nullopt;
    if (!numbers) throw Refusal("S 讀取號碼有誤請檢查設計或網路是否正常!");
    return *numbers;
}
