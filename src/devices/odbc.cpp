/*
 * Runs SQL on a database server through the ODBC driver manager and hands the rows back as typed
 * values. A login becomes a connection string and then one connection; each SQL text is prepared
 * on first use, kept under that text and run again with new values. Parameters and cells both
 * travel as wide text, and a column's SQL type decides what its cells become. A failed call that
 * is checked throws DeviceError with the driver's own messages, and a statement that throws is
 * dropped from the kept ones. Statements must be freed before the connection, and the connection
 * before its environment.
 */
#include "devices/odbc.h"
#include "base/text.h"
#include <QRegularExpression>
#include <map>
#include <sql.h>
#include <sqlext.h>

namespace {
// Text buffers go to the driver manager without conversion, which works only while both character
// types have the same size.
static_assert(sizeof(SQLWCHAR) == sizeof(QChar));
constexpr int longestSignOn = 10;      // seconds
constexpr int longestShortText = 4000; // characters of an nvarchar

// Lends the text's own buffer, so the QString must live as long as the driver may read it.
SQLWCHAR *wide(const QString &text) {
    return const_cast<SQLWCHAR *>(reinterpret_cast<const SQLWCHAR *>(text.utf16()));
}
QString fromWide(const SQLWCHAR *text, qsizetype size = -1) {
    return QString(reinterpret_cast<const QChar *>(text), size);
}
// ODBC takes whole-number attributes in the pointer argument itself, not behind it.
SQLPOINTER option(SQLULEN number) { return reinterpret_cast<SQLPOINTER>(number); }

/// An environment, a connection or a statement of the driver manager.
class Handle {
public:
    // A handle that couldn't be allocated has no diagnostics of its own, so the parent is asked
    // for the reason.
    Handle(SQLSMALLINT type, const Handle *parent) : m_type(type) {
        if (!SQL_SUCCEEDED(SQLAllocHandle(type, parent ? parent->m_handle : nullptr, &m_handle)))
            throw DeviceError(parent ? parent->problem() : "ODBC");
        // ODBC wants the version set before a connection is allocated from the environment.
        if (type == SQL_HANDLE_ENV) SQLSetEnvAttr(m_handle, SQL_ATTR_ODBC_VERSION, option(SQL_OV_ODBC3), 0);
    }
    ~Handle() { SQLFreeHandle(m_type, m_handle); }
    Handle(const Handle &) = delete;
    operator SQLHANDLE() const { return m_handle; }

    /// False when there was no data. Throws what the driver says about a call that failed.
    bool check(SQLRETURN result) const {
        if (!SQL_SUCCEEDED(result) && result != SQL_NO_DATA) throw DeviceError(problem());
        return result != SQL_NO_DATA;
    }

private:
    // Joins up to three diagnostic records, which ODBC numbers from 1. A message too long for the
    // buffer arrives cut, which still counts as success.
    QString problem() const {
        QStringList said;
        SQLWCHAR state[6], words[1024];
        SQLINTEGER native;
        SQLSMALLINT size;
        for (SQLSMALLINT i = 1; i <= 3; ++i)
            if (SQL_SUCCEEDED(SQLGetDiagRecW(m_type, m_handle, i, state, &native, words, 1024, &size)))
                said << fromWide(words).simplified();
        said.removeDuplicates();
        return said.isEmpty() ? "ODBC" : said.join('\n');
    }

    SQLSMALLINT m_type;
    SQLHANDLE m_handle = nullptr;
};

Value typed(QString text, SQLSMALLINT type) {
    switch (type) {
    case SQL_BIT:
    case SQL_TINYINT:
    case SQL_SMALLINT:
    case SQL_INTEGER:
    case SQL_BIGINT: return qint64(text.toLongLong());
    case SQL_NUMERIC:
    case SQL_DECIMAL: return Decimal::from(text);
    case SQL_REAL:
    case SQL_FLOAT:
    // The driver may write a float with an exponent, so the text is spelled out first: 1.5E3
    // becomes 1500 with Decimal::places decimals.
    case SQL_DOUBLE: return Decimal::from(QString::number(text.toDouble(), 'f', Decimal::places));
    case SQL_TYPE_DATE:
    case SQL_TYPE_TIMESTAMP: return serverDate(text);
    // Fixed-width columns come padded, so "AB   " becomes "AB". Leading spaces stay, and types not
    // listed above remain text.
    default:
        while (text.endsWith(u' ')) text.chop(1);
        return text;
    }
}

/// Prepared once and run many times. Every value goes as wide text: a narrow one would pass through the
/// server's code page, which silently loses the characters that it lacks.
class Statement {
public:
    Statement(const Handle &connection, const QString &sql, int seconds)
        : m_handle(SQL_HANDLE_STMT, &connection) {
        m_handle.check(SQLSetStmtAttrW(m_handle, SQL_ATTR_QUERY_TIMEOUT, option(seconds), 0));
        m_handle.check(SQLPrepareW(m_handle, wide(sql), SQL_NTS));
    }

