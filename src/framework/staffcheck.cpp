/*
 * Asks a member of staff to identify in a modal window and gives back the person, or nothing when
 * the window is cancelled. The spec decides which fields the form has, and check() reads the same
 * fields by name, so fieldsOf() and check() must change together. A refused entry shows a message
 * and leaves the window open for another try.
 */
#include "framework/staffcheck.h"
#include "core/accounts.h"
#include "framework/dialog.h"
#include "framework/finishwindow.h"
#include "framework/form.h"
#include "framework/keypad.h"
#include "framework/theme.h"
#include <QFrame>
#include <QLabel>

using namespace theme;

// Without a password the account alone identifies the person, so it is entered as a secret itself.
static std::vector<FormField> fieldsOf(const StaffCheckSpec &spec) {
    using namespace field;
    std::vector<FormField> fields{
        (spec.password ? text("人員帳號", "logno") : secret("人員帳號", "logno")).span(12)};
    if (spec.password) fields.push_back(secret("人員密碼", "logid").span(12));
    if (spec.shift) fields.push_back(text("班別", "schname").opens("seekpossch").keeping().span(12));
    return fields;
}

static std::optional<Person> check(Shop &shop, const StaffCheckSpec &spec, const Form &form) {
    const QString account = form.value("logno").text();
    // std::nullopt says that no password was asked for, which differs from one left empty.
    const SignIn entry =
        checkSignIn(shop.store, shop.settings, account,
                    spec.password ? std::optional(form.value("logid").text()) : std::nullopt);
    // When a shift is asked for, the person must also have a record in usermark. The user that the
    // sign-in found is looked up, not the typed text.
    const bool known = !spec.shift || shop.store.find("usermark", "logno", entry.session.user);
    if (entry.result != SignIn::Passed || !known) return std::nullopt;
    return Person{entry.session.user, entry.session.manager, form.value("schname").text()};
}

std::optional<Person> checkStaff(const Desk &desk, const StaffCheckSpec &spec) {
    QDialog dialog(desk.parent);
    dialog.setObjectName(spec.name);
    dialog.setWindowTitle("人員刷卡確認視窗");
    auto *form = new Form(desk.under(&dialog), fieldsOf(spec));
    form->setState(Editing::Changing);
    auto *keys = new Keypad(desk.under(&dialog), *form, {.target = KeypadSpec::Field});
    keys->setFixedWidth(px(320));

    // The buttons' lambdas refer to this and other locals, which is sound because exec() returns
    // before they go.
    std::optional<Person> person;
    auto *buttons = new ButtonRow;
    buttons->stretch();
    buttons->add("取消", "Cancel", [&] { dialog.reject(); });
    buttons->addMain("確定", "OK", [&] {
        person = check(desk.shop, spec, *form);
        if (person) return dialog.accept();
        desk.shop.messages.msgbox("S 無法通過驗證");
    });

    auto *grid = new QGridLayout(&dialog);
    grid->setContentsMargins(px(16), px(14), px(16), px(16));
    grid->setSpacing(px(12));
    grid->addWidget(label(dialog.windowTitle(), "title"), 0, 0, 1, 2);
    grid->addWidget(form, 1, 0);
    grid->addWidget(keys, 1, 1, 2, 1);
    grid->addWidget(buttons, 2, 0);
    grid->setRowStretch(1, 1);
    form->setMinimumWidth(px(380));
    finishWindow(desk, dialog);
    form->focusFirst();
    dialog.exec();
    return person;
}
