#pragma once
#include "core/messages.h"
#include "core/session.h"
#include <optional>
#include <span>

class Settings;
class Store;
struct Shop;

// Accounts, their passwords and their rights.

/// What came of an entry in one of the sign-in windows.
struct SignIn {
    enum Result { Passed, UnknownAccount, WrongPassword } result;
    /// Who it is and what they may do. Put it in force when the window's own conditions are met too.
    Session session;
};

/// Tests an account by its code and password, or by its code alone. While there are no accounts, only the
/// first-run account passes: as a manager with all rights.
SignIn checkSignIn(Store &store, const Settings &settings, const QString &account,
                   const std::optional<QString> &password);

/// The stored form of a typed password. Every window that stores one goes through here.
QString storedPassword(const QString &typed);
/// Replaces the passwords that imported accounts have in clear by their hashes.
void hashClearPasswords(Store &store);

/// Whether the installation still needs its first account: there is neither one nor a first-run account.
bool needsFirstAccount(Store &store, const Settings &settings);
/// Names the first-run account and saves the settings. Throws Refusal for an empty account or password.
void createFirstAccount(Settings &settings, const QString &account, const QString &password);

/// The names of the guarded functions, in their order.
std::span<const char *const> guardedFunctions();
/// For scripts: "1" when whoever is signed in is barred from the function, "0" when not; empty for an unknown
/// name.
QString getfunchk(const Session &session, const QString &function);
/// First step of every guarded function. Tells a barred user so.
bool mayUse(const Session &session, Messages &messages, Guarded function);

/// While rights are switched on, only accounts that are marked for it see costs and profit.
bool seesCost(const Shop &shop);

/// Everybody has every right while rights are not checked.
bool hasRight(const Shop &shop, Session::Right right);
/// Throws a Refusal where hasRight() says no.
void requireRight(const Shop &shop, Session::Right right);
