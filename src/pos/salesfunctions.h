#pragma once
#include "core/settings.h"
#include "framework/key.h"

class SalesWindow;

/// One key of the sales screen. Touch, hot key and right lead to the same place.
struct SalesFunction {
    enum Place { First, Second, Keypad, Foot };

    const char *name; ///< of the control, as scripts know it
    const char *caption;
    const char *key;   ///< of the keyboard
    const char *right; ///< function that an account can be barred from; empty: everybody's
    void (SalesWindow::*run)();
    Place place = First;
    Key::Look look = Key::Plain;
    bool (*exists)(const Settings &) = nullptr;
    const char *status = ""; ///< instead of running, the next entry has this meaning
    const char *window = ""; ///< instead of running, this window is opened
    bool takesEntry = false; ///< a scanned code that still waits is sold first
};
