/*
 * Registers the windows for accounts: the record window on usermark, the choice of an owner for a
 * new account, a query dialog and a picker. The owner's name and phone are not taken from the
 * account but looked up in sales by its logno whenever they are shown. Before a save,
 * completeAccount brings the password into its stored form. It and mayDelete both turn to
 * managerRemains when a change could leave no manager.
 */
#include "core/accounts.h"
#include "base/secret.h"
#include "core/lookup.h"
#include "framework/kinds/field_popup.h"
#include "framework/kinds/query_dialog.h"
#include "framework/kinds/record_window.h"

using namespace field;

namespace {
/// Somebody who has no account yet.
std::optional<Value> chooseOwner(const Desk &desk, const Values &) {
    const auto code = desk.open("seeksales");
    if (!code || code->isBlank()) return std::nullopt;
    // A staff code can have one account only. If it is taken, the message explains why and the
    // choice ends without a value.
    if (!desk.shop.store.find("usermark", "logno", *code)) return code;
    desk.shop.messages.msgbox("S 此帳號已建立過,請選則其它員工編號,或採修改方式操作");
    return std::nullopt;
}

// The account's logno is the salesno of its owner; this link carries every lookup of an owner's
// field here.
Value ofOwner(Store &store, const char *field, const Value &account) {
    return getfldname(store, "sales", field, {{"salesno", account}});
}

// The returned function keeps the pointer, not a copy of the name, so the argument has to outlive
// the list, as a string literal does.
auto ownersField(const char *field) {
    return [field](const Shop &shop, const Row &account) {
        return ofOwner(shop.store, field, account["logno"]).text();
    };
}

// Called when an account is added, shown or filled in, so that the two read-only fields follow
// logno.
void showOwner(RecordWindow &window) {
    Form &form = window.form();
    for (const char *field : {"salesname", "tel1"})
        form.setValue(field, ofOwner(window.shop().store, field, form.value("logno")));
}

/// The functions of the till that the account is barred from.
void limitFunctions(RecordWindow &window) {
    FieldPopupSpec popup{.name = "funlistchk",
                         .title = "權限設定視窗",
                         .table = "usermark",
                         .fields = {section("※選取的功能表示無法使用")},
                         .leave = "離開",
                         .script = "stdforms"};
    int place = 0;
    // A function's place in guardedFunctions decides its column: the first is captioned [01] and
    // stored in funchk01. Inserting or moving a name there would make stored rights apply to other
    // functions, so new names belong at the end.
    for (const char *name : guardedFunctions()) {
        const QString number = QString("%1").arg(++place, 2, 10, QChar('0')), function = name;
        FormField box = check("", "").span(4);
        // Names of fewer than four characters get three spaces after the first one, so AB is shown
        // as "A   B".
        box.caption =
            '[' + number + ']' + (function.size() < 4 ? QString(function).insert(1, "   ") : function);
        box.column = ("funchk" + number).toStdString();
        popup.fields.push_back(box);
    }
    // The popup starts from the window's draft and its result becomes the new draft, so what has
    // already been entered in the form is carried along.
    window.setDraft(showFields(window.desk(), popup, window.draft(), window.state()));
}

/// Accounts without a manager among them would lock everybody out of the back office for good.
bool managerRemains(Shop &shop, const Row &without) {
    // The account itself is left out, as it is about to lose its rights or disappear. The question
    // comes only if no other manager is found, and a yes lets the action go on.
    return shop.store.readOne("SELECT id FROM usermark WHERE smark=1 AND logno<>?", {without["logno"]}) ||
           shop.messages.ask("N沒有其他管理人員帳號,將無法再進入後檯,是否繼續?");
}
bool mayDelete(RecordWindow &window, const Row &account) {
    // The very last account may go without a question, since no accounts without a manager stay
    // behind. The same holds for an account that is no manager; any other depends on
    // managerRemains.
    const bool only =
        !window.shop().store.readOne("SELECT id FROM usermark WHERE logno<>?", {account["logno"]});
    return only || !account["smark"].on() || managerRemains(window.shop(), account);
}

/// A typed password is hashed. The stored one never comes to the form, so an untouched field still means it.
bool completeAccount(RecordWindow &window, Row &account) {
    if (account["logno"].isBlank()) return true; // the save refuses it
    QString password = account["logid"].text();
    // Only a change falls back on the stored password. A new account has no earlier one, so its
    // empty field is passed on as empty.
    if (password.isEmpty() && window.state() == Editing::Changing) password = window.record()["logid"].text();
    // A value that is already a hash is kept, otherwise the password just taken from the record
    // would be hashed a second time and no longer match.
    account.set("logid", secret::isHash(password) ? password : storedPassword(password));
    // This covers new accounts as well as changed ones: a first account without the manager tick
    // also brings up the question.
    return account["smark"].on() || managerRemains(window.shop(), account);
}

// The rights depend on the setting rights_enabled, as does the button for the function limits; the
// manager tick does not.
std::vector<FormField> accountFields() {
    constexpr Setting rights = Setting::rights_enabled;
    return {section("帳號"),
            key("員工帳號", "logno").opens("newowner").picked(),
            field::secret("員工密碼", "logid").width(20),
            text("員工名稱", "salesname").readOnly(),
            text("員工電話", "tel1").readOnly(),
            check("管理人員", "smark"),

            section("操作權限"),
            check("不可新增", "ok1").when(rights),
            check("不可查詢", "ok2").when(rights),
            check("不可修改", "ok3").when(rights),
            check("不可刪除", "ok4").when(rights),
            check("不可列印", "ok5").when(rights),
            check("不可調整", "ok6").when(rights),
            check("顯示成本", "costmk").when(rights)};
}
}