    // The count belongs to the first result, so it is asked for before finish() moves on. It stays
    // 0 when the driver answers that no row was touched.
    int execute(const std::vector<Value> &values) {
        SQLLEN changed = 0;
        if (run(values)) SQLRowCount(m_handle, &changed);
        finish();
        return int(changed);
    }

    // A statement without a result set leaves `count` at 0 and gives no rows.
    Rows read(const std::vector<Value> &values) {
        Rows rows;
        SQLSMALLINT count = 0;
        if (run(values)) m_handle.check(SQLNumResultCols(m_handle, &count));
        std::shared_ptr<const Columns> columns;
        std::vector<SQLSMALLINT> types(count);
        while (count > 0 && m_handle.check(SQLFetch(m_handle))) {
            // Described once, at the first row, which also fills `types` for cell(). The rows then
            // share one set of column names.
            if (!columns) columns = describe(types);
            Row &row = rows.emplace_back(columns);
            for (int i = 0; i < count; ++i) row.set(i, cell(i + 1, types[i]));
        }
        finish();
        return rows;
    }

private:
    // Bindings outlive a run, because the driver keeps pointers into m_texts and m_bytes. With an
    // unchanged number of values only the changed ones are bound again: after (7, "A"), the values
    // (7, "B") rebind just the second. Another number may move both vectors, so the old bindings
    // are dropped first.
    bool run(const std::vector<Value> &values) {
        const bool bound = values.size() == m_texts.size();
        if (!bound) SQLFreeStmt(m_handle, SQL_RESET_PARAMS);
        m_texts.resize(values.size());
        m_bytes.resize(values.size());
        for (size_t i = 0; i < values.size(); ++i) {
            QString next = serverText(values[i]);
            if (bound && next == m_texts[i]) continue; // in a wide row most values repeat
            const QString &text = m_texts[i] = std::move(next);
            // Texts of up to 4000 characters are declared with one common width; a longer one goes
            // as a long type with its own length.
            const bool isLong = text.size() > longestShortText;
            // ODBC counts this length in bytes: "abc" gives 6.
            m_bytes[i] = text.size() * sizeof(SQLWCHAR);
            m_handle.check(SQLBindParameter(m_handle, SQLUSMALLINT(i + 1), SQL_PARAM_INPUT, SQL_C_WCHAR,
                                            isLong ? SQL_WLONGVARCHAR : SQL_WVARCHAR,
                                            isLong ? text.size() : longestShortText, 0, wide(text),
                                            m_bytes[i], &m_bytes[i]));
        }
        return m_handle.check(SQLExecute(m_handle));
    }

    /// A server reports the failure of a trigger only among the further results.
    void finish() {
        // Walking through the remaining results lets check() throw an error that comes late.
        // Closing the cursor afterwards allows the same statement to be executed again.
        while (m_handle.check(SQLMoreResults(m_handle))) {
        }
        SQLFreeStmt(m_handle, SQL_CLOSE);
    }

    std::shared_ptr<const Columns> describe(std::vector<SQLSMALLINT> &types) {
        std::vector<std::string> names;
        for (size_t i = 0; i < types.size(); ++i) {
            SQLWCHAR name[256] = {};
            m_handle.check(SQLDescribeColW(m_handle, SQLUSMALLINT(i + 1), name, 256, nullptr, &types[i],
                                           nullptr, nullptr, nullptr));
            names.push_back(fromWide(name).toStdString());
        }
        return std::make_shared<Columns>(std::move(names));
    }

