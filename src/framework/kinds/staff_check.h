#pragma once
#include "framework/widgets/desk.h"

/// What a member of staff is asked for at the till.
struct StaffCheckSpec {
    QString name; ///< of the window
    bool password = true;
    bool shift = false; ///< takes over the till in a shift; the first-run account can't
    QString who = {};   ///< whom the window asks for; empty: anybody
};

/// A member of staff who passed the check.
struct Person {
    QString account;
    bool manager = false;
    QString shift;
    Session session; ///< for signing this person in
};

/// Waits until somebody passes. Nothing when they cancel. Who is signed in doesn't change.
std::optional<Person> checkStaff(const Desk &desk, const StaffCheckSpec &spec);
/// The same, with or without a password as the settings say.
std::optional<Person> verifyStaff(const Desk &desk, const QString &who = {});
