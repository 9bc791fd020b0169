/*
 * Sends text messages in two ways: from a window for a single number, and from lists in which many
 * customers or suppliers are ticked. Both go through prepareMessages, which checks the text and
 * the gateway once and returns a function that sends to one number. The lists receive it through a
 * Channel, while the single window calls it itself under a progress display.
 */
#include "base/big5.h"
#include "core/attempt.h"
#include "customers/recipients.h"
#include "devices/sms.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include <QPushButton>

using namespace field;

namespace {
// The returned function holds its own copy of the trimmed text, so each recipient gets exactly
// what was checked. It holds the shop by reference, so the shop must outlive it.
SendToOne prepareMessages(Shop &shop, const Row &typed) {
    const QString message = typed["body"].text().trimmed();
    if (message.isEmpty()) throw Refusal("S 簡訊內容未輸入");
    if (big5::width(message) > 160) throw Refusal("S 簡訊長度不可超過70個中文字或160個英數字");
    if (const QString missing = big5::missingIn(message); !missing.isEmpty())
        throw Refusal("S 簡訊無法傳送「" + missing + "」這個字,請改用其他字");
    checkSmsGateway(shop.settings);
    return [&shop, message](const QString &mobile, const Waiting &waiting) {
        sendSms(shop, mobile, message, waiting);
    };
}

void sendOne(Dialog &dialog, const Row &typed) {
    const QString mobile = typed["mobtel"].text().trimmed();
    // One refusal covers both fields, so the check for an empty text in prepareMessages is not
    // reached from here.
    if (mobile.isEmpty() || typed["body"].text().trimmed().isEmpty())
        throw Refusal("S 手機號碼或是簡訊內容未輸入");
    const SendToOne sendTo = prepareMessages(dialog.desk.shop, typed);
    withProgress(&dialog, "傳送簡訊中", [&](const Going &going) {
        sendTo(mobile, keepingAlive(going));
        return true;
    });
}

/// Opened with the mobile number.
std::optional<Value> writeMessage(const Desk &desk, const Values &arguments) {
    Dialog dialog(desk, "addmsg2", "發送簡訊視窗");
    auto *form = dialog.add(new Form(
        dialog.desk, {text("手機號碼", "mobtel").width(20).span(12), memo("簡訊內容", "body").phrases()}));
    form->setState(Editing::Changing);
    form->setMinimumWidth(theme::px(560));
    form->editor("body")->setFixedHeight(theme::px(140));
    if (!arguments.empty()) form->setValue("mobtel", arguments.front());
    dialog.buttons->stretch();
    dialog.buttons->addLeave("離開", "Close");
    const auto send = [&] {
        // After a failure the window stays open with what was typed, so that it can be corrected
        // and sent again.
        if (!attempt(
                desk.shop, [&] { sendOne(dialog, form->values()); }, "S 傳送有誤,請檢查"))
            return;
        desk.shop.messages.msgbox("S已成功傳送");
        dialog.accept();
    };
    dialog.buttons->addMain("傳送", "Send", send)->setObjectName("send");
    dialog.ask(form);
    return std::nullopt;
}
}

/// Text messages to one customer or supplier, and to many.
void addSmsWindows(WindowTable &windows) {
    const Channel sms{.contact = "mobtel",
                      .contactCaption = "行動電話",
                      .message = {memo("發送內容", "body").phrases()},
                      .button = "發送簡訊",
                      .prepare = prepareMessages,
                      .sending = "傳送簡訊中",
                      .done = "S簡訊傳送完成!"};
    addRecipientsWindow(windows, {"smsgctm", "客戶整批簡訊發送", RecipientsSpec::Customers, sms, "發送"});
    // No caption is given for the last column, so the default of RecipientsSpec applies.
    addRecipientsWindow(windows, {"smsgsup", "廠商簡訊整批發送", RecipientsSpec::Suppliers, sms});
    windows.add("addmsg2", writeMessage);
}
