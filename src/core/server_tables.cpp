#include "core/server_tables.h"
#include "base/text.h"
#include "core/server_calls.h"
#include "core/twin.h"
#include <algorithm>
#include <list>
#include <sqlite3.h>

// Each twin is a virtual table of SQLite in the connection's temporary database, where it hides the table of
// its name. Column 0 is the record number, the fields follow.

struct ShopOnServer::Twins {
    Shop &local;
    std::list<Twin> all = {};

    void send() {
        const bool marking = std::ranges::any_of(all, &Twin::marksOne);
        saveOnServer(local, [&](Server &server) {
            for (Twin &twin : all) twin.send(server, marking);
        });
        for (Twin &twin : all) twin.forget();
    }
};

namespace {
struct Table : sqlite3_vtab {
    ShopOnServer::Twins &twins;
    Twin &twin;
};

struct Cursor : sqlite3_vtab_cursor {
    std::vector<Twin::Found> found;
    size_t at = 0;
};

/// How a statement gets at its rows. From ByField on, the plan also holds the number of the field.
enum Plan { Whole, Upwards, Downwards, ByNumber, ByField };

Table &tableOf(sqlite3_vtab *table) { return *static_cast<Table *>(table); }
Cursor &cursorOf(sqlite3_vtab_cursor *cursor) { return *static_cast<Cursor *>(cursor); }

/// No exception may pass through SQLite.
int guarded(sqlite3_vtab *table, const std::function<void(Twin &)> &steps) try {
    steps(tableOf(table).twin);
    return SQLITE_OK;
} catch (const std::exception &problem) {
    sqlite3_free(table->zErrMsg);
    table->zErrMsg = sqlite3_mprintf("%s", problem.what());
    return SQLITE_PROTOCOL;
}

Value valueOf(const schema::Field &field, sqlite3_value *value) {
    if (field.type == schema::Type::Number) return Decimal::fromUnits(sqlite3_value_int64(value));
    if (field.type == schema::Type::Integer) return qint64(sqlite3_value_int64(value));
    const QString text = QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_value_text(value)));
    return field.type == schema::Type::Date ? Value::storedDate(text) : Value(text);
}

int connect(sqlite3 *db, void *all, int, const char *const *arguments, sqlite3_vtab **made, char **) {
    auto &twins = *static_cast<ShopOnServer::Twins *>(all);
    Twin &twin = *std::ranges::find_if(
        twins.all, [&](const Twin &each) { return each.described.table == arguments[2]; });
    std::string columns = "id INTEGER";
    for (const schema::Field &field : twin.table.fields) {
        const bool numeric = field.type == schema::Type::Number || field.type == schema::Type::Integer;
        columns += std::string(",") + field.name + (numeric ? " INTEGER" : " TEXT COLLATE BIG5");
    }
    const int result = sqlite3_declare_vtab(db, ("CREATE TABLE x(" + columns + ')').c_str());
    if (result == SQLITE_OK) *made = new Table{{}, twins, twin};
    return result;
}

/// Whether a statement wants its rows by the first key, and then perhaps by record number.
bool ordersByKey(const Twin &twin, const sqlite3_index_info &asked) {
    if (asked.nOrderBy < 1 || asked.nOrderBy > 2 || asked.aOrderBy[0].iColumn < 1) return false;
    const schema::Field &field = twin.table.fields[asked.aOrderBy[0].iColumn - 1];
    if (field.name != twin.described.keys[0] || field.type != schema::Type::Text) return false;
    return asked.nOrderBy == 1 ||
           (asked.aOrderBy[1].iColumn == 0 && asked.aOrderBy[1].desc == asked.aOrderBy[0].desc);
}

/// The server is asked one equality at most. SQLite tests all conditions again on what comes back.
int plan(sqlite3_vtab *table, sqlite3_index_info *asked) {
    int best = -1;
    for (int i = 0; i < asked->nConstraint; ++i) {
        const auto &test = asked->aConstraint[i];
        if (test.usable && test.op == SQLITE_INDEX_CONSTRAINT_EQ && (best < 0 || test.iColumn < 1)) best = i;
    }
    asked->estimatedCost = best < 0 ? 1e6 : 10;
    if (best >= 0) {
        asked->aConstraintUsage[best].argvIndex = 1;
        asked->idxNum = ByNumber + std::max(0, asked->aConstraint[best].iColumn);
    } else if (ordersByKey(tableOf(table).twin, *asked)) {
        asked->idxNum = asked->aOrderBy[0].desc ? Downwards : Upwards;
        asked->orderByConsumed = 1;
    }
    return SQLITE_OK;
}

