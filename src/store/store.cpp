#include "store/store.h"
#include "base/big5.h"
#include "base/text.h"
#include "store/functions.h"
#include "store/units.h"
#include <QRandomGenerator>
#include <QThread>
#include <algorithm>
#include <array>
#include <cerrno>
#include <cmath>
#include <sqlite3.h>

namespace {
QString explained(int code) {
    switch (code & 0xFF) {
    case SQLITE_FULL: return text("磁碟空間已滿,請先清出空間", "The disk is full, please make room");
    case SQLITE_CANTOPEN:
    case SQLITE_READONLY:
        return text("資料無法寫入,請檢查資料夾權限",
                    "The data can't be written, please check the folder's permissions");
    case SQLITE_IOERR:
        return text("磁碟讀寫失敗,請檢查磁碟", "Reading or writing failed, please check the disk");
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
        return text("資料檔已損壞,請由備份還原", "The data are damaged, please restore a backup");
    case SQLITE_CONSTRAINT:
        return text("資料重複或不完整,請檢查", "The data are there already or incomplete");
    case SQLITE_PROTOCOL: // of a table that lies on a server
        return text("通道無法建立,請重新進入", "The connection can not be established, please re-enter");
    default: return text("資料庫無法完成此動作", "The database couldn't do it");
    }
}

StoreError lastError(sqlite3 *db, const QString &where) {
    int code = sqlite3_extended_errcode(db);
    // A quota or the largest size of a file is a full disk to its user.
    int cause = 0;
    sqlite3_file_control(db, "main", SQLITE_FCNTL_LAST_ERRNO, &cause);
    bool full = cause == EFBIG;
#ifdef EDQUOT
    full = full || cause == EDQUOT;
#endif
    if (code == SQLITE_IOERR_WRITE && full) code = SQLITE_FULL;
    return StoreError(code, QString::fromUtf8(sqlite3_errmsg(db)) + ": " + where);
}
}

StoreError::StoreError(int code, const QString &text)
    : std::runtime_error((explained(code) + '\n' + text).toStdString())
    , code(code) {}
bool StoreError::malformed() const { return code == SQLITE_ERROR || code == SQLITE_MISUSE; }
QString StoreError::words() const { return explained(code); }
bool StoreError::duplicate() const { return code == SQLITE_CONSTRAINT_UNIQUE; }

struct Store::Statement {
    sqlite3_stmt *handle = nullptr;
    std::shared_ptr<const Columns> columns;
    std::vector<Value::Kind> kinds;
    std::map<int, schema::Type> numeric; ///< parameters that belong to a numeric field
    bool plain = false;                  ///< calculated columns are ordinary numbers

    ~Statement() { sqlite3_finalize(handle); }

    /// Names and kinds of the result. A column taken straight from a table has the kind of its field.
    void describe() {
        const int count = sqlite3_column_count(handle);
        std::vector<std::string> names;
        kinds.clear();
        for (int i = 0; i < count; ++i) {
            names.emplace_back(sqlite3_column_name(handle, i));
            const char *origin = sqlite3_column_origin_name(handle, i);
            const schema::Table *table =
                origin ? schema::table(sqlite3_column_table_name(handle, i)) : nullptr;
            const schema::Field *field = table ? table->field(origin) : nullptr;
            const bool whole = plain || (origin && !qstrcmp(origin, "id"));
            kinds.push_back(declares(names.back(), ":count")    ? Value::Kind::Integer
                            : declares(names.back(), ":amount") ? Value::Kind::Number
                            : field                             ? kindOf(field->type)
                            : whole                             ? Value::Kind::Integer
                                                                : Value::Kind::Undeclared);
        }
        columns = std::make_shared<Columns>(std::move(names));
    }

    /// Takes the declaration off a column's name.
    static bool declares(std::string &name, std::string_view ending) {
        if (!name.ends_with(ending)) return false;
        name.resize(name.size() - ending.size());
        return true;
    }

