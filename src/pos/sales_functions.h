#pragma once
#include "core/session.h"
#include "core/settings.h"
#include "framework/widgets/key.h"
#include "pos/entry_line.h"

class SalesWindow;

/// One key of the sales screen. Touch, hot key and right lead to the same place.
struct SalesFunction {
    enum Place { First, Second, Keypad, Foot }; ///< First and Second: the two pages of function keys

    const char *name; ///< of the control, as scripts know it
    const char *caption;
    const char *key;              ///< of the keyboard
    std::optional<Guarded> right; ///< none: everybody's
    void (SalesWindow::*run)();
    Place place = First;
    Key::Look look = Key::Plain;
    bool (*exists)(const Settings &) = nullptr;
    /// What the key asks for. Where there is also something to run, a touch runs that, and only the key of
    /// the keyboard asks.
    std::optional<Asked> asks = {};
    const char *window = ""; ///< instead of running, it opens this window

    static constexpr SalesFunction nextEntry(const char *name, const char *caption, const char *key,
                                             std::optional<Guarded> right, Asked asks) {
        return {name, caption, key, right, nullptr, First, Key::Plain, nullptr, asks};
    }
    static constexpr SalesFunction opens(const char *name, const char *caption, const char *key,
                                         std::optional<Guarded> right, const char *window, Place place,
                                         bool (*exists)(const Settings &) = nullptr) {
        return {name, caption, key, right, nullptr, place, Key::Plain, exists, {}, window};
    }
};
