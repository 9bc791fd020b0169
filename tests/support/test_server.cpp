/*
 * Answers SQL from an in-memory SQLite database, which the first statement opens. The Connection
 * that connect() hands out only forwards, so connections share one database and one transaction
 * state and must not outlive their TestServer. Reads and writes pass check(), which counts them
 * and fails on demand, before run() prepares, binds and steps the statement. rollBack() skips
 * check(), so it works while the server is down.
 */
#include "support/test_server.h"
#include <sqlite3.h>

namespace {
struct Connection : Server {
    TestServer &server;
    explicit Connection(TestServer &server) : server(server) {}
    ~Connection() override { server.endTransactions(); }
    Rows read(const QString &sql, const std::vector<Value> &values) override {
        return server.read(sql, values);
    }
    int execute(const QString &sql, const std::vector<Value> &values) override {
        return server.execute(sql, values);
    }
    void setManualTransactions(bool manual) override { server.setManualTransactions(manual); }
    void commit() override { server.commit(); }
    void rollBack() override { server.rollBack(); }
};

Value cell(sqlite3_stmt *statement, int column) {
    // Asked before the text is fetched, because sqlite3_column_text() may convert the value and
    // leave its type undefined.
    const int type = sqlite3_column_type(statement, column);
    QString text = QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_column_text(statement, column)));
    while (text.endsWith(u' ')) text.chop(1);
    switch (type) {
    case SQLITE_NULL: return {};
    case SQLITE_INTEGER: return qint64(text.toLongLong());
    case SQLITE_FLOAT: return Decimal::from(text);
    default: return text;
    }
}

/// A SQL Server compares texts without their trailing blanks.
QByteArray ignoringBlanks(QString sql) {
    // goodno=? becomes goodno=? COLLATE RTRIM, but goodno IN (?,?) becomes goodno COLLATE RTRIM IN
    // (?,?), since IN takes the collation of its left side. Only these exact spellings are
    // matched.
    return sql.replace("=?", "=? COLLATE RTRIM").replace(" IN (?", " COLLATE RTRIM IN (?").toUtf8();
}
}

TestServer::~TestServer() { sqlite3_close(m_db); }

std::unique_ptr<Server> TestServer::connect(const ServerLogin &given) {
    login = given;
    if (down) throw DeviceError("the server is down");
    return std::make_unique<Connection>(*this);
}

void TestServer::check(const QString &sql) {
    ++statements;
    if (down) throw DeviceError("the server is down");
    if (!refuses.isEmpty() && sql.contains(refuses)) throw DeviceError("the server refuses " + refuses);
}

Rows TestServer::run(const QString &sql, const std::vector<Value> &values) {
    if (!m_db) sqlite3_open(":memory:", &m_db);
    sqlite3_stmt *statement = nullptr;
    if (sqlite3_prepare_v2(m_db, ignoringBlanks(sql), -1, &statement, nullptr) != SQLITE_OK)
        throw DeviceError(sqlite3_errmsg(m_db));
    // SQLite counts parameters from 1. SQLITE_TRANSIENT makes it copy the text, whose buffer is
    // gone after the call.
    for (size_t i = 0; i < values.size(); ++i)
        sqlite3_bind_text(statement, int(i + 1), serverText(values[i]).toUtf8(), -1, SQLITE_TRANSIENT);
    std::vector<std::string> names;
    for (int i = 0; i < sqlite3_column_count(statement); ++i)
        names.push_back(sqlite3_column_name(statement, i));
    const auto columns = std::make_shared<Columns>(names);
    Rows rows;
    while (sqlite3_step(statement) == SQLITE_ROW) {
        Row &row = rows.emplace_back(columns);
        for (int i = 0; i < row.size(); ++i) row.set(i, cell(statement, i));
    }
    // The loop ends alike after the last row and on an error; sqlite3_finalize() frees the
    // statement and returns that error.
    if (sqlite3_finalize(statement) != SQLITE_OK) throw DeviceError(sqlite3_errmsg(m_db));
    return rows;
}

Rows TestServer::read(const QString &sql, const std::vector<Value> &values) {
    check(sql);
    // Autocommit is on while no transaction is open, so the first statement after a commit or
    // rollback begins the next one.
    if (m_manual && (!m_db || sqlite3_get_autocommit(m_db))) run("BEGIN");
    return run(sql, values);
}

int TestServer::execute(const QString &sql, const std::vector<Value> &values) {
    read(sql, values);
    return sqlite3_changes(m_db);
}

void TestServer::setManualTransactions(bool manual) {
    if (manual) check("BEGIN");
    m_manual = manual;
}

void TestServer::commit() {
    // A refused COMMIT throws here and leaves the transaction open for rollBack().
    check("COMMIT");
    if (m_db && !sqlite3_get_autocommit(m_db)) run("COMMIT");
}

void TestServer::rollBack() {
    if (m_db && !sqlite3_get_autocommit(m_db)) run("ROLLBACK");
}
