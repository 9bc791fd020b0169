#include "pos/entry_line.h"

/// What becomes of a number depends on when it was typed.
TEST(EntryLine, ANumberIsForWhatTheCashierMeant) {
    using enum Asked;
    using enum Then;
    EntryLine line([](const QString &entry) { return entry == "A001"; });
    const auto type = [&](const char *text) { line.type(text); };
    const struct {
        const char *what;
        std::function<void()> steps;
        Then Before::*next;
        Then then;
    } cases[] = {
        {"a discount for the next line", [&] { type("90"), line.ask(LinePercent); }, &Before::line, Waits},
        {"typed once more, after its key", [&] { type("90"), line.ask(LinePercent), type("90"); },
         &Before::line, Taken},
        {"left over from before a tile", [&] { type("3"), line.leaveBehind(), line.ask(LinePercent); },
         &Before::goods, Stays},
        {"a slip of the key, and a business number", [&] { line.ask(LinePercent), type("04595257"); },
         &Before::nameKey, Stays},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.what);
        line.clear();
        each.steps();
        EXPECT_EQ(int(line.before().*each.next), int(each.then));
    }
}
