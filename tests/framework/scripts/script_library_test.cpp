/*
 * Runs library functions from scripts in an engine tied to a test shop and compares their results
 * as text. One test is about what is withheld from users who may not see costs, the other about
 * number and date formats, amounts in words and the lookup of fields.
 */
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include "support/test_shop.h"
#include <QJSEngine>

TEST(ScriptLibrary, TellsCostsOnlyToWhoSeesThem) {
    TestShop shop;
    shop.settings.set(Setting::rights_enabled, '1');
    shop.add("goods", {{"goodno", "A01"}, {"cost", 19}, {"listprice", 35}});
    QJSEngine engine;
    addLibrary(engine, shop);
    // The second lookup searches by cost and would confirm a guessed cost without naming one as
    // its result, so it has to stay empty too.
    const char *script =
        "[getfldname('A01', 'goods', 'goodno', 'COST'), getfldname(19, 'goods', 'cost', 'goodno'),"
        " getfldname('A01', 'goods', 'goodno', 'listprice')]";
    EXPECT_EQ(runScript(engine, script, "a.js").toString(), "19,A01,35");
    // Changed after the library was added, so the right must be looked up at the time of the call.
    shop.session.seesCost = false;
    EXPECT_EQ(runScript(engine, script, "a.js").toString(), ",,35");
    EXPECT_THROW(runScript(engine, "getbfldname('A', 'goods', 'goodno', 'goodno+ cost', 'C', 9)", "a.js"),
                 ScriptError);
}

TEST(ScriptLibrary, WritesNumbersDatesAndFieldsAsPapersDo) {
    TestShop shop;
    shop.settings.set(Setting::date_format, '2');
    shop.settings.set(Setting::sms_password, "secret");
    // The price must reach scripts as a number: 12.5 + 1 gives 13.5, where text would give 12.51.
    // For a missing record it counts as 0.
    shop.add("goods",
             {{"goodno", "A01"}, {"listprice", Decimal::from(u"12.5")}, {"datadate", QDate(2026, 3, 1)}});
    shop.add("dgoods", {{"goodno", "A01"}, {"stno", "W1"}, {"quantity", 3}});
    shop.add("usermark", {{"logno", "amy"}, {"logid", "clear"}});
    int key = 0;
    // The remark is split at #: " 1.5#12" gives 1.5 and 12, a lone 7 belongs to the second part,
    // and other text gives 0. Key 6 has no record and gives 0 as well.
    for (const char *remark : {" 1.5#12", "#5", "7", "2#3#4", "外帶"})
        shop.add("opitem", {{"tradeno", "S1"}, {"pkno", ++key}, {"rem", remark}});
    QJSEngine engine;
    addLibrary(engine, shop);

    // When getcomma() lacks room it gives up decimals and commas before digits: 123456.7 in 6
    // places becomes 123457. ntop() replaces digits by letters, so 105 gives BAF; in the longer
    // key the eleventh sign stands for the point and the thirteenth for minus. getdebtm() moves
    // the 26th, being past day 25, into the next month, here across the year's end.
    const std::pair<const char *, const char *> cases[] = {
        {"getcomma(7654321.889, 14, 2)", "     7,654,321.89"},
        {"getcomma(-2345.5, 10, 0)", "      -2,346"},
        {"getcomma(-0.4, 10, 0)", "           0"},
        {"getcomma(123456.7, 6, 1)", " 123457"},
        {"getcomma(-1234567.89, 10, 2)", "-1,234,567.89"}, // without its sign it would be another amount
        {"getfunchk('作廢')", "0"},
        {"try { getfldname(1, 'goods', 'no', 'unit') } catch (e) { e.message }", "沒有此欄位: goods.no"},
        {"capprice(1500)", "壹仟伍佰圓整"},
        {"ntop(105, 'ABCDEFGHIJ', 0)", "BAF"},
        {"ntop(-1.5, 'ABCDEFGHIJ-+*', 2)", "*B-FA"},
        {"capdate('2026-01-05')", "JAN. 5 ,2026"},
        {"capdate('2026-05-15')", "MAY 15 ,2026"},
        {"getdebtm(25, '2026-12-26')", "202701"},
        {"chkid('C', '04595257') && chkid('P', 'a123456789') && !chkid('X', '04595257')", "true"},
        {"getfldname('A01 ', 'goods', 'goodno', 'listprice') + 1", "13.5"},
        {"getfldname('A01', 'goods', 'goodno', 'datadate')", "2026-03-01"},
        {"getfldname('A0', 'goods', 'goodno', 'goodname')", ""},
        {"getfldname('A0', 'goods', 'goodno', 'listprice') + 1", "1"},
        {"get2fldname('A01', 'W1', 'dgoods', 'goodno', 'stno', 'quantity')", "3"},
        {"getfldname('amy', 'usermark', 'logno', 'LOGID')", ""},
        {"[1, 2, 3, 4, 5, 6].map(key => getremb('S1', key) + '/' + getremn('S1', key))",
         "1.5/12,0/5,0/7,2/3,0/0,0/0"},
        {"getNmark('5', 73, 20).trim()", ""},
    };
    for (const auto &[script, text] : cases)
        EXPECT_EQ(runScript(engine, script, "a.js").toString(), text) << script;
    EXPECT_THROW(runScript(engine, "getfldname('A01', 'goods', 'goodno', 'nothing')", "a.js"), ScriptError);
}
