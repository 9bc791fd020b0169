/*
 * Tests a list model that loads a long table in portions: select gives the first rows, and the
 * rest follows through the event loop or at once through complete. The fixture fills the goods
 * table with scattered keys and compares the list with a fresh query. The tests then change,
 * search, scroll and edit, several of them deliberately while rows are still to come.
 */
#include "framework/kinds/record_window.h"
#include "framework/widgets/row_list.h"
#include "support/test_desk.h"
#include <QLabel>
#include <QRandomGenerator>
#include <QTableView>

namespace {
struct RowListTest : testing::Test, TestDesk {
    RowList list{shop, {{"商品代號", "goodno", 10}}};

    void fill(int count) {
        shop.store.write([&] {
            // The factor 7919 shares no divisor with 100000, so the keys stay distinct up to that
            // many rows, and they come out of order: row 1 gets 07919, row 2 gets 15838 and row 13
            // gets 02947.
            shop.store.execute(
                "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<?) "
                "INSERT INTO goods (goodno, goodname) SELECT printf('%05d', i*7919%100000), i FROM n",
                {count});
        });
    }
    /// Whether the list has what the table has, in its order.
    bool isRight() {
        // Each id must be found at its place in the query. At the end, place is the number of rows
        // in the table, so comparing it with the size also catches rows that the list has too
        // many.
        int place = 0;
        for (const Row &row : shop.store.read("SELECT id FROM goods ORDER BY goodno, id"))
            if (list.find(row.at(0).integer()) != place++) return false;
        return place == list.size();
    }
};
}

TEST_F(RowListTest, FollowsALongTableThatOtherStationsChange) {
    fill(4000);
    list.select("goods", {}, {}, "goodno");
    EXPECT_FALSE(list.isComplete());
    ASSERT_TRUE(QTest::qWaitFor([&] { return list.isComplete(); }));
    ASSERT_TRUE(isRight());

    // The fixed seed makes a failing round repeatable.
    QRandomGenerator random(7);
    for (int round = 0; round < 20; ++round) {
        shop.store.write([&] {
            // Each loop runs zero to two times, so a round may only delete, only insert or change
            // nothing. An id may be gone already, and a new key may be a duplicate, which is why
            // isRight sorts by id as well.
            for (int i = random.bounded(3); i > 0; --i)
                shop.store.execute("DELETE FROM goods WHERE id=?", {int(random.bounded(1, 4000))});
            for (int i = random.bounded(3); i > 0; --i)
                shop.store.execute("INSERT INTO goods (goodno) VALUES (?)",
                                   {QString::number(random.bounded(100000))});
        });
        list.reload();
        list.complete();
        ASSERT_TRUE(isRight()) << round;
    }
}

TEST_F(RowListTest, TypingLeadsToTheFirstKeyThatBeginsSo) {
    shop.store.write([&] {
        for (const char *code : {"茶1", "G12", "G11", "B1", "471002", "471001"})
            shop.store.insert("goods", {{"goodno", code}, {"kindno", *code == 'B' ? "other" : "food"}});
    });
    const struct {
        // The first hit is meant in the order of the keys, not of insertion: 4 finds 471001
        // although 471002 was inserted before it. Case doesn't matter, and B1 is not found under a
        // condition that excludes it.
        const char *condition, *typed, *found;
    } cases[] = {{"", "4", "471001"}, {"", "471002", "471002"}, {"", "g", "G11"},
                 {"", "茶", "茶1"},   {"", "G13", nullptr},     {"kindno='food'", "B", nullptr}};
    for (const auto &[condition, typed, found] : cases) {
        list.select("goods", condition, {}, "goodno");
        const QModelIndexList hits =
            list.match(list.index(0, 0), Qt::DisplayRole, typed, 1, Qt::MatchStartsWith);
        // Without a hit both sides are empty: value(0) is an invalid index, and fromUtf8 makes a
        // null string of nullptr.
        EXPECT_EQ(hits.value(0).data().toString(), QString::fromUtf8(found)) << typed;
    }
}

