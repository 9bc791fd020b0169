/*
 * Checks that a list which loads a long table piece by piece ends with the same records in the
 * same order as the table. Selecting returns with the first rows in place; the rest comes through
 * the event loop, or at once when complete() is called. The fixture fills the goods table and
 * compares record numbers from the list with those read straight from the store, also after
 * changes to the table and during typing.
 */
#include "framework/recordwindow.h"
#include "framework/rowlist.h"
#include "support/windows.h"
#include <QRandomGenerator>

namespace {
struct RowListTest : testing::Test, TestDesk {
    RowList list{shop, {{"商品代號", "goodno", 10}}};

    // 7919 shares no factor with 100000, so codes stay distinct up to 100000 records, and they are
    // stored out of order: 07919, 15838, 23757. The count must be at least 1, as the first record
    // is made regardless.
    void fill(int count) {
        shop.store.write([&] {
            shop.store.execute("WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<?) "
                               "INSERT INTO goods (goodno, goodname) SELECT printf('%05d', i*7919%100000), i FROM n",
                               {count});
        });
    }
    /// The record numbers as the list has them, and as the table has them.
    std::vector<qint64> listed() const {
        std::vector<qint64> ids;
        for (int i = 0; i < list.size(); ++i) ids.push_back(list.row(i)["id"].integer());
        return ids;
    }
    std::vector<qint64> stored() {
        std::vector<qint64> ids;
        // The id settles the order among equal codes, which the random inserts may bring about.
        for (const Row &row : shop.store.read("SELECT id FROM goods ORDER BY goodno, id"))
            ids.push_back(row.at(0).integer());
        return ids;
    }
};
}

TEST_F(RowListTest, FollowsALongTableThatOtherStationsChange) {
    fill(8000);
    list.select("goods", {}, {}, "goodno");
    EXPECT_FALSE(list.isComplete());
    EXPECT_EQ(list.row(0)["goodno"].text(), "00006");
    ASSERT_TRUE(QTest::qWaitFor([&] { return list.isComplete(); }));
    ASSERT_EQ(listed(), stored());

    // A fixed seed, so a failing round can be repeated.
    QRandomGenerator random(7);
    for (int round = 0; round < 20; ++round) {
        shop.store.write([&] {
            // Zero to two deletions, then as many insertions, so some rounds may change nothing.
            // An id may already be gone.
            for (int i = random.bounded(3); i > 0; --i)
                shop.store.execute("DELETE FROM goods WHERE id=?", {int(random.bounded(1, 8000))});
            for (int i = random.bounded(3); i > 0; --i)
                shop.store.execute("INSERT INTO goods (goodno) VALUES (?)",
                                   {QString::number(random.bounded(100000))});
        });
        list.reload();
        list.complete();
        ASSERT_EQ(listed(), stored()) << round;
    }
}

TEST_F(RowListTest, ALongListArrivesWhileARecordIsTyped) {
    fill(8000);
    using namespace field;
    RecordWindow window(desk, {.name = "goods",
                               .title = {},
                               .table = "goods",
                               .key = "goodno",
                               .fields = {key("", "goodno"), text("", "goodname")},
                               .list = {{"", "goodno", 10}},
                               .query = {},
                               .print = {},
                               .keyMissing = {}});
    // fill() makes no such code, since i*7919%100000 gives 50000 first at i = 50000. goTo() must
    // accept a code that lies between records.
    ASSERT_TRUE(window.goTo("50000"));
    window.press("editbtn");
    window.form().setValue("goodname", "typed");
    auto &rows = *window.findChild<RowList *>();
    // If the list were complete by now, nothing would arrive during the typing and the test would
    // prove nothing.
    ASSERT_FALSE(rows.isComplete());
    ASSERT_TRUE(QTest::qWaitFor([&] { return rows.isComplete(); }));
    EXPECT_EQ(window.form().value("goodname").text(), "typed");
    window.press("abortbtn");
    window.press("nextbtn");
    EXPECT_GT(window.record()["goodno"].text(), "50000");
    // The list, filled in the meantime, must agree with the window on the record reached.
    EXPECT_EQ(rows.row(rows.find(window.record()["id"].integer()))["goodno"].text(), window.record()["goodno"].text());
}
