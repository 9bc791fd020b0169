/*
 * Guards the layout of the database against changes that would harm stored data. Shops are built
 * from the field lists under files/, filled, and opened again with the current schema, and every
 * value has to come back as it was written. The lists in turn have to name every field of the
 * schema. The other test checks that lookups by name lead back to the same entry, and that indexes
 * and views use only fields that exist.
 */
#include "schema/schema.h"
#include "store/store.h"
#include "support/source_file.h"
#include <deque>
#include <gtest/gtest.h>
#include <regex>
#include <set>
#include <sstream>

namespace {
/// The words of a list like "a, b".
std::vector<std::string> words(const std::string &list) {
    // std::ws skips the blank after a comma; without it "a, b" would give " b", which matches no
    // field. An empty list gives no words.
    std::istringstream stream(list);
    std::vector<std::string> found;
    for (std::string word; std::getline(stream >> std::ws, word, ',');) found.push_back(word);
    return found;
}

/// Opens a shop that has only the listed fields, and looks whether their data is still whole. Adds the fields
/// to `listed`, as "goods.goodno".
void openShopWith(const QString &listFile, std::set<std::string> &listed) {
    QFile list(sourceFile(listFile));
    // A failed ASSERT leaves only this function. The test that called it goes on, with the fields
    // put into `listed` so far.
    ASSERT_TRUE(list.open(QIODevice::ReadOnly));
    // The tables below are given c_str() pointers into these strings. A deque doesn't move its
    // elements when it grows at the end, while a vector would, and short strings would take their
    // characters with them. It also has to outlive `first`.
    std::deque<std::string> names;
    const auto kept = [&](const QString &name) { return names.emplace_back(name.toStdString()).c_str(); };
    std::vector<schema::Table> first;
    Rows widest; // for each table
    for (const QString &line : QString(list.readAll()).split('\n', Qt::SkipEmptyParts)) {
        QStringList words = line.split(' ');
        schema::Table &table = first.emplace_back(schema::Table{"ST", kept(words.takeFirst()), {}});
        std::vector<std::string> columns;
        QList<Value> values;
        for (const QString &word : words) {
            const QString form = word.section(':', 1);
            // The position of the letter in "CNIDM" is the number of the type, so these letters,
            // the enum schema::Type and the array `value` below must keep the same order.
            const auto type = schema::Type(QString("CNIDM").indexOf(form[0]));
            const int width = form.mid(1).section('.', 0, 0).toInt(), decimals = form.section('.', 1).toInt();
            // The longest number that fits, with at most 12 digits before the point. For N14.4 the
            // point and the decimals take 5 of the 14 places, which leaves 9: 777777777.7777.
            const QString digits = QString(std::min(12, width - (decimals > 0 ? decimals + 1 : 0)), '7');
            const Value value[] = {QString(width, 'w'), Decimal::from(digits + '.' + QString(decimals, '7')),
                                   7, QDate(2026, 2, 28), QString(300, u'註')};
            table.fields.push_back({kept(word.section(':', 0, 0)), type, width, decimals});
            columns.emplace_back(table.fields.back().name);
            values << value[int(type)];
        }
        widest.emplace_back(std::make_shared<Columns>(columns), values);
    }
    QTemporaryDir folder;
    {
        // The inner block closes the old store before the file is opened again. The second Store
        // gets no table list and so works with the current schema.
        Store old(folder.filePath("shop.db"), first);
        old.write([&] {
            for (size_t i = 0; i < first.size(); ++i) old.insert(first[i], widest[i]);
        });
    }
    Store store(folder.filePath("shop.db"));
    for (size_t i = 0; i < first.size(); ++i) {
        const Row row = store.readOne(QString("SELECT * FROM ") + first[i].name);
        for (const schema::Field &field : first[i].fields) {
            const std::string name = std::string(first[i].name) + '.' + field.name;
            listed.insert(name);
            const schema::Field *today = schema::tableNamed(first[i].name).field(field.name);
            ASSERT_TRUE(today) << name << " is gone, and shops have data in it";
            // The stored value is fitted to the field as it is now and compared with what was
            // written. As the values fill their fields, a field made narrower shows up here.
            EXPECT_EQ(Store::fitted(*today, row[field.name]), widest[i][field.name])
                << name << " has changed, and what shops have stored in it would be read wrong or cut";
        }
    }
}
}

/// The lists hold each table with its fields as shops have stored them: "goods goodno:C20 listprice:N14.4
/// ...". A new field goes into later_fields.txt; what stands there never changes.
TEST(Schema, ShopsOfEarlierVersionsOpenWithTheirDataWhole) {
    std::set<std::string> listed;
    openShopWith("tests/schema/files/first_version.txt", listed);
    openShopWith("tests/schema/files/later_fields.txt", listed);
    // The reverse check: a field that stands in neither list fails, and the message names the line
    // to add.
    for (const auto &table : schema::tables())
        for (const auto &field : table.fields)
            EXPECT_TRUE(listed.contains(std::string(table.name) + '.' + field.name))
                << "add " << table.name << '.' << field.name << " to tests/schema/files/later_fields.txt";
    int unique = 0;
    for (const auto &table : schema::tables())
        for (const auto &index : table.indexes) unique += index.unique;
    EXPECT_EQ(unique, 3) << "another unique index would refuse what shops have stored";
}

TEST(Schema, NamesAreUniqueAndFound) {
    for (const auto &table : schema::tables()) {
        // Addresses are compared, not names. Of two tables with the same name the lookup can
        // return only one, so the other would fail here.
        EXPECT_EQ(schema::table(table.name), &table) << table.name;
        for (const auto &field : table.fields)
            EXPECT_EQ(table.field(field.name), &field) << table.name << field.name;
        // An index may use the first four characters of a field. The pattern turns substr(x,1,4)
        // into x first, because words() would otherwise split it at its commas.
        for (const auto &index : table.indexes)
            for (const auto &column :
                 words(std::regex_replace(index.columns, std::regex(R"(substr\((\w+),1,4\))"), "$1")))
                EXPECT_TRUE(table.field(column)) << index.name << column;
    }
    for (const auto &view : schema::views()) {
        EXPECT_EQ(schema::view(view.name), &view) << view.name;
        const auto *table = schema::table(view.table);
        ASSERT_TRUE(table) << view.name;
        for (const char *list : {view.order, view.columns, view.keys})
            for (const auto &column : words(list)) EXPECT_TRUE(table->field(column)) << view.name << column;
    }
    // Lookups of tables and fields ignore case, and an unknown table gives a null result.
    EXPECT_EQ(schema::table("OUTP"), schema::table("outp"));
    EXPECT_EQ(schema::table("outp")->field("TradeNo")->width, 10);
    EXPECT_FALSE(schema::table("outp2"));
}
