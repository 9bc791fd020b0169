#include "devices/sms.h"
#include "base/big5.h"
#include <QUrl>

namespace {
QUrl gatewayOf(const Settings &settings) {
    QUrl url;
    url.setScheme("http");
    url.setAuthority(settings.named("smshost").trimmed());
    url.setPort(url.port(9600));
    return url;
}
}

void checkSmsGateway(const Settings &settings) {
    if (!settings.is(Setting::sms_isp, '0')) throw DeviceError("所選的簡訊業者無法使用,請至簡訊精靈參數設定");
    if (gatewayOf(settings).host().isEmpty()) throw DeviceError("尚未設定簡訊主機,請至簡訊精靈參數設定");
}

QByteArray askSmsGateway(const Settings &settings, Devices &devices, const QByteArray &page,
                         const QList<std::pair<QByteArray, QString>> &more, const Waiting &waiting) {
    checkSmsGateway(settings);
    QList<std::pair<QByteArray, QString>> keys{{"username", settings.text(Setting::sms_account)},
                                               {"password", settings.text(Setting::sms_password)}};
    keys += more;
    QByteArrayList query;
    for (const auto &[key, value] : keys) query << key + '=' + big5::encode(value).toPercentEncoding();
    return devices.httpGet(gatewayOf(settings).toEncoded() + '/' + page + '?' + query.join('&'), waiting);
}

void sendSms(Shop &shop, const QString &mobile, const QString &text, const Waiting &waiting) {
    askSmsGateway(shop.settings, shop.devices, "SmSendGet.asp",
                  {{"dstaddr", mobile.trimmed()},
                   {"DestName", ""},
                   {"dlvtime", ""},
                   {"vldtime", ""},
                   {"smbody", text},
                   {"response", ""}},
                  waiting);
}
