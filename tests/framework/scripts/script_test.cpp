/*
 * Runs faulty scripts one after another in a shared engine and checks that the error tells the
 * cause, with file and line where expected, and that the engine still works afterwards.
 */
#include "framework/scripts/script.h"
#include <QJSEngine>
#include <gtest/gtest.h>

TEST(Script, TellsFileAndLineAndEndsInTime) {
    const struct {
        const char *script, *told;
    } cases[] = {
        {"let a = 1;\na.b.c;", "a.js 第 2 行：此值不能這樣使用"},
        {"\n\nthrow 'stop';", "a.js 第 3 行"},
        {"let a = ;", "a.js 第 1 行：語法有誤"},
        {"for (;;) {}", "執行過久"},
        {"new XMLHttpRequest", "a.js 第 1 行：用了沒有定義的名稱 (XMLHttpRequest"},
    };
    QJSEngine engine;
    for (const auto &[script, told] : cases) {
        try {
            // The limit of 200 ms is what ends the endless loop; the other scripts fail by
            // themselves.
            runScript(engine, script, "prg/a.js", std::chrono::milliseconds(200));
            ADD_FAILURE() << script;
        } catch (const ScriptError &error) {
            EXPECT_TRUE(error.text().contains(told)) << error.what();
        }
    }
    EXPECT_EQ(runScript(engine, "1 + 1", "a.js").toInt(), 2) << "the engine stays usable";
    EXPECT_NO_THROW(checkScript("nobody.knows();", "a.js")) << "a check runs nothing";
    EXPECT_THROW(checkScript("let a = ;", "a.js"), ScriptError);
}
