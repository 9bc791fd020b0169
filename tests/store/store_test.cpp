#include "store/store.h"
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {
struct StoreTest : testing::Test {
    QTemporaryDir folder;
    Store store{folder.filePath("shop.db")};

    Row goods(const char *code, int price) {
        Row row = store.blank("goods");
        row.set("goodno", code);
        row.set("listprice", price);
        return row;
    }
    void add(std::string_view table, const Row &row) {
        store.write([&] { store.insert(table, row); });
    }
};
}

TEST_F(StoreTest, KeepsEveryKindOfValue) {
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
    const Row mine = store.find("goods", "goodno", "A01"), theirs = other.find("goods", "goodno", "A01");
    Row changed = theirs;
    changed.set("listprice", 12);
    other.write([&] { other.update("goods", theirs, changed); });

    Row late = mine;
    late.set("listprice", 15);
    EXPECT_THROW(store.write([&] { store.update("goods", mine, late); }), StaleRecord);
    EXPECT_EQ(store.find("goods", "goodno", "A01")["listprice"].number(), Decimal(12));

    Row otherField = mine;
    otherField.set("goodname", "茶");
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
    row.set("listprice", Decimal(qint64(10000000000)));
    EXPECT_THROW(add("goods", row), std::range_error);
}

TEST_F(StoreTest, ACalculatedColumnIsDeclaredOrThrows) {
    add("goods", goods("A01", 100));
    add("goods", goods("A02", 7));
    const Row row = store.readOne("SELECT count(*) AS [kinds:count], sum(listprice) AS [total:amount], "
                                  "avg(listprice) AS [mean:amount], sum(listprice) AS bare FROM goods");
    EXPECT_EQ(row["kinds"].number(), Decimal(2));
    EXPECT_EQ(row["total"].text(), "107");
    EXPECT_EQ(row["mean"].text(), "53.5");
    EXPECT_THROW(row["bare"].text(), std::logic_error);
    EXPECT_THROW(row["bare"].number(), std::logic_error);
    EXPECT_THROW(store.readValue("SELECT sum(listprice) FROM goods").text(), std::logic_error);
}

TEST_F(StoreTest, ANumberIsBoundInTheUnitsOfItsField) {
    add("goods", {{"goodno", "A01"}, {"listprice", Decimal::from(u"35.5")}, {"notaxmk", 1}});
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
        {"notaxmk = ?", {Decimal(1)}, 1},
        {"listprice > 0 AND length(goodno) = 3", {}, 1},
    };
    const QString select = "SELECT count(*) FROM goods g WHERE ";
    for (const auto &[condition, values, found] : cases)
        EXPECT_EQ(store.readValue(select + condition, values).integer(), found) << condition;
    for (const char *wrong : {"listprice > 100", "100 < listprice", "coalesce(listprice, 0) > 100",
                              "g.listprice * g.quantity > 0"})
        EXPECT_THROW(store.read(select + wrong), std::logic_error) << wrong;

    store.write([&] { store.execute("INSERT INTO dgoods (goodno, quantity) VALUES ('A,1', ?)", {5}); });
    EXPECT_EQ(store.readValue("SELECT quantity FROM dgoods").text(), "5");
}

TEST_F(StoreTest, RefusesAFieldThatTheTableLacks) {
    EXPECT_THROW(add("dgoods", {{"goodno", "A01"}, {"quantiy", 5}}), std::out_of_range);
    EXPECT_TRUE(store.read("SELECT id FROM dgoods").empty());
}

TEST_F(StoreTest, AnInnerWriteThatFailsIsUndoneAlone) {
    store.write([&] {
        add("goods", goods("A01", 10));
        EXPECT_THROW(store.write([&] {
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
        store.read("ROLLBACK"); // as a full disk does
        store.insert("goods", goods("A02", 10));
    }),
                 StoreError);
    EXPECT_TRUE(store.read("SELECT id FROM goods").empty());
}
