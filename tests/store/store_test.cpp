/*
 * Checks the store against a real SQLite file, made anew for each test. Rows are written inside
 * write(), which commits or undoes them as a whole, and come back through find(), read() and their
 * kin with typed values. Much of it concerns numbers: a value has to be bound in the units of the
 * field it meets, and a calculated column has to show which units it has, or the store throws.
 */
#include "store/store.h"
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
struct StoreTest : testing::Test {
    // Declared before the store so that it is destroyed after it: the file is closed before its
    // folder goes.
    QTemporaryDir folder;
    Store store{folder.filePath("shop.db")};

    Row goods(const char *code, int price) {
        Row row = store.blank("goods");
        row.set("goodno", code);
        row.set("listprice", price);
        return row;
    }
    // Has its own write(), so inside another write() it becomes an inner one.
    void add(std::string_view table, const Row &row) {
        store.write([&] { store.insert(table, row); });
    }
};
}

TEST_F(StoreTest, KeepsEveryKindOfValue) {
    // The trailing blanks are gone when the code is read back, and it is found without them.
    Row row = goods("A01  ", 35);
    row.set("goodname", "鳳梨酥禮盒");
    row.set("listprice", Decimal::from(u"12.5"));
    add("goods", row);
    const Row read = store.find("goods", "goodno", "A01");
    EXPECT_EQ(read["goodno"].text(), "A01");
    EXPECT_EQ(read["listprice"].number().text(), "12.5");
    EXPECT_EQ(store.readValue("SELECT sum(listprice) FROM goods").number().text(), "12.5");
    EXPECT_EQ(store.readValue("SELECT count(*) FROM goods").integer(), 1);
    EXPECT_EQ(store.readOne("SELECT goodno FROM goods WHERE listprice > ?", {Decimal(12)})["goodno"].text(),
              "A01");
}

TEST_F(StoreTest, RefusesAnUpdateThatAnotherStationWasFasterWith) {
    add("goods", goods("A01", 10));
    Store other(store.file());
    // Both stations read the price as 10 before either of them writes.
    const Row mine = store.find("goods", "goodno", "A01"), theirs = other.find("goods", "goodno", "A01");
    Row changed = theirs;
    changed.set("listprice", 12);
    other.write([&] { other.update("goods", theirs, changed); });

    Row late = mine;
    late.set("listprice", 15);
    // The update expects the price of 10 that was read, but 12 is stored by now, so it throws and
    // the 12 stays.
    EXPECT_THROW(store.write([&] { store.update("goods", mine, late); }), StaleRecord);
    EXPECT_EQ(store.find("goods", "goodno", "A01")["listprice"].number(), Decimal(12));

    Row otherField = mine;
    otherField.set("goodname", "茶");
    // The old row still says 10 for the price, yet this goes through, since an update concerns
    // itself with the fields that differ between its two rows.
    store.write([&] { store.update("goods", mine, otherField); });
    EXPECT_EQ(store.find("goods", "goodno", "A01")["listprice"].number(), Decimal(12)) << "both changes stay";
}

TEST_F(StoreTest, UndoesAFailedWriteWhole) {
    EXPECT_THROW(store.write([&] {
        store.insert("goods", goods("A01", 10));
        throw std::runtime_error("printer on fire");
    }),
                 std::runtime_error);
    EXPECT_EQ(store.readValue("SELECT count(*) FROM goods").integer(), 0);
    // A further write shows that the failed one left no transaction open.
    add("goods", goods("A02", 10));
    EXPECT_EQ(store.readValue("SELECT count(*) FROM goods").integer(), 1);
}

TEST_F(StoreTest, RefusesASecondSaleWithTheSameNumber) {
    Row sale = store.blank("outp");
    sale.set("tradeno", "S00001");
    add("outp", sale);
    try {
        add("outp", sale);
        FAIL() << "stored twice";
    } catch (const StoreError &error) {
        EXPECT_TRUE(error.duplicate());
    }
}

TEST_F(StoreTest, SaysWhenANumberIsTooWide) {
    Row row = goods("A01", 1);
    // The number does not fit an int, hence the qint64. The field has to refuse it before anything
    // is stored.
    row.set("listprice", Decimal(qint64(10000000000)));
    EXPECT_THROW(add("goods", row), std::range_error);
}

