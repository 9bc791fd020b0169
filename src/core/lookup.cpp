#include "core/lookup.h"
#include "store/sorted_read.h"
#include <QHash>

Value getfldname(Store &store, std::string_view table, std::string_view field,
                 std::initializer_list<std::pair<std::string_view, Value>> keys) {
    const schema::Table *found = schema::table(table);
    const auto checked = [&](std::string_view name) {
        const schema::Field *known = found ? found->field(name) : nullptr;
        if (!known) throw std::invalid_argument("no field " + std::string(table) + "." + std::string(name));
        return known->name;
    };
    std::string sql = std::string("SELECT ") + checked(field) + " FROM " + found->name;
    Values values;
    for (const auto &[name, value] : keys) {
        sql += std::string(values.empty() ? " WHERE " : " AND ") + checked(name) + "=?";
        values.push_back(value);
    }
    return store.readValue(QString::fromStdString(sql + " LIMIT 1"), values);
}

Row recordOrBlank(Store &store, std::string_view table, std::string_view key, const Value &code) {
    const Row record = code.isBlank() ? Row() : store.find(table, key, code);
    return record ? record : store.blank(table);
}

bool addGoodsFields(Store &store, Rows &rows, const Names &fields, const Going &going,
                    const std::string &prefix) {
    QStringList list;
    Names added;
    for (const std::string &field : fields) {
        list << QString::fromStdString(field);
        added.push_back(prefix + field);
    }
    const QString sql = "SELECT " + list.join(", ") + " FROM goods WHERE goodno = ?";
    addFields(rows, added, going);
    constexpr int readsUnderOneLock = 500, rowsUnderOneLock = 10'000;
    QHash<QString, Row> known;
    for (auto row = rows.begin(); row != rows.end();) {
        const auto end = row + std::min<ptrdiff_t>(rowsUnderOneLock, rows.end() - row);
        store.readTogether([&] {
            for (int reads = 0; row != end && reads < readsUnderOneLock; ++row) {
                const QString code = (*row)["goodno"].text();
                auto goods = known.constFind(code);
                if (goods == known.cend()) {
                    goods = known.insert(code, store.readOne(sql, {code}));
                    ++reads;
                }
                for (int i = 0; *goods && i < goods->size(); ++i) row->set(added[i], goods->at(i));
            }
        });
        if (going && !going(1)) return false;
    }
    return true;
}
