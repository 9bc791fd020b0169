#include "framework/kinds/staff_check.h"
#include "core/accounts.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/forms/keypad.h"
#include "framework/widgets/theme.h"
#include <QLineEdit>

using namespace theme;

static std::vector<FormField> fieldsOf(const StaffCheckSpec &spec) {
    using namespace field;
    std::vector<FormField> fields{
        (spec.password ? text("人員帳號", "logno") : secret("人員帳號", "logno")).span(12)};
    if (spec.password) fields.push_back(secret("人員密碼", "logid").span(12));
    if (spec.shift) fields.push_back(text("班別", "schname").opens("seekpossch").keeping().span(12));
    return fields;
}

static SignIn check(const Shop &shop, const StaffCheckSpec &spec, const Form &form) {
    SignIn entry = checkSignIn(shop.store, shop.settings, form.value("logno").text(),
                               spec.password ? std::optional(form.value("logid").text()) : std::nullopt);
    if (!spec.shift || entry.result != SignIn::Passed) return entry;
    if (!shop.store.find("usermark", "logno", entry.session.user)) entry.result = SignIn::UnknownAccount;
    entry.session.shift = form.value("schname").text();
    return entry;
}

/// Without a name it is the caller who decides.
static bool isKnownShift(Store &store, const QString &name) {
    return name.isEmpty() || store.find("possch", "schname", name);
}

std::optional<Person> checkStaff(const Desk &desk, const StaffCheckSpec &spec) {
    Dialog dialog(desk, spec.name, "人員刷卡確認視窗", "chklogin2");
    if (!spec.who.isEmpty()) dialog.add(label(spec.who, "section"));
    auto *form = new Form(dialog.desk, fieldsOf(spec));
    form->setState(Editing::Changing);
    form->setMinimumWidth(px(380));
    form->editor("logno")->setProperty("scanned", true); // from a staff card
    auto *keys = new Keypad(dialog.desk, *form, {.target = KeypadSpec::Field});
    keys->setFixedWidth(px(320));
    auto *columns = new QHBoxLayout(dialog.add(new QWidget));
    columns->setContentsMargins(0, 0, 0, 0);
    columns->setSpacing(px(12));
    columns->addWidget(form, 0, Qt::AlignTop);
    columns->addWidget(keys);

    std::optional<Person> person;
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] {
        const auto [result, session] = check(desk.shop, spec, *form);
        if (result != SignIn::Passed) {
            desk.shop.messages.msgbox("S 無法通過驗證");
            // What is typed, scanned or touched next takes the place of the wrong entry.
            auto *wrong = form->editor(result == SignIn::WrongPassword ? "logid" : "logno");
            wrong->setFocus();
            return static_cast<QLineEdit *>(wrong)->selectAll();
        }
        if (!isKnownShift(desk.shop.store, session.shift))
            return void(desk.shop.messages.msgbox("S 班別不在檔內,請按班別選擇"));
        person = Person{session.user, session.manager, session.shift, session};
        dialog.accept();
    });
    dialog.ask(form);
    return person;
}

std::optional<Person> verifyStaff(const Desk &desk, const QString &who) {
    const bool byPassword = !desk.shop.settings.is(Setting::staff_verify_password, '0');
    return checkStaff(desk,
                      {.name = byPassword ? "chklogin2" : "chklogin3", .password = byPassword, .who = who});
}
