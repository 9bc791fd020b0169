#include "schema/schema.h"
#include <gtest/gtest.h>
#include <set>
#include <sstream>

namespace {
/// The words of a list like "a, b".
std::vector<std::string> words(const std::string &list) {
    std::istringstream stream(list);
    std::vector<std::string> found;
    for (std::string word; std::getline(stream >> std::ws, word, ',');) found.push_back(word);
    return found;
}
}

/// What the shops in use have stored: later versions only add to it.
TEST(Schema, NothingIsLost) {
    size_t fields = 0, indexes = 0, unique = 0;
    for (const auto &table : schema::tables()) {
        fields += table.fields.size();
        indexes += table.indexes.size();
        for (const auto &index : table.indexes) unique += index.unique;
    }
    EXPECT_GE(schema::tables().size(), 37u);
    EXPECT_GE(schema::views().size(), 38u);
    EXPECT_GE(fields, 1128u);
    EXPECT_GE(indexes, 59u);
    EXPECT_EQ(unique, 3u); // another one would refuse data that are stored
}

TEST(Schema, NamesAreUniqueAndFound) {
    for (const auto &table : schema::tables()) {
        EXPECT_EQ(schema::table(table.name), &table) << table.name;
        for (const auto &field : table.fields)
            EXPECT_EQ(table.field(field.name), &field) << table.name << field.name;
        for (const auto &index : table.indexes)
            for (const auto &column : words(index.columns))
                EXPECT_TRUE(table.field(column)) << index.name << column;
    }
    for (const auto &view : schema::views()) {
        EXPECT_EQ(schema::view(view.name), &view) << view.name;
        const auto *table = schema::table(view.table);
        ASSERT_TRUE(table) << view.name;
        for (const char *list : {view.order, view.columns, view.keys})
            for (const auto &column : words(list)) EXPECT_TRUE(table->field(column)) << view.name << column;
    }
    EXPECT_EQ(schema::table("OUTP"), schema::table("outp"));
    EXPECT_EQ(schema::table("outp")->field("TradeNo")->width, 10);
    EXPECT_FALSE(schema::table("outp2"));
}
