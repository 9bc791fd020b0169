#include "trade/customers/addresses.h"
#include "core/messages.h"
#include "store/formats/table_file.h"
#include "store/rows.h"

namespace {
/// Each level has a series of serial numbers: 100001 for the first county, 200001, 300001.
enum Level { County = 1, District, Street };
constexpr int seriesLength = 100'000, highestSerial = 999'999;

int seriesStart(Level level) { return level * seriesLength; }
int seriesEnd(Level level) { return level == Street ? highestSerial : seriesStart(level) + seriesLength - 1; }

QString serialAfter(int last, Level level) {
    if (last >= seriesEnd(level)) throw Refusal("W地址序號已用完");
    return QString::number(last + 1);
}

Level levelBelow(Store &store, const QString &parent) {
    if (parent.isEmpty()) return County;
    const Row row = store.find("addr", "serno", parent);
    return row && row["fatherno"].isBlank() ? District : Street;
}

/// A serial number higher than all others of this level, whatever their parents.
QString freeSerial(Store &store, Level level) {
    const Value highest = store.readValue(
        "SELECT serno FROM addr WHERE serno BETWEEN ? AND ? AND serno GLOB '[0-9][0-9][0-9][0-9][0-9][0-9]' "
        "ORDER BY serno DESC LIMIT 1",
        {QString::number(seriesStart(level)), QString::number(seriesEnd(level))});
    return serialAfter(std::max(highest.text().toInt(), seriesStart(level)), level);
}

/// Now and then reports `done` of `all` as progress between `from` and `to`. Throws a Refusal when the user
/// stops the work.
void report(const Going &going, size_t done, size_t all, double from, double to) {
    if (done % 512 == 0 && going && !going(from + (to - from) * double(done) / double(all)))
        throw Refusal("S已停止,資料未變動");
}

/// Reads the needed text fields of a table file, as the first half of the progress.
Rows readTexts(const QString &path, const Names &needed, const Going &going) {
    TableFile file(path);
    for (const std::string &name : needed)
        if (const schema::Field *field = file.field(name); !field || field->type != schema::Type::Text)
            throw Refusal("W所選擇的匯入檔格式不正確，請確認");
    Rows rows;
    const Row blank = blankRow(needed);
    file.readEach([&](const Row &read) {
        report(going, rows.size(), size_t(file.recordCount()), 0, .5);
        Row &row = rows.emplace_back(blank);
        for (const std::string &name : needed) row.set(name, read[name]);
        return true;
    });
    if (rows.empty()) throw Refusal("W所選擇的匯入檔沒有資料，請確認");
    return rows;
}

const Names addressFields{"serno", "fatherno", "name", "areano", "type", "scoop"};

Rows firstOfEach(const Rows &rows, const Names &keys) {
    Sums firsts(keys, {});
    for (const Row &row : rows) firsts.add(row);
    return firsts.rows();
}

std::vector<schema::Field> interchangeFields() {
    std::vector<schema::Field> fields;
    for (const std::string &name : addressFields) fields.push_back(*schema::tableNamed("addr").field(name));
    fields.push_back({"city", schema::Type::Text, 6, 0});
    return fields;
}
}

Rows addressesBelow(Store &store, const QString &parent) {
    return store.read("SELECT * FROM addr WHERE fatherno=? ORDER BY serno, id", {parent});
}

void saveAddresses(Store &store, const QString &parent, const Rows &rows) {
    store.write([&] {
        const Value type =
            store.readValue("SELECT type FROM addr WHERE fatherno=? ORDER BY serno DESC LIMIT 1", {parent});
        for (const Row &typed : rows) {
            const Row stored = typed["serno"].isBlank() ? Row() : store.find("addr", "serno", typed["serno"]);
            Row row = stored ? stored : store.blank("addr");
            for (const char *field : {"name", "areano", "scoop"}) row.set(field, typed[field]);
            if (stored) {
                store.update("addr", stored, row);
                continue;
            }
            row.set("serno", freeSerial(store, levelBelow(store, parent)));
            row.set("fatherno", parent);
            row.set("type", type.text());
            store.insert("addr", row);
        }
    });
}

void importAddresses(Store &store, const QString &file, const Going &going) {
    const Rows rows = readTexts(file, addressFields, going);
    const schema::Table &table = schema::tableNamed("addr");
    store.write([&] {
        store.execute("DELETE FROM addr");
        for (size_t i = 0; i < rows.size(); ++i) {
            report(going, i, rows.size(), .5, 1);
            store.insert(table, rows[i]);
        }
    });
}

void convertPostCodes(const QString &source, const QString &target, const Going &going) {
    const Rows streets = readTexts(source, {"city", "area", "road", "zipcode", "zip3a", "scoop"}, going);
    Rows districts = firstOfEach(streets, {"city", "area"}), counties = firstOfEach(districts, {"city"});
    sortRows(counties, {"zipcode", "city"});
    sortRows(districts, {"city", "area"});

    Rows tree;
    Names names = addressFields;
    names.push_back("city");
    const auto columns = std::make_shared<const Columns>(names);
    std::map<Level, int> counts;
    const auto add = [&](Level level, const QString &parent, const Row &from, const char *name) {
        const QString serial = serialAfter(seriesStart(level) + counts[level]++, level);
        const bool street = level == Street;
        const QString range = street ? from["scoop"].text().remove(u'　').trimmed() : QString();
        tree.emplace_back(columns,
                          QList<Value>{serial, parent, from[name], from[street ? "zipcode" : "zip3a"],
                                       street ? "1" : "0", range, from["city"]});
        return serial;
    };
    std::map<QString, QString> countySerials;
    std::map<std::pair<QString, QString>, QString> districtSerials;
    for (const Row &row : counties) countySerials[row["city"].text()] = add(County, {}, row, "city");
    for (const Row &row : districts) {
        const QString city = row["city"].text();
        districtSerials[{city, row["area"].text()}] = add(District, countySerials.at(city), row, "area");
    }
    for (size_t i = 0; i < streets.size(); ++i) {
        report(going, i, streets.size(), .5, .8);
        const Row &row = streets[i];
        add(Street, districtSerials.at({row["city"].text(), row["area"].text()}), row, "road");
    }
    writeTableFile(target, interchangeFields(), tree);
}
