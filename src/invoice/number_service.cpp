#include "invoice/number_service.h"
#include "core/devices.h"
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QUrl>

InvoiceNumbers fetchNumbers(const Devices &devices, const QString &base, const InvoicePeriod &period,
                            const QString &marker) {
    const Refusal failed("S 讀取號碼有誤請檢查設計或網路是否正常!");
    const QDeadlineTimer patience(std::chrono::seconds(8));
    QString answer;
    try {
        const QUrl address(InvoiceBooks::serviceAddress(base, period));
        answer = QString::fromUtf8(devices.httpGet(address.toEncoded(), [&] {
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
            return !patience.hasExpired();
        }));
    } catch (const DeviceError &) {
        throw failed;
    }
    const qsizetype start = answer.indexOf(marker);
    const auto numbers = start < 0 ? std::nullopt : InvoiceBooks::serviceAnswer(answer.mid(start));
    if (!numbers) throw failed;
    return *numbers;
}
