/*
 * Runs SQL commands as a person would type them and checks both what they return and what they
 * leave in the shop's database. Values are converted and checked against the columns on the way
 * in, so dates, decimals and passwords are read back through the store. Mistakes must come back as
 * a readable message and leave the data as it was. The last test calls a repair function from
 * within a SELECT.
 */
#include "base/secret.h"
#include "core/attempt.h"
#include "core/typed_sql.h"
#include "support/test_shop.h"

namespace {
struct TypedSqlTest : testing::Test {
    TestShop shop;
    // Works on the same database as the store, which is why the tests can write through one and
    // read through the other. It must stay below shop, which has to exist first.
    TypedSql commands{shop.store.file()};

    TypedSqlTest() {
        shop.add("goods", {{"goodno", "A01"}, {"goodname", "鳳梨酥"}, {"listprice", Decimal::from(u"35.5")}});
        shop.add("goods", {{"goodno", "A02"}, {"goodname", "茶"}, {"listprice", 80}});
    }
    // Turns the outcome into text: the message of the exception, or "no error", which the test of
    // forbidden commands relies on.
    std::string errorOf(const char *command) {
        try {
            commands.run(command);
        } catch (const std::exception &error) {
            return inWords(error).toStdString();
        }
        return "no error";
    }
};
}

TEST_F(TypedSqlTest, ReadAndWriteAsPeopleDo) {
    const auto cheap = commands.run("SELECT goodno, listprice FROM goods WHERE listprice < 50");
    ASSERT_EQ(cheap.rows.size(), 1u);
    EXPECT_EQ(cheap.text(), "goodno | listprice\nA01 | 35.5");
    EXPECT_EQ(commands.run("SELECT sum(listprice) FROM goods WHERE goodno = 'A02'").rows[0].at(0).text(),
              "80");

    // 35.5 × 1.005 is exactly 35.6775, which a binary fraction would only come near. The date is
    // typed with slashes and without leading zeros, and still has to arrive as a date.
    EXPECT_EQ(commands.run("UPDATE goods SET listprice = listprice * 1.005, datadate = '2026/3/5'").changed,
              2);
    const Row goods = shop.store.find("goods", "goodno", "A01");
    EXPECT_EQ(goods["listprice"].number().text(), "35.6775") << "in decimals, not in binary fractions";
    EXPECT_EQ(goods["datadate"].date(), QDate(2026, 3, 5));

    EXPECT_EQ(commands.run("INSERT INTO stock (stno, stname) VALUES ('A', '總倉'), ('B', '門市')").changed,
              2);
    EXPECT_EQ(shop.store.find("stock", "stno", "B")["stname"].text(), "門市");
    EXPECT_EQ(commands.run("INSERT INTO usermark (logno, logid) VALUES ('S01', 'Abc123')").changed, 1);
    const QString password = shop.store.find("usermark", "logno", "S01")["logid"].text();
    // Hence the hash can't be compared with a fixed text; passwordMatches() has to check the typed
    // password against it.
    EXPECT_TRUE(secret::passwordMatches("Abc123", password)) << "typed in clear, kept as a hash";
    EXPECT_EQ(commands.run("DELETE FROM goods WHERE goodno = 'A02'").changed, 1);
    EXPECT_EQ(shop.store.read("SELECT * FROM goods").size(), 1u);
}

TEST_F(TypedSqlTest, FailWholeAndSayWhy) {
    // Pairs of a command and its full message. The first gives A01 a valid 1 and fails at A02, so
    // it also shows whether half of a command stays behind. Several others name the column, table
    // or word at fault, so that the typist can find it.
    const std::pair<const char *, const char *> mistakes[] = {
        {"UPDATE goods SET listprice = CASE goodno WHEN 'A02' THEN 'abc' ELSE 1 END",
         "欄位 listprice 的內容「abc」不是數字"},
        {"UPDATE goods SET stopmark = 12", "欄位 stopmark 的內容「12」超過欄位寬度"},
        {"UPDATE goods SET price = 1", "沒有此欄位: price"},
        {"DELETE FROM good", "沒有此資料表: good"},
        {"SELECT * FORM goods", "指令語法有誤,在此處附近: FORM"},
        {"DELETE FROM goods; DELETE FROM ctm", "一次只能執行一個指令"},
        {"INSERT INTO outp (tradeno) VALUES ('A'), ('A')", "資料重複或不完整,請檢查"},
        {"DELETE FROM main.goods", "只能用 SELECT、INSERT、UPDATE、DELETE 讀寫資料表的記錄"},
    };
    for (const auto &[command, told] : mistakes) EXPECT_EQ(errorOf(command), told);
    // Only the refusal counts here, not its wording. COMMIT is among them because it would end a
    // transaction from within.
    for (const char *forbidden : {"DROP TABLE goods", "UPDATE main.goods SET listprice = 1",
                                  "PRAGMA user_version = 1", "COMMIT", "SELECT keep_deleted('goods', 1)"})
        EXPECT_NE(errorOf(forbidden), "no error") << forbidden;
    // Still the price from the constructor: neither the 1 of the first mistake nor the deletion
    // before the semicolon was kept.
    EXPECT_EQ(shop.store.find("goods", "goodno", "A01")["listprice"].number().text(), "35.5");
    EXPECT_EQ(commands.run("SELECT * FROM goods").rows.size(), 2u) << "and the next command works";
}

TEST_F(TypedSqlTest, RepairFindsAFileInTheShopsFolder) {
    QFile file(shop.folder.filePath("OLD.DBF"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("short") == 5);
    file.close();
    constexpr int tooShort = -11;
    // The bare name is looked up in the shop's folder. Five bytes are less than a table's header,
    // and the repair's code comes back as the value of the SELECT.
    EXPECT_EQ(commands.run("SELECT ufixdbf('OLD.DBF')").rows.at(0).at(0).text(), QString::number(tooShort));
}
