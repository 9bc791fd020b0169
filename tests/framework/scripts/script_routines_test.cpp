/*
 * Checks the script routines that reach beyond plain values: masks and lists, searches in the
 * store, sounds, files on the search path and the time limit. The fixture ties one engine to a
 * test shop, and run() returns a script's result as text. Settings, rights and files are set up in
 * the test's own shop before the routines are called.
 */
#include "core/own_files.h"
#include "framework/paper/layout_file.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include "support/test_outside.h"
#include "support/test_shop.h"
#include <QJSEngine>
#include <QTest>
#include <thread>

namespace {
struct ScriptRoutinesTest : testing::Test {
    TestShop shop;
    QJSEngine engine;

    ScriptRoutinesTest() { addLibrary(engine, shop); }
    // An array comes back joined by commas, which many expected texts rely on.
    QString run(const QString &script) { return runScript(engine, script, "a.js").toString(); }
};
}

TEST_F(ScriptRoutinesTest, WorksOnTextsMasksAndLists) {
    shop.settings.set(Setting::date_format, '2');
    shop.settings.set(Setting::rights_check, true);
    shop.session.rights = "0111111111";
    // Gives AB1 to AB4 with prices 10 to 40 and the first four days of March 2026.
    for (int i : {1, 2, 3, 4})
        shop.add(
            "goods",
            {{"goodno", QString("AB%1").arg(i)}, {"listprice", 10 * i}, {"datadate", QDate(2026, 3, i)}});
    // Year 113 of the calendar '0' is 2024, hence 29 days in February. getbfldname() matches the
    // beginning of a key and takes up to the given number of records: AB with 3 gives
    // AB110,AB220,AB330, each code followed by its price. With 'N' and 2 it gives 20, the second
    // price, and not the sum 30. Blanks after a key ask for a whole match, so 'AB  ' finds
    // nothing, and % is an ordinary character.
    const std::pair<const char *, const char *> cases[] = {
        {"[isgetright(1, 1), isgetright(2, 1)]", "true,false"},
        {"[GetMmaxday('2', '2024', '02'), GetMmaxday('0', '113', '02'), GetMmaxday('x', '112', '02')]",
         "29,29,28"},
        {"[getimk(14, '2'), getimk(4, ' ')]", "99999999999.99,9999"},
        {"[getpiccomma(8, 0), getpiccomma(7, 0), getpiccomma(8, 2)].join(' ')", "9,999,999 999,999 9,999.99"},
        {"/^\\S.* \\((32|64)-bit\\)$/.test(getOS())", "true"},
        {"getmemotrim('  a\\r\\nb ')", "ab"},
        {"[1, 2, 3, 4].map(n => getMarkStr('a,,c', ',', n)).join('/')", "a//c/"},
        {"var a = Array(4); M_Carray('x;;y;', ' ; ', a); a.join('/')", "x//y/"},
        {"big2gb('發票A', true) + big2gb('發', false) + gb2big('销货单')", "发票A發銷貨單"},
        {"var there = {}, gone = null; ['there.x', 'gone', 'never', 'f()'].map(isnullobj)",
         "true,false,false,false"},
        {"isSenabled('stno.Enabled')", "false"},
        {"getbfldname('AB', 'goods', 'goodno', 'goodno+listprice', 'C', 3)", "AB110,AB220,AB330,"},
        {"getbfldname('AB', 'goods', 'goodno', 'datadate', 'D', 1)", "2026/03/01"},
        {"getbfldname('AB', 'goods', 'goodno', 'listprice', 'N', 2) + 1", "21"},
        {"['AB  ', 'AB2  '].map(key => getbfldname(key, 'goods', 'goodno', 'goodno', 'C', 1))", ",AB2"},
        {"getbfldname('30', 'goods', 'listprice', 'goodno', 'C', 1)", "AB3"},
        {"getbfldname('%', 'goods', 'goodno', 'goodno', 'C', 9) + getbfldname('A', 'goods', 'goodno', "
         "'goodno', 'C', -1)",
         ""},
    };
    for (const auto &[script, text] : cases) EXPECT_EQ(run(script), text) << script;
    // These must fail loudly and not give an empty text: logid as a part of the result or as the
    // key, a query in place of a column, and SQLite's own table of tables.
    for (const char *names : {"'usermark', 'logno', 'logno+LOGID'", "'usermark', 'logid', 'logno'",
                              "'goods', 'goodno', '(SELECT 1)'", "'sqlite_master', 'name', 'sql'"})
        EXPECT_THROW(run(QString("getbfldname('a', %1, 'C', 1)").arg(names)), ScriptError) << names;
}