    // Fetches a cell in pieces of at most 2047 characters and a terminator. `left` is the number
    // of bytes that were waiting before the call: 3000 characters report 6000, which is not below
    // the buffer's 4096, so a second call follows; it reports 1906 and ends the loop. When the
    // driver can't tell the length, the loop runs until there is no data.
    Value cell(int column, SQLSMALLINT type) {
        constexpr SQLLEN room = 2048;
        SQLWCHAR piece[room];
        QString text;
        SQLLEN left = 0;
        while (m_handle.check(
            SQLGetData(m_handle, SQLUSMALLINT(column), SQL_C_WCHAR, piece, sizeof piece, &left))) {
            // A null returns at once and never reaches typed(), which would make a number or a
            // text of it.
            if (left == SQL_NULL_DATA) return {};
            text += fromWide(piece);
            if (left != SQL_NO_TOTAL && left < SQLLEN(sizeof piece)) break;
        }
        return typed(std::move(text), type);
    }

    Handle m_handle;
    std::vector<QString> m_texts; ///< the driver reads them, and their sizes, while the statement runs
    std::vector<SQLLEN> m_bytes;
};

/// Values are quoted, so that none can end its attribute early or add another.
QString connectionString(const QString &driver, const ServerLogin &login) {
    const bool freeTds = driver == "FreeTDS";
    const auto braced = [&](QString value) {
        // FreeTDS knows no doubled brace: for it a value ends at the first "};".
        if (freeTds && value.contains("};"))
            throw DeviceError(
                text("連線設定不可含有 };", "The settings of a connection must not contain };"));
        // Outside FreeTDS a closing brace is doubled: a}b becomes {a}}b}.
        return '{' + (freeTds ? value : value.replace('}', "}}")) + '}';
    };
    // Not every driver takes the braces off a host or a database, so a plain word goes without them.
    static const QRegularExpression plain(R"(\A[\w.,\\/:-]*\z)");
    // "shop-1,1433" stays plain, while "my server" gets braces because of its space. An empty
    // value counts as plain.
    const auto safe = [&](const QString &value) {
        return plain.match(value).hasMatch() ? value : braced(value);
    };
    QString all = "DRIVER=" + driver + ";SERVER=" + safe(login.host.trimmed());
    // The password is always braced, even if it is a plain word.
    all += ";UID=" + safe(login.user.trimmed()) + ";PWD=" + braced(login.password.trimmed());
    all += ";DATABASE=" + safe(login.database.trimmed()) + ';';
    // Left to find the protocol's version itself, FreeTDS waits for a silent server without end.
    if (freeTds) all += QString("TDS_Version=7.4;Timeout=%1;").arg(login.seconds);
    return all;
}

class OdbcServer : public Server {
public:
    OdbcServer(const QString &driver, const ServerLogin &login) : m_seconds(login.seconds) {
        // The sign-on limit is the smaller of the login's seconds and 10: 30 gives 10, 5 gives 5.
        // It has to be set before connecting.
        SQLSetConnectAttrW(m_connection, SQL_ATTR_LOGIN_TIMEOUT, option(std::min(m_seconds, longestSignOn)),
                           0);
        const QString attributes = connectionString(driver, login);
        m_connection.check(SQLDriverConnectW(m_connection, nullptr, wide(attributes), SQL_NTS, nullptr, 0,
                                             nullptr, SQL_DRIVER_NOPROMPT));
    }
    // ODBC refuses to disconnect while a transaction is open, so unfinished work is rolled back
    // first. The statements go before that, while their connection still exists.
    ~OdbcServer() override {
        m_statements.clear();
        if (m_manual) SQLEndTran(SQL_HANDLE_DBC, m_connection, SQL_ROLLBACK);
        SQLDisconnect(m_connection);
    }

