/*
 * Sends mail either to one address, with an optional attachment, or to many customers or suppliers
 * with one text. The single window passes its form to sendOne, which hands the mail to nvmail or
 * sends it itself, depending on a setting. For the mass windows, prepareMails checks the text and
 * opens the mail line once, then returns a function that sends to one address at a time over that
 * line.
 */
#include "core/attempt.h"
#include "core/own_files.h"
#include "customers/recipients.h"
#include "devices/mail.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/file_dialog.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include <QPushButton>

using namespace field;

namespace {
// The text is checked before the line is opened, so a bad subject or body costs no connection. The
// returned function shares ownership of the line and so keeps it open for as long as it is held.
SendToOne prepareMails(Shop &shop, const Row &typed) {
    const Mail mail{.to = {}, .subject = typed["subject"].text().trimmed(), .body = typed["body"].text()};
    checkMail(mail);
    const std::shared_ptr<MailLine> line = shop.devices.openMail(mailServerOf(shop.settings));
    return [mail, line](const QString &address, const Waiting &waiting) {
        // Working on a copy leaves the shared mail without recipients, so one address is not
        // carried into the next mail.
        Mail one = mail;
        one.to = mailAddresses(address);
        line->send(one, waiting);
    };
}

// For the person Sales and the body Hello, the text becomes ATTN. Sales, an empty line, then
// Hello.
QString addressedTo(const QString &person, const QString &body) {
    return person.isEmpty() ? body : "ATTN. " + person + "\n\n" + body;
}

void sendOne(Dialog &dialog, const Row &typed) {
    Shop &shop = dialog.desk.shop;
    const QString address = typed["email"].text(), subject = typed["subject"].text().trimmed(),
                  chosen = typed["attachment"].text().trimmed(),
                  attachment = chosen.isEmpty() ? QString() : realFile(chosen);
    const QString body = addressedTo(typed["attention"].text().trimmed(), typed["body"].text());
    // The test is made on the path that realFile gives, not on the typed text, and stands before
    // the branch below so that it covers both ways of sending.
    if (!attachment.isEmpty() && isOwnFile(shop, attachment))
        throw Refusal("W系統的資料檔與設定檔不可作為附件");
    // nvmail takes the address as typed; splitting it into recipients and checking the mail belong
    // to direct sending below.
    if (shop.settings.on(Setting::mail_show_dialog)) return nvmail(shop, address, subject, body, attachment);
    const Mail mail{mailAddresses(address), subject, body,
                    attachment.isEmpty() ? QStringList() : QStringList{attachment}};
    // prepareMails passes checkMail a mail without recipients, so a missing address has to be
    // caught here.
    if (mail.to.isEmpty()) throw Refusal("S 郵件地址未輸入");
    checkMail(mail);
    const auto line = shop.devices.openMail(mailServerOf(shop.settings));
    withProgress(&dialog, "傳送郵件中", [&](const Going &going) {
        line->send(mail, keepingAlive(going));
        return true;
    });
    shop.messages.msgbox("S郵件已傳送成功至\n" + mail.to.join(", "));
}

/// Opened with "客戶" or "廠商", the code, the name and the address.
std::optional<Value> writeMail(const Desk &desk, const Values &arguments) {
    Dialog dialog(desk, "addmail", "郵件傳送視窗");
    auto *form = dialog.add(
        new Form(dialog.desk,
                 {text("代        號", "code").readOnly(), text("類別", "kind").readOnly(),
                  text("名　　稱", "name").readOnly(), text("ATTN.", "attention").width(30),
                  text("EMAIL", "email").width(60).span(12), text("主      題", "subject").width(60).span(12),
                  text("郵件附件", "attachment").span(12), memo("內      容", "body")}));
    form->setState(Editing::Changing);
    form->setMinimumWidth(theme::px(680));
    form->editor("body")->setFixedHeight(theme::px(220));
    const char *const given[] = {"kind", "code", "name", "email"};
    // Arguments fill the fields in the order of given. Two arguments set only the kind and the
    // code, and any beyond the fourth are ignored.
    for (size_t i = 0; i < std::min(arguments.size(), std::size(given)); ++i)
        form->setValue(given[i], arguments[i]);

    dialog.buttons
        ->add("選擇附件", "Attach",
              [&] {
                  // Closing the file window without a choice keeps the attachment already entered.
                  if (const auto file = chooseFile(&dialog, {.title = "請選擇檔案:", .button = "選擇"}))
                      form->setValue("attachment", *file);
              })
        ->setToolTip("輸選擇附件檔案");
    dialog.buttons->stretch();
    dialog.buttons->addLeave("離開", "Close");
    // The values are read at each press, so a mail corrected after a refusal is sent as it now
    // stands.
    const auto send = [&] { attempt(desk.shop, [&] { sendOne(dialog, form->values()); }); };
    dialog.buttons->addMain("傳郵件", "Mail", send)->setObjectName("SCMDBTN1");
    dialog.ask(form);
    return std::nullopt;
}
}

/// Mails to one customer or supplier, and to many.
void addMailWindows(WindowTable &windows) {
    // Both mass windows share this channel and differ only in name, title and whom they list.
    const Channel mail{.contact = "email",
                       .contactCaption = "E-MAIL",
                       .message = {text("主旨", "subject").width(150).phrases().span(12),
                                   memo("發送內容", "body").phrases()},
                       .button = "E-Mail",
                       .prepare = prepareMails,
                       .sending = "傳送郵件中",
                       .done = "S通知郵件傳送完成!",
                       .failsForAll = true};
    addRecipientsWindow(windows, {"mailctm", "客戶整批郵件發送", RecipientsSpec::Customers, mail});
    addRecipientsWindow(windows, {"mailsup", "廠商整批郵件發送", RecipientsSpec::Suppliers, mail});
    windows.add("addmail", writeMail);
}