/// 帳號: an account is the code of a staff member with a password and rights.
void addAccountMaster(WindowTable &windows, const KeypadSpec &keys) {
    // The key field opens this window by its name, so the two names have to agree.
    windows.add("newowner", chooseOwner);
    addRecordWindow(
        windows,
        {
            .name = "usermark",
            .title = "密碼資料建立系統",
            .table = "usermark",
            .key = "logno",
            .fields = accountFields(),
            .list = {{"員工帳號", "logno", 8},
                     {"員工姓名", "logno", 8, ListColumn::Plain, ownersField("salesname")},
                     {"員工電話", "logno", 12, ListColumn::Plain, ownersField("tel1")},
                     {"管理人員", "smark", 7, ListColumn::Check}},
            .query = "usermarksfmt",
            .keyMissing = "S員工帳號未輸入",
            .keypad = keys,
            .start = "logid",
            .buttons = {{"limits", "權限精靈&X", limitFunctions, RecordButton::Always,
                         [](const Shop &shop) { return shop.settings.on(Setting::rights_enabled); }}},
            .opened =
                [](RecordWindow &window) {
                    // Every account needs a staff member as its owner, so without one the window
                    // refuses to open. One row is enough to know.
                    if (!window.shop().store.readOne("SELECT id FROM sales LIMIT 1"))
                        throw Refusal("S 無建立任何員工資料故無法建立密碼");
                },
            .adding =
                [](RecordWindow &window) {
                    showOwner(window);
                    window.form().choose("logno");
                },
            .shown = [](RecordWindow &window, const Row &) { showOwner(window); },
            .filled = [](RecordWindow &window, const std::string &) { showOwner(window); },
            .beforeSave = completeAccount,
            .beforeDelete = mayDelete,
            .adjustment = {"密碼資料建立系統調整劃面"},
        });
    addQueryDialog(windows,
                   {
                       .name = "usermarksfmt",
                       .title = "員工帳號查詢視窗",
                       .table = "usermark",
                       .key = "logno",
                       .fields = {text("員工帳號", "logno").opens("seekusermark").keeping().span(12)},
                       .script = "stdforms",
                   });
    addPicker(
        windows,
        {
            .name = "seekusermark",
            .title = "員工帳號選擇視窗",
            .key = "logno",
            .columns = {{"員工帳號", "logno", 12}, {"員工名稱", "salesname", 16}, {"員工電話", "tel1", 20}},
            .rows =
                [](const Desk &desk, const Values &) {
                    // The left join keeps accounts whose staff record no longer exists; their name
                    // and phone become empty text instead of null.
                    return desk.shop.store.read(
                        "SELECT logno, coalesce(salesname, '') salesname, coalesce(tel1, '') tel1 "
                        "FROM usermark LEFT JOIN sales ON salesno=logno ORDER BY logno");
                },
            .script = "stdforms",
        });
}
