/*
 * Checks in memory, without a store, how rows are summed by key, sorted by several fields, and
 * given or stripped of fields.
 */
#include "store/rows.h"
#include <gtest/gtest.h>

TEST(Rows, AreSummedByKeyAndSorted) {
    Sums sums({"kind", "code"}, {"amount", "lines"});
    for (const auto &[kind, code, amount] :
         {std::tuple{"乙", "1", 9}, {"一", "12", 30}, {"一1", "2", 100}, {"乙", "1", 21}})
        sums.add({{"kind", kind}, {"code", code}, {"amount", Decimal(amount)}, {"lines", 1}});
    Rows rows = sums.rows();
    // The leading minus puts larger amounts first. 一 and 乙 both come to 30, the latter as 9 + 21,
    // so kind decides between them.
    sortRows(rows, {"-amount", "kind"});
    QStringList told;
    for (const Row &row : rows)
        told << row["kind"].text() + ' ' + row["amount"].text() + ' ' + row["lines"].text();
    EXPECT_EQ(told.join(','), "一1 100 1,一 30 1,乙 30 2");
    EXPECT_EQ(sumOf(rows, "amount"), Decimal(160));
}

TEST(Rows, GainAndLoseFields) {
    Rows rows{{{"id", 7}, {"cost", 5}, {"price", 8}}};
    addFields(rows, {"price", "profit"});
    removeFields(rows, {"cost", "unknown"});
    EXPECT_EQ(rows[0], (Row{{"id", 7}, {"price", 8}, {"profit", Value()}}));
}
