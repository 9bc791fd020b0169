/*
 * Decides who may sign in and what they may do. checkSignIn() looks the account up, compares the
 * password and copies the account's marks into a Session, which the later questions about rights
 * read instead of the store. While the usermark table is empty, the first-run account in the
 * settings takes its place. Typed accounts and passwords are trimmed and cut by the same two
 * helpers when they are stored and when they are tested, so both sides agree.
 */
#include "core/accounts.h"
#include "base/big5.h"
#include "base/secret.h"
#include "base/text.h"
#include "core/settings.h"
#include "core/shop.h"
#include "store/store.h"
#include <algorithm>

namespace {
// The position of a name is its value in Guarded, and getfunchk() relies on that. The assertion
// below checks the count only, not the order.
constexpr const char *functions[] = {
    "貨品", "庫存", "銷退", "折扣%", "贈品", "日報", "折讓", "單折",     "折扣(全單)", "客戶",
    "歷史", "客修", "統編", "速查",  "換班", "出勤", "送單", "結帳",     "錢櫃",       "現金",
    "取回", "保留", "作廢", "查單",  "序號", "刪除", "修改", "收銀人員", "發票列印"};
static_assert(std::size(functions) == size_t(Guarded::PrintInvoice) + 1);

QString accountText(const QString &typed) { return big5::fit(typed.trimmed(), 10); }
QString passwordText(const QString &typed) { return typed.trimmed().left(20); }

// An account may still have its password in clear. Both sides are then cut to 20 characters, just
// as storedPassword() cuts before hashing, so the same entry passes before and after
// hashClearPasswords().
bool matches(const QString &typed, const QString &stored) {
    return secret::isHash(stored) ? secret::passwordMatches(passwordText(typed), stored)
                                  : passwordText(typed) == passwordText(stored);
}

bool noAccounts(Store &store) { return !store.readOne("SELECT id FROM usermark LIMIT 1"); }

// Without a password the account name alone is enough, as in checkSignIn().
SignIn firstRunSignIn(const Settings &settings, const QString &account,
                      const std::optional<QString> &password) {
    const QString first = settings.named("firstuser"), hash = settings.named("firstcred");
    if (first.isEmpty() || hash.isEmpty() || account != first) return {SignIn::UnknownAccount, {}};
    if (password && !matches(*password, hash)) return {SignIn::WrongPassword, {}};
    Session session;
    session.user = account;
    session.manager = true;
    return {SignIn::Passed, session};
}

Session sessionOf(Store &store, const Row &account) {
    Session session;
    session.user = account["logno"].text();
    session.userName = store.readValue("SELECT salesname FROM sales WHERE salesno=?", {session.user}).text();
    for (int i = 1; i <= 6; ++i)
        if (account["ok" + std::to_string(i)].on()) session.rights[i] = '0';
    // Column funchk01 lands at position 0 and funchk30 at position 29, so the text is one place
    // behind the column numbers.
    for (int i = 1; i <= 30; ++i)
        session.deniedFunctions +=
            account[(i < 10 ? "funchk0" : "funchk") + std::to_string(i)].on() ? '1' : '0';
    session.manager = account["smark"].on();
    session.seesCost = account["costmk"].on();
    return session;
}
}

SignIn checkSignIn(Store &store, const Settings &settings, const QString &typed,
                   const std::optional<QString> &password) {
    const QString account = accountText(typed);
    if (account.isEmpty()) return {SignIn::UnknownAccount, {}};
    // As soon as one account exists, the first-run account is no longer consulted.
    if (noAccounts(store)) return firstRunSignIn(settings, account, password);
    const Row row = store.find("usermark", "logno", account);
    if (!row) return {SignIn::UnknownAccount, {}};
    // No password at all skips the test; an empty one is still compared.
    if (password && !matches(*password, row["logid"].text())) return {SignIn::WrongPassword, {}};
    return {SignIn::Passed, sessionOf(store, row)};
}

QString storedPassword(const QString &typed) { return secret::hashPassword(passwordText(typed)); }

void hashClearPasswords(Store &store) {
    store.write([&] {
        // Rows that are hashed already are left alone, so running this again changes nothing and
        // doesn't hash a hash.
        for (const Row &row : store.read("SELECT id, logid FROM usermark"))
            if (const QString password = row["logid"].text(); !secret::isHash(password))
                store.execute("UPDATE usermark SET logid=? WHERE id=?",
                              {storedPassword(password), row["id"]});
    });
}

bool needsFirstAccount(Store &store, const Settings &settings) {
    // Both settings must be filled, because firstRunSignIn() turns everybody away when either is
    // empty.
    return noAccounts(store) &&
           (settings.named("firstuser").isEmpty() || settings.named("firstcred").isEmpty());
}

void createFirstAccount(Settings &settings, const QString &account, const QString &password) {
    if (account.trimmed().isEmpty()) throw Refusal("W請輸入帳號");
    // An entry that would be cut is refused, so that nobody gets an account or password other than
    // the one they typed. The checks come before the first setNamed(): a refusal leaves the
    // settings as they were.
    if (account.trimmed() != accountText(account)) throw Refusal("W帳號最多 10 個字元");
    if (passwordText(password).isEmpty()) throw Refusal("W請輸入密碼");
    if (password.trimmed() != passwordText(password)) throw Refusal("W密碼最多 20 個字元");
    settings.setNamed("firstuser", accountText(account));
    settings.setNamed("firstcred", storedPassword(password));
    settings.save();
}

std::span<const char *const> guardedFunctions() { return functions; }

QString getfunchk(const Session &session, const QString &function) {
    const auto found = std::ranges::find_if(
        functions, [&](const char *name) { return function == QString::fromUtf8(name); });
    if (found == std::end(functions)) return {};
    // The distance from the start of the array is the Guarded value: the first name gives 0, the
    // last PrintInvoice.
    return session.may(Guarded(found - functions)) ? "0" : "1";
}

bool mayUse(const Session &session, Messages &messages, Guarded function) {
    if (session.may(function)) return true;
    messages.msgbox("S 目前帳號無使用此功能的權限,請洽系統管理員");
    return false;
}

// The mark on the account counts only while rights_enabled is on. hasRight() depends on another
// setting, rights_check, so the two can be switched separately.
bool seesCost(const Shop &shop) {
    return !shop.settings.on(Setting::rights_enabled) || shop.session.seesCost;
}

bool hasRight(const Shop &shop, Session::Right right) {
    return !shop.settings.on(Setting::rights_check) || shop.session.may(right);
}

void requireRight(const Shop &shop, Session::Right right) {
    if (!hasRight(shop, right))
        throw Refusal(text("W本功能未授權,請洽資訊管理人員", "WYou have no right to this"));
}
