/*
 * Asks the SMS gateway for the remaining balance while a progress display runs, then shows either
 * the number or a failure message.
 */
#include "setup/sms_balance.h"
#include "devices/sms.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/progress.h"
#include <QRegularExpression>

void tellSmsBalance(const Desk &desk) {
    Shop &shop = desk.shop;
    // With any other provider nothing is asked and nothing is shown.
    if (!shop.settings.is(Setting::sms_isp, '0')) return;
    const QString failure = "S 查詢簡訊主機失敗,請檢查是否可上網或是稍候再查詢";
    try {
        QString answer;
        withProgress(desk.parent, "網頁讀取中....", [&](const Going &going) {
            answer = QString::fromLatin1(
                askSmsGateway(shop.settings, shop.devices, "SmQueryGet.asp", {}, keepingAlive(going)));
            return true;
        });
        // The answer itself is never shown: a server's error page may repeat the query with its password.
        const auto balance = QRegularExpression(R"(AccountPoint=\s*(-?\d+))").match(answer);
        // An answer with "AccountPoint= 120" shows 120, and a minus sign is kept. A page without
        // that entry counts as a failure.
        shop.messages.msgbox(balance.hasMatch() ? "S 目前簡訊剩餘" + balance.captured(1) + "通" : failure);
    } catch (const DeviceError &error) {
        shop.messages.msgbox(failure + '\n' + error.text());
    }
}
