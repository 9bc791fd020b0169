/*
 * Times the upload of 10,000 sales to a private PostgreSQL server against the same work done
 * straight through SQLite and ODBC. BareUpload reads a sale and its lines from the local database,
 * looks the sale up on the server, inserts both and commits, sale by sale. Its statements share
 * one set of text buffers: next() fills them and SQLExecute sends what they hold at that moment,
 * so the order of calls in run() matters. At the end the program's upload runs once more while a
 * till sells from the same database.
 */
#include "../tests/support/office_tables.h"
#include "../tests/support/private_postgres.h"
#include "bare.h"
#include "bench.h"
#include "exchange/transfer.h"
#include "home/installation.h"
#include <array>
#include <cstring>
#include <sql.h>
#include <sqlext.h>

namespace {
constexpr int sales = 10000;

void must(bool done) {
    if (!done) std::abort();
}

/// The same upload with nothing but the two C interfaces: each statement is prepared and bound once, and a
/// number is copied as the database gives it.
class BareUpload {
public:
    BareUpload(const QString &file, const ServerLogin &login) : m_here(file) {
        SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &m_environment);
        SQLSetEnvAttr(m_environment, SQL_ATTR_ODBC_VERSION, SQLPOINTER(SQL_OV_ODBC3), 0);
        SQLAllocHandle(SQL_HANDLE_DBC, m_environment, &m_connection);
        QString link = QString("DRIVER=%1;SERVER=%2;UID=%3;DATABASE=%4")
                           .arg(PrivatePostgres::driver, login.host, login.user, login.database);
        must(SQL_SUCCEEDED(SQLDriverConnectW(m_connection, nullptr, wide(link), SQL_NTS, nullptr, 0, nullptr,
                                             SQL_DRIVER_NOPROMPT)));
        // Without autocommit a transaction lasts until SQLEndTran, which run() calls after each
        // sale.
        SQLSetConnectAttr(m_connection, SQL_ATTR_AUTOCOMMIT, SQLPOINTER(SQL_AUTOCOMMIT_OFF), 0);
    }
    ~BareUpload() {
        // Disconnecting also frees the statements that run() prepared. The connection has to go
        // before its environment.
        SQLDisconnect(m_connection);
        SQLFreeHandle(SQL_HANDLE_DBC, m_connection);
        SQLFreeHandle(SQL_HANDLE_ENV, m_environment);
    }