    Rows read(const QString &sql, const std::vector<Value> &values) override {
        return with(sql, [&](Statement &statement) { return statement.read(values); });
    }
    int execute(const QString &sql, const std::vector<Value> &values) override {
        return with(sql, [&](Statement &statement) { return statement.execute(values); });
    }
    void setManualTransactions(bool manual) override {
        if (manual == m_manual) return;
        m_connection.check(SQLSetConnectAttrW(m_connection, SQL_ATTR_AUTOCOMMIT,
                                              option(manual ? SQL_AUTOCOMMIT_OFF : SQL_AUTOCOMMIT_ON), 0));
        // Changed only after the driver has agreed, so the flag keeps matching the connection when
        // the call throws.
        m_manual = manual;
    }
    /// After a failed commit the driver would answer a second one with success, although the transaction is
    /// lost.
    void commit() override {
        if (m_work == Work::Lost) throw DeviceError(text("交易已中斷", "The transaction is lost"));
        if (m_work == Work::None) return;
        // Set before the call, so that a throw leaves the work marked as lost. Only rollBack()
        // leads out of that state.
        m_work = Work::Lost;
        m_connection.check(SQLEndTran(SQL_HANDLE_DBC, m_connection, SQL_COMMIT));
        m_work = Work::None;
    }
    void rollBack() override {
        // The state is reset before the driver is asked, so even a failed roll-back isn't repeated
        // by a second call.
        if (std::exchange(m_work, Work::None) != Work::None)
            m_connection.check(SQLEndTran(SQL_HANDLE_DBC, m_connection, SQL_ROLLBACK));
    }

private:
    // Finds or prepares the statement for this SQL and passes it to `use`. In manual mode the work
    // is marked open before anything runs, so a statement that fails still leaves something to
    // roll back.
    template<class Use>
    std::invoke_result_t<Use, Statement &> with(const QString &sql, Use use) {
        constexpr size_t mostKept = 64;
        // Emptied as a whole, at the first call that finds 65 statements. This must come before
        // the lookup, since `use` works on a reference into the map.
        if (m_statements.size() > mostKept) m_statements.clear();
        if (m_manual && m_work == Work::None) m_work = Work::Open;
        try {
            // A Statement can't be copied or moved, so it is built in place in the map. If
            // preparing it throws, nothing is added and the erase below finds nothing.
            return use(m_statements.try_emplace(sql, m_connection, sql, m_seconds).first->second);
        } catch (const DeviceError &) {
            m_statements.erase(sql); // it may have stopped half way
            throw;
        }
    }

    // Members are destroyed from the last to the first, so this order frees the statements, then
    // the connection, then the environment.
    Handle m_environment{SQL_HANDLE_ENV, nullptr};
    Handle m_connection{SQL_HANDLE_DBC, &m_environment};
    std::map<QString, Statement> m_statements;
    int m_seconds;
    bool m_manual = false;
    enum class Work { None, Open, Lost } m_work = Work::None; ///< since the last commit or roll-back
};
}

// Walks through the registered drivers and compares names without regard to case. FreeTDS is the
// answer without a check that it is registered.
QString sqlServerDriver() {
    const Handle environment(SQL_HANDLE_ENV, nullptr);
    SQLCHAR name[256], attributes[1024];
    SQLSMALLINT size, attributesSize;
    for (SQLUSMALLINT step = SQL_FETCH_FIRST;
         SQL_SUCCEEDED(SQLDrivers(environment, step, name, 256, &size, attributes, 1024, &attributesSize));
         step = SQL_FETCH_NEXT)
        if (qstricmp(reinterpret_cast<char *>(name), "SQL SERVER") == 0) return "SQL SERVER";
    return "FreeTDS";
}

std::unique_ptr<Server> openOdbc(const QString &driver, const ServerLogin &login) {
    return std::make_unique<OdbcServer>(driver, login);
}

QString browseOdbc(const QString &driver) {
    const Handle environment(SQL_HANDLE_ENV, nullptr), connection(SQL_HANDLE_DBC, &environment);
    SQLSetConnectAttrW(connection, SQL_ATTR_LOGIN_TIMEOUT, option(longestSignOn), 0);
    SQLWCHAR answer[2048] = {};
    SQLSMALLINT size = 0;
    // SQL_NEED_DATA means that the driver has described what it still wants, with the servers it
    // found as choices. Any other result gives an empty text.
    const SQLRETURN result =
        SQLBrowseConnectW(connection, wide("DRIVER={" + driver + "};"), SQL_NTS, answer, 2047, &size);
    // A connection left in the middle of browsing must be disconnected before its handle can be
    // freed.
    SQLDisconnect(connection);
    return result == SQL_NEED_DATA ? fromWide(answer) : QString();
}