int start(sqlite3_vtab_cursor *opened, int plan, const char *, int, sqlite3_value **values) {
    return guarded(opened->pVtab, [&](Twin &twin) {
        Cursor &cursor = cursorOf(opened);
        cursor.at = 0;
        cursor.found.clear();
        if (plan >= ByField) {
            const schema::Field &field = twin.table.fields[plan - ByField];
            cursor.found = twin.find(field.name, valueOf(field, values[0]));
        } else if (plan == ByNumber) {
            const qint64 id = sqlite3_value_int64(values[0]);
            if (const Row row = twin.row(id)) cursor.found.push_back({id, row});
        } else {
            cursor.found = plan == Whole ? twin.find(nullptr, {}) : twin.listed();
            if (plan == Downwards) std::ranges::reverse(cursor.found);
        }
    });
}

int column(sqlite3_vtab_cursor *opened, sqlite3_context *result, int place) {
    return guarded(opened->pVtab, [&](Twin &twin) {
        auto &[id, row] = cursorOf(opened).found[cursorOf(opened).at];
        if (place == 0) return sqlite3_result_int64(result, id);
        const schema::Field &field = twin.table.fields[place - 1];
        const bool isKey = field.name == twin.described.keys[0];
        if (!row && !isKey) row = twin.row(id);
        const Value value = isKey && !row ? twin.firstKey(id) : row ? row[field.name] : Value();
        if (field.type == schema::Type::Number) return sqlite3_result_int64(result, value.number().inUnits());
        if (field.type == schema::Type::Integer) return sqlite3_result_int64(result, value.integer());
        sqlite3_result_text(result, value.text().toUtf8().constData(), -1, SQLITE_TRANSIENT);
    });
}

/// The first value is the number of the record that changes; the columns begin with the third.
int update(sqlite3_vtab *table, int count, sqlite3_value **values, sqlite3_int64 *inserted) {
    return guarded(table, [&](Twin &twin) {
        Row row = count > 1 ? tableOf(table).twins.local.store.blank(twin.table.name) : Row();
        for (int i = 0; i < row.size(); ++i) row.set(i, valueOf(twin.table.fields[i], values[i + 3]));
        if (sqlite3_value_type(values[0]) == SQLITE_NULL)
            *inserted = twin.insert(row);
        else
            twin.change(sqlite3_value_int64(values[0]), row);
    });
}

const sqlite3_module twinModule = [] {
    sqlite3_module module{};
    module.iVersion = 1;
    module.xCreate = module.xConnect = connect;
    module.xBestIndex = plan;
    module.xDisconnect = module.xDestroy = [](sqlite3_vtab *table) {
        delete &tableOf(table);
        return SQLITE_OK;
    };
    module.xOpen = [](sqlite3_vtab *, sqlite3_vtab_cursor **opened) {
        *opened = new Cursor{};
        return SQLITE_OK;
    };
    module.xClose = [](sqlite3_vtab_cursor *cursor) {
        delete &cursorOf(cursor);
        return SQLITE_OK;
    };
    module.xFilter = start;
    module.xNext = [](sqlite3_vtab_cursor *cursor) {
        ++cursorOf(cursor).at;
        return SQLITE_OK;
    };
    module.xEof = [](sqlite3_vtab_cursor *cursor) {
        return int(cursorOf(cursor).at >= cursorOf(cursor).found.size());
    };
    module.xColumn = column;
    module.xRowid = [](sqlite3_vtab_cursor *cursor, sqlite3_int64 *id) {
        *id = cursorOf(cursor).found[cursorOf(cursor).at].id;
        return SQLITE_OK;
    };
    module.xUpdate = update;
    module.xBegin = [](sqlite3_vtab *) { return SQLITE_OK; };
    module.xSync = [](sqlite3_vtab *table) {
        return guarded(table, [&](Twin &twin) {
            if (twin.isChanged()) tableOf(table).twins.send();
        });
    };
    module.xRollback = [](sqlite3_vtab *table) { return guarded(table, &Twin::forget); };
    return module;
}();
}

ShopOnServer::ShopOnServer(Shop &local, const std::vector<ServerTable> &tables)
    : m_twins(new Twins{local})
    , m_store(local.store.file())
    , shop{local.folder, m_store,   local.settings, local.session, local.messages,
           local.clock,  local.log, local.devices,  local.presence} {
    sqlite3_create_module(m_store.handle(), "twin", &twinModule, m_twins.get());
    for (const ServerTable &table : tables) {
        try {
            m_twins->all.emplace_back(local, table);
        } catch (const DeviceError &) {
            throw Refusal(
                text("W通道無法建立,請重新進入", "WThe connection can not be established, please re-enter"));
        }
        m_store.read(QString::fromStdString("CREATE VIRTUAL TABLE temp." + table.table + " USING twin"));
    }
}

ShopOnServer::~ShopOnServer() = default;

bool serverFailed(const StoreError &error) { return error.code == SQLITE_PROTOCOL; }