    void run() {
        sqlite3_stmt *head = select("outp"), *lines = select("opitem");
        const SQLHANDLE lookUp = prepare("SELECT tradeno FROM st_outp WHERE tradeno=?", 1),
                        insertHead = insert("outp"), insertLine = insert("opitem");
        for (int i = 0; i < sales; ++i) {
            // 42 becomes S0000042, the form that Bench::database gives its sales.
            const QByteArray number = 'S' + QByteArray::number(i).rightJustified(7, '0');
            for (sqlite3_stmt *read : {head, lines}) sqlite3_bind_text(read, 1, number, -1, SQLITE_TRANSIENT);
            // next(head) must come first: the parameter of the look-up is bound to the first
            // buffer, so the first column read has to be tradeno. The sale must not be on the
            // server yet.
            must(next(head) && SQL_SUCCEEDED(SQLExecute(lookUp)) && SQLFetch(lookUp) == SQL_NO_DATA);
            // Closes the cursor, so that the statement can be executed again for the next sale.
            SQLFreeStmt(lookUp, SQL_CLOSE);
            sqlite3_reset(head);
            // The head goes out before the first line is read, since next(lines) overwrites the
            // same buffers.
            must(SQL_SUCCEEDED(SQLExecute(insertHead)));
            while (next(lines)) must(SQL_SUCCEEDED(SQLExecute(insertLine)));
            sqlite3_reset(lines);
            SQLEndTran(SQL_HANDLE_DBC, m_connection, SQL_COMMIT);
        }
        for (sqlite3_stmt *read : {head, lines}) sqlite3_finalize(read);
    }

private:
    // QString holds zero-terminated UTF-16, which serves as SQLWCHAR where that has 16 bits. The
    // text has to outlive the call that gets the pointer.
    static SQLWCHAR *wide(QString &text) { return reinterpret_cast<SQLWCHAR *>(text.data()); }
    static QStringList columns(const char *table) {
        QStringList names;
        // Index 1 is the target that uploading() also sets for the program and creates the tables
        // for. select and insert both take their fields from here, which keeps column i on
        // parameter i+1.
        for (const OfficeColumn &column : officeColumns(table))
            if (column.forms[1].kind != ValueForm::None) names << column.name;
        return names;
    }
    sqlite3_stmt *select(const char *table) {
        QStringList fields;
        for (const QString &name : columns(table)) {
            // A date such as 2024-01-05 becomes 20240105, and an empty one eight spaces.
            const schema::Field &field = *schema::tableNamed(table).field(name.toStdString());
            // Texts go at their full width and dates without dashes, as the head office wants them.
            fields << (field.type == schema::Type::Text
                           ? QString("printf('%-") + QString::number(field.width) + "s'," + name + ')'
                       : field.type == schema::Type::Date ? "printf('%-8s', replace(" + name + ",'-',''))"
                                                          : name);
        }
        return m_here.prepare("SELECT " + fields.join(',') + " FROM " + table + " WHERE tradeno=?");
    }
    SQLHANDLE insert(const char *table) {
        return prepare(insertInto(QString("st_") + table, columns(table)), int(columns(table).size()));
    }
    SQLHANDLE prepare(QString sql, int values) {
        SQLHANDLE statement;
        SQLAllocHandle(SQL_HANDLE_STMT, m_connection, &statement);
        SQLPrepareW(statement, wide(sql), SQL_NTS);
        // This binds addresses, not values: each SQLExecute reads the buffers anew. They are
        // members, so they outlast the statements.
        for (int i = 0; i < values; ++i)
            SQLBindParameter(statement, SQLUSMALLINT(i + 1), SQL_PARAM_INPUT, SQL_C_WCHAR, SQL_WVARCHAR, 4000,
                             0, m_texts[i].data(), sizeof m_texts[i], &m_bytes[i]);
        return statement;
    }
    bool next(sqlite3_stmt *read) {
        if (sqlite3_step(read) != SQLITE_ROW) return false;
        for (int i = 0; i < sqlite3_column_count(read); ++i) {
            // The text is asked for before its length, because that call converts it to UTF-16 and
            // the byte count has to be that of the converted text.
            const void *text = sqlite3_column_text16(read, i);
            m_bytes[i] = sqlite3_column_bytes16(read, i);
            std::memcpy(m_texts[i].data(), text, m_bytes[i]);
        }
        return true;
    }

    Bare m_here;
    SQLHANDLE m_environment, m_connection;
    // Room for 160 columns of 256 UTF-16 units each; a wider table or a longer text needs larger
    // arrays.
    std::array<std::array<SQLWCHAR, 256>, 160> m_texts;
    std::array<SQLLEN, 160> m_bytes;
};

void uploading(Bench &bench) {
    QTemporaryDir folder;
    QDir(folder.path()).mkdir("data");
    // Works on a copy, since the lines added below would otherwise stay in a file that other
    // benchmarks share.
    QFile::copy(bench.database(0, sales), folder.filePath("data/zaradido.db"));
    SilentMessages messages;
    Installation installation(folder.path(), messages);
    Shop &shop = installation.shop;
    shop.store.write([&] {
        for (int line : {1, 2, 3})
            shop.store.execute("INSERT INTO opitem (tradeno, tradedate, pkno, goodno, saleprice) "
                               "SELECT tradeno, tradedate, ?, 'G000001', tamount FROM outp",
                               {line});
    });
    shop.settings.set(Setting::xfer_up_target, 1);
    PrivatePostgres postgres;
    postgres.serve(shop.devices);
    createOfficeTables(*postgres.connect(), 1);

    // Both ways begin with empty tables and have the emptying in their time. BareUpload aborts on
    // a sale that is already there.
    const auto empty = [&] { postgres.connect()->execute("TRUNCATE st_outp, st_opitem"); };
    const auto upload = [&] {
        empty();
        uploadToOffice(shop)->move(dataKind(kinds::Sales), {QDate(2024, 1, 1), {}});
        // Three lines for each of the 10,000 sales make 30,000; with fewer, a quick time would
        // come from work left out.
        must(postgres.connect()->read("SELECT count(*) FROM st_opitem")[0].at(0).integer() == 3 * sales);
    };
    bench.compare(
        "10,000 sales uploaded: program / prepared statements", 1.5, upload,
        [&] {
            empty();
            BareUpload(shop.store.file(), postgres.login()).run();
        },
        1);
    bench.tillWaits("Longest wait of a till during that upload", 200, shop.store.file(), upload);
}

const Benchmark registered("upload", uploading);
}