    static Value::Kind kindOf(schema::Type type) {
        switch (type) {
        case schema::Type::Number: return Value::Kind::Number;
        case schema::Type::Integer: return Value::Kind::Integer;
        case schema::Type::Date: return Value::Kind::Date;
        default: return Value::Kind::Text;
        }
    }

    Value value(int at) const {
        switch (sqlite3_column_type(handle, at)) {
        case SQLITE_NULL: return {};
        case SQLITE_INTEGER: {
            const qint64 number = sqlite3_column_int64(handle, at);
            if (kinds[at] == Value::Kind::Number) return Decimal::fromUnits(number);
            return kinds[at] == Value::Kind::Integer ? Value(number) : Value::undeclared(number);
        }
        default: {
            const bool fraction = sqlite3_column_type(handle, at) == SQLITE_FLOAT;
            const auto *text = reinterpret_cast<const char *>(sqlite3_column_text(handle, at));
            const QString string = QString::fromUtf8(text, sqlite3_column_bytes(handle, at));
            // avg(), total() and a product beyond 64 bits give Decimal units with a fraction.
            if (fraction && kinds[at] == Value::Kind::Number)
                return Decimal::fromUnits(std::llround(sqlite3_column_double(handle, at)));
            if (fraction && kinds[at] == Value::Kind::Undeclared)
                return Value::undeclared(std::llround(sqlite3_column_double(handle, at)));
            if (const auto number = fraction ? Decimal::parse(string) : std::nullopt) return *number;
            return kinds[at] == Value::Kind::Date ? Value::storedDate(string) : Value(string);
        }
        }
    }

    Row row() const {
        QList<Value> values;
        values.reserve(kinds.size());
        for (int i = 0; i < int(kinds.size()); ++i) values.push_back(value(i));
        return Row(columns, std::move(values));
    }
};