TEST_F(RowListTest, KeysReachRowsThatAreStillToCome) {
    fill(4000);
    const std::unique_ptr<QTableView> view(makeListView(&list));
    // End must reach the last of 4000 rows, which is 3999. For the key 9 the row isn't fixed, so
    // -1 asks only for a code that begins with 9.
    for (const auto &[key, row] : {std::pair(Qt::Key_End, 3999), std::pair(Qt::Key_9, -1)}) {
        list.select("goods", {}, {}, "goodno");
        ASSERT_FALSE(list.isComplete());
        view->selectRow(0);
        QTest::keyClick(view.get(), key);
        const int at = view->currentIndex().row();
        EXPECT_TRUE(row < 0 ? list.row(at)["goodno"].text().startsWith('9') : at == row) << at;
    }
}

TEST_F(RowListTest, ALongListArrivesWhileARecordIsTyped) {
    fill(4000);
    using namespace field;
    RecordWindow window(desk, {.name = "goods",
                               .title = {},
                               .table = "goods",
                               .key = "goodno",
                               .fields = {key("", "goodno"), text("", "goodname")},
                               .list = {{"", "goodno", 10}},
                               .keyMissing = {}});
    // Counting ids from 1, this is the record with the key 4000*7919%100000 = 76000, far down the
    // sorted list.
    const QString code = shop.store.find("goods", "id", 4000)["goodno"].text();
    ASSERT_TRUE(window.goTo(code));
    window.press("editbtn");
    window.form().setValue("goodname", "typed");
    auto &rows = *window.findChild<RowList *>();
    ASSERT_FALSE(rows.isComplete());
    ASSERT_TRUE(QTest::qWaitFor([&] { return rows.isComplete(); }));
    // The arrival of the remaining rows must not load the record into the form again, which would
    // wipe out what was typed.
    EXPECT_EQ(window.form().value("goodname").text(), "typed");
    EXPECT_TRUE(window.findChild<QLabel *>("place")->text().contains("4000"));
    window.press("abortbtn");
    window.press("nextbtn");
    // After the abort the window still stands on the same record, so the next one has a greater
    // key.
    EXPECT_GT(window.record()["goodno"].text(), code);
    EXPECT_EQ(rows.row(rows.find(window.record()["id"].integer()))["goodno"].text(),
              window.record()["goodno"].text());
}

TEST_F(RowListTest, CopyingFromAnEmptyListCopiesNothing) {
    const std::unique_ptr<QTableView> view(makeListView(&list));
    show(*view);
    press(*view, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(list.size(), 0);
}

TEST_F(RowListTest, ANameTakesTheRoomThatOtherColumnsDoNotNeed) {
    RowList wide(shop, {{"商品代號", "goodno", 20}, {"商品名稱", "goodname", 21}, {"單位", "unit", 20}});
    // An even split of 500 pixels would leave about 166 to each column. The two columns with a
    // single character must yield so that the thirteen characters of the name fit.
    shop.add("goods", {{"goodno", "A"}, {"goodname", "阿里山高山烏龍茶禮盒二入裝"}, {"unit", "盒"}});
    const std::unique_ptr<QTableView> view(makeListView(&wide));
    wide.select("goods", {}, {}, "goodno");
    show(*view, {500, 300});
    EXPECT_GE(view->columnWidth(1), view->sizeHintForIndex(wide.index(0, 1)).width());
}

TEST_F(RowListTest, PagesFollowWhatIsSeen) {
    fill(500);
    list.select("goods", {}, {}, "goodno");
    list.complete();
    const std::unique_ptr<QTableView> view(makeListView(&list));
    show(*view);
    view->selectRow(0);
    // Scrolling leaves the current row at 0. A page counted from there would end near the top, so
    // both results show that paging starts from the visible rows.
    view->scrollTo(list.index(300, 0)); // as the wheel does
    scrollPages(view.get(), 1);
    EXPECT_GT(view->currentIndex().row(), 300);
    view->selectRow(0);
    view->scrollTo(list.index(300, 0));
    scrollPages(view.get(), -1);
    EXPECT_GT(view->currentIndex().row(), 250);
}