TEST_F(StoreTest, ACalculatedColumnReadsAsWhatItIsOrThrows) {
    add("goods", goods("A01", 100));
    add("goods", goods("A02", 7));
    // With prices 100 and 7 and no cost, the sum is 107, so its double is 214 and its half 53.5,
    // and the squares come to 10000 + 49. A word after a colon in the column's name, as in
    // priced:count, tells what the number is where the expression leaves it open.
    const std::pair<const char *, const char *> columns[] = {
        {"count(*)", "2"},
        {"count(listprice) + max(id)", "4"},
        {"EXISTS (SELECT listprice FROM goods)", "1"},
        {"sum(g.listprice - g.cost) * 2", "214"},
        {"avg(listprice) AS mean", "53.5"},
        {"sum(imul(listprice, listprice, 0))", "10049"},
        {"sum(listprice > 0) AS [priced:count]", "2"},
        {"sum(listprice) / 2 AS [half:amount]", "53.5"},
    };
    const auto read = [&](const QString &column) {
        return store.readValue("SELECT " + column + " FROM goods g");
    };
    for (const auto &[column, number] : columns) {
        EXPECT_EQ(read(column).number().text(), number) << column;
        EXPECT_EQ(read(column).integer(), Decimal::from(QString(number)).whole()) << column;
    }
    // Here neither the expression nor the name tells whether the result is a count or an amount,
    // so it throws instead of guessing.
    for (const char *unclear : {"sum(listprice > 0)", "max(listprice) / min(listprice) AS ratio",
                                "sum(CASE WHEN id > 0 THEN listprice END)"})
        EXPECT_THROW(read(unclear).number(), std::logic_error) << unclear;
}

TEST_F(StoreTest, ADayThatOtherProgramsWriteForNoneIsNone) {
    const auto stored = [&] {
        const Row member = store.readOne("SELECT * FROM ctm");
        // Nothing after the blank means that there is no expiry date.
        return member["birthdate"].text() + ' ' + member["expdate"].text();
    };
    store.write([&] {
        store.insert("ctm", {{"birthdate", QDate(1906, 1, 31)}, {"expdate", QDate(1900, 1, 1)}});
        EXPECT_EQ(stored(), "1906-01-31 ");
        store.execute("UPDATE ctm SET expdate='1899-12-30'"); // by a program before this one
        // SQLite starts a new file at user_version 0, so build() meets a file that bears no
        // version of ours.
        store.execute("PRAGMA user_version=0");
    });
    store.build();
    EXPECT_EQ(stored(), "1906-01-31 ");
}

TEST_F(StoreTest, AnotherProgramsColumnHidesNoneOfOurs) {
    store.write([&] {
        // The name is that of a price in goods, which a join brings into the same row. The foreign
        // 0 must not hide the 10 from goods.
        store.execute("ALTER TABLE opitem ADD COLUMN listprice INTEGER NOT NULL DEFAULT 0");
        store.execute("ALTER TABLE opitem ADD COLUMN colour TEXT NOT NULL DEFAULT 'red'");
    });
    add("goods", goods("A01", 10));
    Row line = store.blank("opitem");
    line.set("goodno", "A01");
    add("opitem", line);
    const QString joined = " FROM opitem i JOIN goods g ON g.goodno = i.goodno";
    for (const char *columns : {"i.*, g.listprice", "i.*, g.listprice * 1 AS [listprice:amount]"})
        EXPECT_EQ(store.readOne("SELECT " + QString(columns) + joined)["listprice"].number(), 10) << columns;
    // Asked for by name, a foreign column can still be read.
    EXPECT_EQ(store.readOne("SELECT colour, i.*" + joined)["colour"].text(), "red");
}