namespace {
/// Another station writes: short naps of uneven length, without end, give each its turn.
int nap(void *, int) {
    QThread::usleep(500 + QRandomGenerator::global()->bounded(2000));
    return 1;
}

/// Ends a statement whichever way its reader leaves, so that it holds no lock.
struct Finish {
    sqlite3_stmt *handle;
    ~Finish() {
        sqlite3_reset(handle);
        sqlite3_clear_bindings(handle);
    }
};

void bindOne(sqlite3_stmt *statement, int place, const Value &value) {
    if (value.kind() == Value::Kind::Number) {
        sqlite3_bind_int64(statement, place, value.number().inUnits());
    } else if (value.kind() > Value::Kind::Number) {
        sqlite3_bind_int64(statement, place, value.asResult().integer());
    } else if (const QString text = value.text(); text.isEmpty()) {
        sqlite3_bind_text(statement, place, "", 0, SQLITE_STATIC); // never null: that would be no text at all
    } else {
        const QByteArray bytes = text.toUtf8();
        sqlite3_bind_text(statement, place, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
    }
}

constexpr auto powersOfTen = [] {
    std::array<qint64, 19> powers{1};
    for (size_t i = 1; i < powers.size(); ++i) powers[i] = powers[i - 1] * 10;
    return powers;
}();

QString listOf(const std::vector<schema::Field> &fields, const char *format) {
    QStringList names;
    for (const schema::Field &field : fields) names << QString::fromLatin1(format).arg(field.name);
    return names.join(u',');
}

QString sqlType(const schema::Field &field) {
    switch (field.type) {
    case schema::Type::Number:
    case schema::Type::Integer: return "INTEGER NOT NULL DEFAULT 0";
    case schema::Type::Date: return "TEXT NOT NULL DEFAULT ''";
    default: return "TEXT NOT NULL DEFAULT '' COLLATE BIG5";
    }
}

/// Changes whenever a table, field or index is added, so that a start needn't compare them all. The same on
/// every machine, which qHash() isn't.
int versionOf(std::span<const schema::Table> tables) {
    quint64 hash = 1;
    const auto add = [&](const char *text) { hash = hash * 31 + schema::NameHash()(text); };
    for (const schema::Table &table : tables) {
        add(table.name);
        for (const schema::Field &field : table.fields) add(field.name);
        for (const schema::Index &index : table.indexes) {
            add(index.columns);
            add(index.where);
        }
    }
    return int(hash & 0x7FFFFFFF);
}
}

Store::Store(const QString &file, std::span<const schema::Table> tables) : m_file(file), m_tables(tables) {
    const int opened =
        sqlite3_open_v2(file.toUtf8(), &m_db, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    // A file without write access opens too, for reading: the first sale would find out.
    if (opened != SQLITE_OK || sqlite3_db_readonly(m_db, "main")) {
        const StoreError error(opened ? opened : SQLITE_READONLY, file);
        sqlite3_close(m_db);
        throw error;
    }
    sqlite3_extended_result_codes(m_db, 1);
    sqlite3_busy_handler(m_db, nap, nullptr);
    // A misspelt "column" is an error, not a text.
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
    addFunctions(m_db);
    try {
        read("PRAGMA journal_mode=TRUNCATE");
        read("PRAGMA synchronous=FULL");
        read("PRAGMA cache_size=-32000");
        build();
    } catch (...) {
        m_statements.clear();
        sqlite3_close(m_db);
        throw;
    }
}

Store::~Store() {
    m_statements.clear();
    sqlite3_close(m_db);
}

void Store::build() {
    const int version = versionOf(m_tables);
    if (readValue("PRAGMA user_version").integer() == version) return;
    write([&] {
        for (const schema::Table &table : m_tables) {
            const Rows present = read(QString("PRAGMA main.table_info(%1)").arg(table.name));
            if (present.empty()) {
                QStringList columns{"id INTEGER PRIMARY KEY AUTOINCREMENT"};
                for (const schema::Field &field : table.fields)
                    columns << field.name + (' ' + sqlType(field));
                execute(QString("CREATE TABLE %1 (%2) STRICT").arg(table.name, columns.join(", ")));
            }
            for (const schema::Field &field : table.fields) {
                const auto same = [&](const Row &row) { return row["name"].text() == field.name; };
                if (!present.empty() && std::ranges::none_of(present, same))
                    execute(QString("ALTER TABLE %1 ADD COLUMN %2 %3")
                                .arg(table.name, field.name, sqlType(field)));
            }
            for (const schema::Index &index : table.indexes)
                execute(QString("CREATE %1 INDEX IF NOT EXISTS %2_%3 ON %2 (%4) %5")
                            .arg(index.unique ? "UNIQUE" : "", table.name, index.name, index.columns,
                                 *index.where ? QString("WHERE ") + index.where : QString()));
        }
        execute(QString("PRAGMA user_version=%1").arg(version));
    });
    m_statements.clear();
}

Store::Statement &Store::prepare(const QString &sql) {
    if (auto found = m_statements.find(sql); found != m_statements.end()) {
        if (!sqlite3_stmt_busy(found->second->handle)) return *found->second;
        throw std::logic_error("statement still being read: " + sql.toStdString());
    }
    if (m_statements.size() >= 300)
        std::erase_if(m_statements,
                      [](const auto &entry) { return !sqlite3_stmt_busy(entry.second->handle); });
    return *(m_statements[sql] = compile(sql, sql.startsWith("PRAGMA")));
}

std::unique_ptr<Store::Statement> Store::compile(const QString &sql, bool plain) {
    auto statement = std::make_unique<Statement>();
    const QByteArray text = sql.toUtf8();
    const char *rest = nullptr;
    if (sqlite3_prepare_v3(m_db, text, int(text.size()), SQLITE_PREPARE_PERSISTENT, &statement->handle,
                           &rest))
        throw lastError(m_db, sql);
    if (!statement->handle || !QByteArray(rest).trimmed().isEmpty())
        throw StoreError(SQLITE_MISUSE, "one statement at a time: " + sql);
    statement->plain = plain;
    if (!plain) statement->numeric = numericParameters(sql, m_tables);
    statement->describe();
    return statement;
}

void Store::bind(Statement &statement, const Values &values) {
    if (int(values.size()) != sqlite3_bind_parameter_count(statement.handle))
        throw std::invalid_argument("wrong number of values: " + std::string(sqlite3_sql(statement.handle)));
    for (int place = 1; const Value &value : values) {
        const auto field = statement.numeric.find(place);
        if (field == statement.numeric.end() || value.kind() > Value::Kind::Integer)
            bindOne(statement.handle, place, value);
        else if (field->second == schema::Type::Number)
            bindOne(statement.handle, place, value.number());
        else
            bindOne(statement.handle, place, value.integer());
        ++place;
    }
}

void Store::readEach(const QString &sql, const Values &values, const std::function<bool(const Row &)> &each) {
    run(prepare(sql), values, each);
}

void Store::run(Statement &statement, const Values &values, const std::function<bool(const Row &)> &each) {
    const Finish finish{statement.handle};
    bind(statement, values);
    int code = sqlite3_step(statement.handle);
    if (sqlite3_column_count(statement.handle) != int(statement.kinds.size())) statement.describe();
    for (; code == SQLITE_ROW; code = sqlite3_step(statement.handle))
        if (!each(statement.row())) return;
    if (code != SQLITE_DONE) throw lastError(m_db, QString::fromUtf8(sqlite3_sql(statement.handle)));
}

Rows Store::read(const QString &sql, const Values &values) {
    Rows rows;
    readEach(sql, values, [&](const Row &row) {
        rows.push_back(row);
        return true;
    });
    return rows;
}

Rows Store::readPlain(const QString &sql) {
    Rows rows;
    run(*compile(sql, true), {}, [&](const Row &row) {
        rows.push_back(row);
        return true;
    });
    return rows;
}

Row Store::readOne(const QString &sql, const Values &values) {
    Row first;
    readEach(sql, values, [&](const Row &row) {
        first = row;
        return false;
    });
    return first;
}

Value Store::readValue(const QString &sql, const Values &values) {
    const Row row = readOne(sql, values);
    return row ? row.at(0).asResult() : Value();
}

void Store::write(const std::function<void()> &change) {
    if (m_depth > 0) return writeInside(change);
    read("BEGIN IMMEDIATE");
    ++m_depth;
    try {
        change();
        requireTransaction();
        read("COMMIT");
        --m_depth;
    } catch (...) {
        --m_depth;
        // Some errors, a full disk among them, have ended the transaction already.
        if (!sqlite3_get_autocommit(m_db)) sqlite3_exec(m_db, "ROLLBACK", nullptr, nullptr, nullptr);
        throw;
    }
}

void Store::writeInside(const std::function<void()> &change) {
    requireTransaction();
    read("SAVEPOINT inner");
    try {
        change();
        read("RELEASE inner");
    } catch (...) {
        if (!sqlite3_get_autocommit(m_db))
            sqlite3_exec(m_db, "ROLLBACK TO inner; RELEASE inner", nullptr, nullptr, nullptr);
        throw;
    }
}

/// Whoever catches an error that ended the transaction must not go on: each change would be stored by itself.
void Store::requireTransaction() const {
    if (sqlite3_get_autocommit(m_db)) throw StoreError(SQLITE_IOERR, "the transaction was undone");
}

int Store::execute(const QString &sql, const Values &values) {
    if (!writing()) throw std::logic_error("change outside of write(): " + sql.toStdString());
    requireTransaction();
    read(sql, values);
    return sqlite3_changes(m_db);
}

Row Store::blank(std::string_view name) const {
    auto found = m_blank.find(name);
    if (found == m_blank.end()) {
        std::vector<std::string> names;
        for (const schema::Field &field : schema::tableNamed(name).fields) names.emplace_back(field.name);
        found = m_blank.emplace(std::string(name), std::make_shared<Columns>(std::move(names))).first;
    }
    return Row(found->second);
}

Rows Store::view(std::string_view name, const Value &key) {
    const schema::View *view = schema::view(name);
    if (!view) throw std::invalid_argument("no view " + std::string(name));
    QString where = QString::fromLatin1(view->where);
    const qsizetype keys = where.count(":key");
    if (!where.isEmpty()) where = " WHERE " + where.replace(":key", "?");
    const QString order = *view->order ? QString(" ORDER BY ") + view->order : QString(" ORDER BY id");
    const QString columns = *view->columns ? QString("id, ") + view->columns : QString("*");
    return read(QString("SELECT %1 FROM %2%3%4").arg(columns, view->table, where, order), Values(keys, key));
}

Row Store::find(std::string_view table, std::string_view key, const Value &value) {
    return readOne(
        QString("SELECT * FROM %1 WHERE %2=? LIMIT 1")
            .arg(QLatin1StringView(table.data(), table.size()), QLatin1StringView(key.data(), key.size())),
        {value});
}

Value Store::fitted(const schema::Field &field, const Value &value) {
    switch (field.type) {
    case schema::Type::Text: {
        const QString text = value.text();
        const bool fits = text.size() * 2 <= field.width && !text.endsWith(' ');
        return fits ? text : big5::fit(text, field.width);
    }
    case schema::Type::Memo: return value.text();
    case schema::Type::Integer: return value.integer();
    case schema::Type::Date: return Value::storedDate(value.text());
    case schema::Type::Number: break;
    }
    const Decimal number = value.number().rounded(field.decimals);
    const int digits = field.width - (field.decimals > 0 ? field.decimals + 1 : 0) - (number < 0 ? 1 : 0);
    const size_t size = size_t(std::max(0, digits + Decimal::places));
    if (size < powersOfTen.size() && number.abs().inUnits() >= powersOfTen[size])
        throw std::range_error(std::string(field.name) + ": " + number.text().toStdString() + " is too wide");
    return number;
}

qint64 Store::insert(std::string_view table, const Row &row) {
    return insert(schema::tableNamed(table), row);
}

qint64 Store::insert(const schema::Table &table, const Row &row) {
    if (!writing()) throw std::logic_error(std::string("change outside of write(): ") + table.name);
    requireTransaction();
    QString &sql = m_inserts[&table];
    if (sql.isEmpty()) {
        const QString places = QString("?,").repeated(qsizetype(table.fields.size())).chopped(1);
        sql = QString("INSERT INTO %1 (%2) VALUES (%3)").arg(table.name, listOf(table.fields, "%1"), places);
    }
    Statement &statement = prepare(sql);
    const Finish finish{statement.handle};
    int place = 0, known = row.has("id");
    for (const schema::Field &field : table.fields) {
        const int at = row.find(field.name);
        known += at >= 0;
        bindOne(statement.handle, ++place, at < 0 ? fitted(field, {}) : fitted(field, row.at(at)));
    }
    for (int i = 0; known < row.size() && i < row.size(); ++i)
        if (row.name(i) != "id" && !table.field(row.name(i)))
            throw std::out_of_range(std::string(table.name) + " has no field " + row.name(i));
    if (sqlite3_step(statement.handle) != SQLITE_DONE) throw lastError(m_db, table.name);
    return sqlite3_last_insert_rowid(m_db);
}

void Store::update(std::string_view name, const Row &before, const Row &after) {
    const schema::Table &table = schema::tableNamed(name);
    QStringList sets, tests{"id=?"};
    Values newValues, oldValues{before["id"]};
    for (const schema::Field &field : table.fields) {
        const int at = after.find(field.name), old = before.find(field.name);
        if (at < 0 || old < 0) continue;
        const Value value = fitted(field, after.at(at));
        if (value == before.at(old)) continue;
        sets << QString("%1=?").arg(field.name);
        tests << QString("%1=?").arg(field.name);
        newValues.push_back(value);
        oldValues.push_back(before.at(old));
    }
    if (sets.isEmpty()) return;
    newValues.insert(newValues.end(), oldValues.begin(), oldValues.end());
    if (execute(QString("UPDATE %1 SET %2 WHERE %3").arg(table.name, sets.join(','), tests.join(" AND ")),
                newValues) == 0)
        throw StaleRecord();
}

void Store::remove(std::string_view name, const Row &row) {
    if (execute(QString("DELETE FROM %1 WHERE id=?").arg(schema::tableNamed(name).name), {row["id"]}) == 0)
        throw StaleRecord();
}
