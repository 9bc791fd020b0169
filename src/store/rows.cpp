/*
 * Changes the columns of rows in memory, sorts them and adds them up. Adding and removing fields
 * both work out a new list of names and leave it to reshape() to rebuild each row. Places of
 * columns are looked up in the first row and used for all, so the rows of one call must have the
 * same columns. Work on many rows reports through `going` when the caller gives one, and Sums
 * takes its rows one by one, so they needn't be in memory together.
 */
#include "store/rows.h"
#include "base/big5.h"
#include "store/sorted_read.h"
#include <algorithm>
#include <numeric>

namespace {
Names namesOf(const Row &row) {
    Names names;
    for (int i = 0; i < row.size(); ++i) names.push_back(row.name(i));
    return names;
}

/// Called for each of very many rows, it reports now and then.
void keepAlive(const Going &going, size_t &done) {
    if (++done % 10'000 == 0 && going) going(1);
}

/// The same rows under other columns. What they lack is blank.
void reshape(Rows &rows, Names names, const Going &going = {}) {
    const Row blank = blankRow(std::move(names));
    std::vector<int> sources;
    // For each new column its place in the old rows, or -1 where they have none. Looked up once,
    // not for every row.
    for (int i = 0; i < blank.size(); ++i) sources.push_back(rows.front().find(blank.name(i)));
    size_t done = 0;
    for (Row &row : rows) {
        // The copy shares the names of `blank`, so all rows end up with one Columns.
        Row shaped = blank;
        for (int i = 0; i < blank.size(); ++i)
            if (sources[i] >= 0) shaped.set(i, row.at(sources[i]));
        row = std::move(shaped);
        keepAlive(going, done);
    }
}

bool isNumber(const Value &value) {
    return value.kind() == Value::Kind::Number || value.kind() == Value::Kind::Integer;
}

int compare(const Value &a, const Value &b) {
    // One number is enough to compare both as numbers, so a text beside it is read as a Decimal.
    if (isNumber(a) || isNumber(b)) return (a.number() > b.number()) - (a.number() < b.number());
    const QString first = a.text(), second = b.text();
    const auto [x, y] = std::ranges::mismatch(first, second);
    // One text is the beginning of the other, or they are equal: the shorter comes first, "AB"
    // before "ABC" with 2 - 3 = -1.
    if (x == first.end() || y == second.end()) return int(first.size() - second.size());
    // Where the first difference is between two ASCII characters, their codes decide: "AB" and
    // "AC" give 66 - 67 = -1. Only other differences need the costlier Big5 order.
    if (x->unicode() < 128 && y->unicode() < 128) return x->unicode() - y->unicode();
    return big5::compare(first, second);
}
}

Row blankRow(Names names) { return Row(std::make_shared<const Columns>(std::move(names))); }

// The row comes by value, so the caller's keeps its contents while both share the names.
Row blankLike(Row row) {
    for (int i = 0; i < row.size(); ++i) row.set(i, Value());
    return row;
}

Row joined(const Row &first, const Row &second) {
    Names names = namesOf(first);
    for (int i = 0; i < second.size(); ++i)
        if (!first.has(second.name(i))) names.push_back(second.name(i));
    Row both = blankRow(std::move(names));
    // The names of `first` were put in front in their order, so its places still fit. The rest are
    // found in `second` by name.
    for (int i = 0; i < both.size(); ++i) both.set(i, i < first.size() ? first.at(i) : second[both.name(i)]);
    return both;
}

void addFields(Rows &rows, const Names &names) { addFields(rows, names, {}); }

void addFields(Rows &rows, const Names &names, const Going &going) {
    if (rows.empty()) return;
    Names all = namesOf(rows.front());
    // A field that is there already is passed over and keeps its values.
    for (const std::string &name : names)
        if (!rows.front().has(name)) all.push_back(name);
    reshape(rows, std::move(all), going);
}

void removeFields(Rows &rows, const Names &names) {
    if (rows.empty()) return;
    Names left = namesOf(rows.front());
    // When none of the names was there, nothing is erased and the rows needn't be rebuilt.
    if (std::erase_if(left, [&](const std::string &name) { return std::ranges::count(names, name) > 0; }))
        reshape(rows, std::move(left));
}

void blankRepeats(Rows &rows, std::string_view key, const Names &fields) {
    blankRepeats(rows, key, fields, {});
}

void blankRepeats(Rows &rows, std::string_view key, const Names &fields, const Going &going) {
    if (rows.empty()) return;
    const auto placeOf = [&](std::string_view name) {
        rows.front()[name]; // throws for a wrong one
        return rows.front().find(name);
    };
    const int keyAt = placeOf(key);
    std::vector<int> places;
    for (const std::string &field : fields) places.push_back(placeOf(field));
    size_t done = 0;
    // Goes from the last row up to the second, so that each row is compared with one that still
    // has its key, even when `key` is among `fields`. With the keys A, A, A a way downwards would
    // blank the second row and then find the third different from it.
    for (size_t at = rows.size(); at-- > 1;) {
        if (rows[at].at(keyAt) == rows[at - 1].at(keyAt))
            for (const int place : places) rows[at].set(place, {});
        keepAlive(going, done);
    }
}

Decimal sumOf(const Rows &rows, std::string_view field) {
    Decimal sum;
    for (const Row &row : rows) sum += row[field].number();
    return sum;
}

void sortRows(Rows &rows, const Names &fields) { sortRows(rows, fields, {}); }

void sortRows(Rows &rows, const Names &fields, const Going &going) {
    // The values are looked up once for each row, not at every comparison.
    std::vector<bool> falling;
    // All keys lie in one list, row after row: with 2 fields, those of row 3 are at 6 and 7.
    std::vector<Value> keys;
    keys.reserve(rows.size() * fields.size());
    for (const std::string &field : fields) falling.push_back(field.starts_with('-'));
    size_t done = 0;
    for (const Row &row : rows) {
        // falling[i] serves as a 0 or 1 for substr, so "-gamount" is looked up as "gamount". An
        // unknown field throws here, while the rows are still untouched.
        for (size_t i = 0; i < fields.size(); ++i)
            keys.push_back(row[std::string_view(fields[i]).substr(falling[i])]);
        keepAlive(going, done);
    }

    // Only these numbers are sorted. The rows themselves are moved once, at the end.
    std::vector<size_t> places(rows.size());
    std::iota(places.begin(), places.end(), 0);
    qint64 compared = 0;
    std::ranges::stable_sort(places, [&](size_t a, size_t b) {
        if (going && ++compared % 100'000 == 0) going(1);
        for (size_t i = 0; i < fields.size(); ++i)
            if (const int order = compare(keys[a * fields.size() + i], keys[b * fields.size() + i]))
                return falling[i] ? order > 0 : order < 0;
        // Rows that agree in all fields must give false both ways round. The stable sort then
        // leaves them in their order, in falling fields too.
        return false;
    });
    Rows sorted;
    sorted.reserve(rows.size());
    for (const size_t place : places) sorted.push_back(std::move(rows[place]));
    rows = std::move(sorted);
}

void Sums::add(const Row &row) {
    QString key;
    // The zero character ends each part, so that "ab", "c" and "a", "bc" stay different keys.
    for (const std::string &name : m_keys) key += row[name].text() + QChar(0);
    const auto found = m_places.constFind(key);
    if (found == m_places.constEnd()) {
        // The place is kept rather than a pointer, since m_rows may move its rows when it grows.
        // The size before the insertion is the place the new row gets.
        m_places.insert(key, m_rows.size());
        m_rows.push_back(row);
        return;
    }
    Row &sum = m_rows[*found];
    for (const std::string &name : m_summed) {
        const Value &before = sum[name], &more = row[name];
        // Two counts stay a count: 2 and 3 give the integer 5. As soon as one of them is no
        // integer, the sum is a Decimal.
        const bool counts = before.kind() == Value::Kind::Integer && more.kind() == Value::Kind::Integer;
        // `before` refers into the row that is being changed, so the sum is complete before set()
        // replaces it.
        sum.set(name,
                counts ? Value(before.integer() + more.integer()) : Value(before.number() + more.number()));
    }
}