TEST_F(StoreTest, ANumberIsBoundInTheUnitsOfItsField) {
    add("goods", {{"goodno", "A01"}, {"listprice", Decimal::from(u"35.5")}, {"notaxmk", 1}});
    // The price is 35.5, so none is above 100. A 100 bound as it stands could be less than the
    // stored number if the field counts in smaller units. Lengths, on the other hand, need the
    // plain number, a quoted question mark takes no value, and worth has to keep the units of the
    // price through the inner query.
    const struct {
        const char *condition;
        Values values;
        int found;
    } cases[] = {
        {"listprice > ?", {100}, 0},
        {"goodno <> '?' AND g.listprice<=?", {36}, 1},
        {"listprice BETWEEN ? AND ?", {35, 36}, 1},
        {"listprice IN (?, ?)", {1, "35.5"}, 1},
        {"abs(listprice) < ?2 AND length(goodno) = ?1", {3, 36}, 1},
        {"? < g.listprice", {100}, 0},
        {"ifnull(abs(g.listprice), 0) > ?", {100}, 0},
        {"length(ifnull(listprice, 0)) > ?", {1}, 1},
        {"listprice * 2 > ?", {100}, 0},
        {"goodno <> '' AND (listprice - cost) NOT BETWEEN ? AND ?", {35, 36}, 0},
        {"? > listprice + ?", {37, 1}, 1},
        {"id IN (SELECT id FROM (SELECT id, sum(listprice) AS worth FROM goods GROUP BY id HAVING worth > "
         "?))",
         {100},
         0},
        {"notaxmk = ?", {Decimal(1)}, 1},
        {"listprice > 0 AND length(goodno) = 3", {}, 1},
    };
    const QString select = "SELECT count(*) FROM goods g WHERE ";
    for (const auto &[condition, values, found] : cases)
        EXPECT_EQ(store.readValue(select + condition, values).integer(), found) << condition;
    // A number written into the SQL would meet the stored units unconverted, and a product or
    // quotient of two fields has the units of neither. A zero is the same in any units, which is
    // why listprice > 0 passes above.
    for (const char *wrong :
         {"listprice > 100", "100 < listprice", "coalesce(listprice, 0) > 100",
          "g.listprice * g.quantity > 0", "listprice * 2 > -100", "(listprice - cost) * quantity > 0",
          "cost * abs(g.quantity) > 0", "max(cost, 0) * (2 * quantity) > 0", "cost / listprice > 0"})
        EXPECT_THROW(store.read(select + wrong), std::logic_error) << wrong;
    // The price already brings its units, so the factor must be a plain integer: 35.5 times 2 is
    // 71. A Decimal would bring units a second time and is refused.
    const QString product = "SELECT sum(listprice * ?) AS [n:amount] FROM goods";
    EXPECT_EQ(store.readValue(product, {2}).text(), "71");
    EXPECT_THROW(store.readValue(product, {Decimal(2)}), std::logic_error);

    // The comma inside the quotes must not be counted as a separator, or the 5 would be matched to
    // the wrong column.
    store.write([&] { store.execute("INSERT INTO dgoods (goodno, quantity) VALUES ('A,1', ?)", {5}); });
    EXPECT_EQ(store.readValue("SELECT quantity FROM dgoods").text(), "5");
}

TEST_F(StoreTest, RefusesAFieldThatTheTableLacks) {
    // The field name is misspelt on purpose.
    EXPECT_THROW(add("dgoods", {{"goodno", "A01"}, {"quantiy", 5}}), std::out_of_range);
    EXPECT_TRUE(store.read("SELECT id FROM dgoods").empty());

    add("dgoods", {{"goodno", "A01"}});
    const Row whole = store.readOne("SELECT * FROM dgoods"), part = store.readOne("SELECT id FROM dgoods");
    EXPECT_THROW(store.write([&] { store.update("dgoods", whole, {{"quantiy", 5}}); }), std::out_of_range);
    // The old row lacks the quantity, so there is nothing to compare the stored one with, and the
    // update is refused.
    EXPECT_THROW(store.write([&] { store.update("dgoods", part, {{"quantity", 5}}); }), std::out_of_range);
}

TEST_F(StoreTest, AnInnerWriteThatFailsIsUndoneAlone) {
    store.write([&] {
        add("goods", goods("A01", 10));
        EXPECT_THROW(store.write([&] {
            // This write had already finished when the one around it failed, and it is undone with
            // it. A01, from before, stays.
            add("goods", goods("A02", 10));
            throw std::runtime_error("a bad row");
        }),
                     std::runtime_error);
        add("goods", goods("A03", 10));
    });
    EXPECT_EQ(store.readValue("SELECT group_concat(goodno) FROM goods").text(), "A01,A03");
}

TEST_F(StoreTest, NothingIsStoredAfterAnErrorThatEndedTheTransaction) {
    EXPECT_THROW(store.write([&] {
        add("goods", goods("A01", 10));
        // Ends the transaction without write() being told. SQLite would now store A02 at once by
        // itself, so the insert has to throw.
        store.read("ROLLBACK"); // as a full disk does
        store.insert("goods", goods("A02", 10));
    }),
                 StoreError);
    EXPECT_TRUE(store.read("SELECT id FROM goods").empty());
}
