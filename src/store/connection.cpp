/*
 * Opens the SQLite file, sets it up for several stations and turns result codes into words for the
 * user. Waiting for a lock has two stages: nap() is SQLite's busy handler and sleeps inside the
 * call, and after a second it gives up if m_canReturn allows, so that patiently() can tell
 * m_waiting and run the statement again. The two share m_canReturn, m_told and the clock
 * m_lockedOut. A statement that doesn't go through patiently() simply waits in nap().
 */
#include "store/connection.h"
#include "base/text.h"
#include "store/functions.h"
#include "store/shared_drive.h"
#include <QFileInfo>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QThread>
#include <cerrno>
#include <sqlite3.h>

namespace {
constexpr int shortWait = 1000, slowPoll = 100; ///< milliseconds

QString explained(int code, bool shared) {
    // The low byte of an extended code is its primary code: SQLITE_IOERR_WRITE is 778, and 778 &
    // 0xFF gives 10, SQLITE_IOERR.
    switch (code & 0xFF) {
    case SQLITE_FULL: return text("磁碟空間已滿,請先清出空間", "The disk is full, please make room");
    case SQLITE_CANTOPEN:
    case SQLITE_READONLY:
        return text("資料無法寫入,請檢查資料夾權限",
                    "The data can't be written, please check the folder's permissions");
    case SQLITE_IOERR:
        if (shared)
            return text("與共用資料夾的連線中斷,請檢查網路與伺服器後再試一次",
                        "The shared folder was out of reach, please check network and server and try again");
        return text("磁碟讀寫失敗,請檢查磁碟", "Reading or writing failed, please check the disk");
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
        return text("資料檔已損壞,請由備份還原", "The data are damaged, please restore a backup");
    case SQLITE_CONSTRAINT:
        return text("資料重複或不完整,請檢查", "The data are there already or incomplete");
    case SQLITE_PROTOCOL: // the SQL Server failed, for a table that lies there
        return text("通道無法建立,請重新進入", "The connection can not be established, please re-enter");
    default: return text("資料庫無法完成此動作", "The database couldn't do it");
    }
}
}

StoreError::StoreError(int code, const QString &text, bool shared)
    : std::runtime_error((explained(code, shared) + '\n' + text).toStdString())
    , code(code)
    , m_shared(shared) {}
bool StoreError::malformed() const { return code == SQLITE_ERROR || code == SQLITE_MISUSE; }
// Compares the whole extended code, so other failed constraints, such as NOT NULL, don't count as
// duplicates.
bool StoreError::duplicate() const { return code == SQLITE_CONSTRAINT_UNIQUE; }
bool StoreError::damaged() const { return (code & 0xFF) == SQLITE_CORRUPT || code == SQLITE_NOTADB; }
QString StoreError::words() const { return explained(code, m_shared); }

Connection::Connection(const QString &file, std::function<void(bool)> waiting)
    : m_shared(Drive::of(file).isShared())
    , m_waiting(std::move(waiting)) {
    adaptToSharedDrives();
    requireFitDrive(QFileInfo(file).path());
    const int opened = sqlite3_open_v2(file.toUtf8(), &m_db,
                                       SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_URI, nullptr);
    // SQLite opens a write-protected file for reading. Refuse it now, not at the first sale.
    if (opened != SQLITE_OK || sqlite3_db_readonly(m_db, "main")) {
        // The handle must be closed even when opening failed. The destructor won't do it, as it
        // doesn't run for a constructor that throws.
        sqlite3_close(m_db);
        throw StoreError(opened ? opened : SQLITE_READONLY, file, m_shared);
    }
    sqlite3_extended_result_codes(m_db, 1);
    sqlite3_busy_handler(m_db, nap, this);
    // A misspelt column name in double quotes must be an error; SQLite would take it for a text.
    sqlite3_db_config(m_db, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
    addFunctions(m_db);
    try {
        patiently(false, [&] {
            const char *setUp =
                "PRAGMA journal_mode=TRUNCATE; PRAGMA synchronous=FULL; PRAGMA cache_size=-32000";
            if (sqlite3_exec(m_db, setUp, nullptr, nullptr, nullptr)) throw lastError(file);
        });
    } catch (...) {
        sqlite3_close(m_db);
        throw;
    }
}

Connection::~Connection() { sqlite3_close(m_db); }

/// Another station has the lock. Short naps of uneven length give each its turn; a long wait spares the
/// network.
int Connection::nap(void *connection, int tries) {
    Connection &self = *static_cast<Connection *>(connection);
    if (tries == 0) self.m_lockedOut.start();
    // Within the first second it naps for 0.5 to 2.5 ms. Later, 0 makes SQLite give up with
    // SQLITE_BUSY if the statement can be repeated; otherwise it polls on without limit. Once
    // m_told is set, a repeated statement comes back at its first busy lock, and patiently() does
    // the sleeping.
    if (!self.m_told && !self.m_lockedOut.hasExpired(shortWait))
        QThread::usleep(500 + QRandomGenerator::global()->bounded(2000));
    else if (self.m_canReturn)
        return 0;
    else
        QThread::msleep(slowPoll);
    return 1;
}

void Connection::patiently(bool commits, const std::function<void()> &statement) {
    const bool begins = sqlite3_txn_state(m_db, nullptr) == SQLITE_TXN_NONE;
    // Only a statement that begins a transaction, or a commit, can be repeated after SQLITE_BUSY
    // without losing earlier work. While m_waiting runs, m_told is set, so a nested call gets
    // false here and waits in nap() instead of announcing a second wait.
    const QScopedValueRollback canReturn(m_canReturn, m_waiting && !m_told && (begins || commits));
    if (!m_canReturn) return statement();

    // Runs on success and on error alike, so a wait that was announced is also ended.
    const auto ended = qScopeGuard([this] {
        if (std::exchange(m_told, false)) m_waiting(false);
    });
    for (;;) {
        try {
            return statement();
        } catch (const StoreError &error) {
            if ((error.code & 0xFF) != SQLITE_BUSY) throw;
        }
        m_told = true;
        m_waiting(true);
        QThread::msleep(slowPoll);
    }
}

StoreError Connection::lastError(const QString &where) const {
    // Code and message are read first, since a later call on the connection may replace them.
    int code = sqlite3_extended_errcode(m_db);
    const QString reason = QString::fromUtf8(sqlite3_errmsg(m_db));
    // To the user, a quota or a limit on the size of files is a full disk.
    int cause = 0;
    sqlite3_file_control(m_db, "main", SQLITE_FCNTL_LAST_ERRNO, &cause);
    if (code == SQLITE_IOERR_WRITE && (cause == EFBIG || cause == EDQUOT)) code = SQLITE_FULL;
    return StoreError(code, reason + ": " + where, m_shared);
}