TEST_F(ScriptRoutinesTest, PlaysOnlySoundsOfTheInstallation) {
    TestPrograms programs;
    programs.add("paplay");
    // Both files exist, so a refusal is due to where far.wav lies. Bell.wav must be found in lib
    // although its case differs.
    for (const char *file : {"lib/bell.wav", "other/far.wav"}) writeFile(shop.folder.filePath(file), "RIFF");
    EXPECT_EQ(run("['other/far.wav', 'far.wav', 'Bell.wav'].map(name => bellbox(name))"), "false,false,true");
    // The player is a separate process, so its call is recorded some time after bellbox() has
    // returned.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !programs.calls().isEmpty(); }, 30000));
    EXPECT_EQ(programs.calls(), QStringList("paplay|" + shop.folder.filePath("lib/bell.wav")));
}

TEST_F(ScriptRoutinesTest, FilesAreFoundAlongTheSearchPath) {
    const auto at = [&](const char *file) { return shop.folder.filePath(file); };
    // a lies in two folders to show which comes first, and c only in upt, which the path set below
    // leaves out.
    for (const char *file : {"prg/A.js", "chain/a.js", "prg/B.js", "upt/c.js", "chain/logo.png"})
        writeFile(at(file), "");
    writeFile(at("chain/own.json"), R"({"detail": {"height": 9, "items": [{"picture": "logo.png"}]}})");
    shop.settings.setNamed("syspath", "chain, other");
    EXPECT_EQ(findScript(shop, "a"), at("chain/a.js"));
    // prg is searched although the path doesn't name it, but after chain, which wins for a.
    EXPECT_EQ(findScript(shop, "b"), at("prg/B.js"));
    EXPECT_EQ(findScript(shop, "c"), "");
    EXPECT_EQ(layoutNamed(shop, "own").detail.items.at(0).text.parts.at(0).plain, at("chain/logo.png"));
    // The link leads to an own folder under another name. The x.TXT files are never written, so
    // the path alone is judged.
    QFile::link(at("chain"), at("linked"));
    for (const char *file : {"chain/x.TXT", "pdf/../other/deep/x.TXT", "linked/x.TXT"})
        EXPECT_TRUE(isOwnFile(shop, at(file))) << file;
    // chains merely begins like chain; folder names must match whole.
    for (const char *file : {"x.TXT", "chains/x.TXT"}) EXPECT_FALSE(isOwnFile(shop, at(file))) << file;
    EXPECT_TRUE(isOwnFile(shop, QCoreApplication::applicationDirPath() + "/../CMakeLists.txt"));
    shop.settings.setNamed("temppath", "temp");
    // In this folder the name decides: the dash and six letters mark an export, which plain
    // stock.xlsx lacks.
    EXPECT_TRUE(isOwnFile(shop, at("temp/stock-aBcDeF.xlsx"))) << "an export, perhaps a manager's";
    EXPECT_FALSE(isOwnFile(shop, at("temp/stock.xlsx")));

    // Without the blank the text has 11 characters in place of 12 and is ignored, so prg and upt
    // are searched again.
    shop.settings.setNamed("syspath", "chain,other"); // too short
    EXPECT_EQ(findScript(shop, "a"), at("prg/A.js"));
    EXPECT_EQ(findScript(shop, "c"), at("upt/c.js"));
}

TEST_F(ScriptRoutinesTest, WaitingForTheUserIsNotTheScriptsTime) {
    using namespace std::chrono_literals;
    class Asker : public QObject { // naming it takes a while
    public:
        explicit Asker(QJSEngine &engine) {
            // Setting objectName from the script emits the signal, and the wait runs within that
            // assignment. Its 1200 ms are more than the whole limit of 500 ms.
            connect(this, &QObject::objectNameChanged,
                    [&] { offTheClock(engine, [] { std::this_thread::sleep_for(1200ms); }); });
        }
    } asker(engine);
    // The object lives on the stack, so the engine's garbage collector must not delete it.
    QJSEngine::setObjectOwnership(&asker, QJSEngine::CppOwnership);
    engine.globalObject().setProperty("asker", engine.newQObject(&asker));
    EXPECT_THROW(
        runScript(engine, "asker.objectName = 'a'; for (var i = 0; i < 9; ++i); for (;;);", "a.js", 500ms),
        ScriptError);
    // The count reached 9, so the script went on after the wait; the endless loop behind it was
    // still stopped.
    EXPECT_EQ(run("i"), "9");
}
