#include "store/data_folder.h"
#include "base/beside.h"
#include "base/stopped.h"
#include "base/text.h"
#include "base/text_error.h"
#include "store/functions.h"
#include "store/store.h"
#include <QDir>
#include <QRandomGenerator>
#include <QUrl>
#include <atomic>
#include <climits>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/statvfs.h>

namespace {
const QString unfinished = ".part"; ///< the ending of a folder while it is copied

QString uriOf(const QString &file, const char *option) {
    return QUrl::fromLocalFile(QFileInfo(file).absoluteFilePath()).toString(QUrl::FullyEncoded) + '?' +
           option;
}

/// The folder itself, or the one in which it would be made.
QByteArray nearestExisting(const QString &folder) {
    QString path = QFileInfo(folder).absoluteFilePath();
    while (!QFileInfo::exists(path)) path = QFileInfo(path).path();
    return QFile::encodeName(path);
}

QStringList filesIn(const QString &folder) {
    QStringList names = QDir(folder).entryList(QDir::Files | QDir::Hidden);
    names.removeIf([](const QString &name) {
        return name.endsWith(".lock") || name.endsWith("-journal") || name.contains(".db-mj") ||
               name == "Thumbs.db"; // no database: Windows keeps small pictures in it
    });
    return names;
}

[[noreturn]] void fail(const QString &path, const QString &reason) { throw TextError(path + ": " + reason); }

/// A database file, opened without touching its content.
class Database {
public:
    explicit Database(const QString &file) {
        const int code =
            sqlite3_open_v2(file.toUtf8(), &m_db, SQLITE_OPEN_READWRITE | SQLITE_OPEN_URI, nullptr);
        if (code) refuse(code);
        sqlite3_extended_result_codes(m_db, 1);
        sqlite3_busy_timeout(m_db, 60000);
        addFunctions(m_db);
    }
    ~Database() { sqlite3_close(m_db); }
    Database(const Database &) = delete;

    /// Gives the first column of the last row. A long statement asks `goesOn` now and then, and throws
    /// Stopped.
    QString run(const QString &sql, std::function<bool()> goesOn = {}) {
        constexpr int stepsBetween = 20000;
        const auto ask = [](void *question) { return int(!(*static_cast<decltype(goesOn) *>(question))()); };
        sqlite3_progress_handler(m_db, goesOn ? stepsBetween : 0, ask, &goesOn);
        QString result;
        const auto take = [](void *text, int, char **values, char **) {
            *static_cast<QString *>(text) = QString::fromUtf8(values[0]);
            return 0;
        };
        const int code = sqlite3_exec(m_db, sql.toUtf8(), take, &result, nullptr);
        if (code == SQLITE_INTERRUPT) throw Stopped();
        if (code) refuse(code);
        return result;
    }

private:
    [[noreturn]] void refuse(int code) {
        const StoreError error(code, QString::fromUtf8(sqlite3_errmsg(m_db)));
        sqlite3_close(std::exchange(m_db, nullptr));
        throw error;
    }
    sqlite3 *m_db = nullptr;
};

void copyDatabase(const QString &from, const QString &to, const std::function<bool()> &goesOn) {
    // Nobody else knows the new file, so it needs no lock, which would hang on SMB.
    const QString unlocked = uriOf(to, "nolock=1");
    Database(from).run(QString("VACUUM INTO '%1'").arg(QString(unlocked).replace('\'', "''")), goesOn);
    Database copy(unlocked);
    if (copy.run("PRAGMA quick_check", goesOn) != "ok") throw StoreError(SQLITE_CORRUPT, to);
    // Each copy gets an id of its own, so that a journal can be matched with its database. This write also
    // flushes the whole file to the disk, which VACUUM INTO doesn't.
    copy.run(QString("PRAGMA application_id=%1").arg(QRandomGenerator::global()->bounded(1, INT_MAX)));
}

/// SQLite sorts, and the disk writes, for many seconds without a word. So the copy has a thread of its own.
/// For a small one nobody is asked.
void copyBeside(const QString &from, const QString &to, const std::function<bool()> &goesOn) {
    std::atomic<bool> isLong = false, stopped = false;
    const auto begin = [&] {
        isLong = true;
        return !stopped;
    };
    const auto ask = [&] {
        if (isLong && !goesOn()) stopped = true;
    };
    beside([&] { copyDatabase(from, to, begin); }, ask);
    ask();
    if (stopped) throw Stopped();
}

void copyFile(const QString &from, const QString &to, const std::function<bool()> &goesOn) {
    // SQLite has to copy a database: closing it as a plain file would release this process's locks on it.
    if (from.endsWith(".db")) {
        try {
            return copyBeside(from, to, goesOn);
        } catch (const StoreError &error) {
            // SQLite doesn't tell which of the two files is at fault.
            if (!error.damaged() || Database(from).run("PRAGMA quick_check", goesOn) != "ok") throw;
        }
        fail(to, text("複本寫入有誤,原資料完好。請檢查存放複本的磁碟",
                      "the copy has errors, the data are sound. Please check the disk of the copy"));
    }
    QFile file(from);
    if (!file.copy(to)) fail(to, file.errorString());
    if (QFileInfo(to).size() != QFileInfo(from).size()) fail(to, text("複製不完整", "incomplete copy"));
}
}

void copyDataFolder(const QString &from, const QString &to, const Going &going) {
    if (!QDir(from).exists()) fail(from, text("資料夾不存在", "no such folder"));
    if (QDir(to).exists()) fail(to, text("已經存在", "exists already"));
    QDir copy(to + unfinished);
    const qint64 size = sizeOfData(from);
    requireRoom(to, size);
    if (!copy.removeRecursively() || !QDir().mkpath(copy.path()))
        fail(to, text("資料夾無法建立", "the folder can't be made"));
    const auto goesOn = [&] {
        return !going || going(std::min(1.0, double(sizeOfData(copy.path())) / double(size)));
    };
    try {
        for (const QString &name : filesIn(from))
            copyFile(QDir(from).filePath(name), copy.filePath(name), goesOn);
        if (!QDir().rename(copy.path(), to)) fail(to, text("無法更名", "can't be renamed"));
    } catch (...) {
        copy.removeRecursively();
        throw;
    }
}

void replaceDataFolder(const QString &from, const QString &to, const Going &going) {
    const QString fresh = QDir(to).filePath("new");
    QDir(fresh).removeRecursively(); // left over from a run that was killed
    copyDataFolder(from, fresh, going);
    for (const QString &name : QDir(to).entryList(QDir::Files | QDir::Hidden))
        if (!QFile::remove(QDir(to).filePath(name)))
            fail(QDir(to).filePath(name), text("無法刪除", "can't be removed"));
    for (const QString &name : filesIn(fresh))
        if (!QFile::rename(QDir(fresh).filePath(name), QDir(to).filePath(name)))
            fail(name, text("無法更名", "can't be renamed"));
    QDir(fresh).removeRecursively();
}

void removeUnfinishedCopies(const QString &folder) {
    for (const QFileInfo &copy : QDir(folder).entryInfoList({'*' + unfinished}, QDir::Dirs))
        QDir(copy.filePath()).removeRecursively();
}

qint64 sizeOfData(const QString &folder) {
    qint64 size = 0;
    for (const QString &name : filesIn(folder)) size += QFileInfo(QDir(folder), name).size();
    return size;
}

void requireRoom(const QString &folder, qint64 bytes) {
    struct statvfs disk;
    if (statvfs(nearestExisting(folder), &disk) != 0 || disk.f_blocks == 0) return; // some drives don't tell
    const qint64 left = qint64(disk.f_bavail * disk.f_frsize);
    if (left >= bytes) return;
    fail(folder, text("磁碟空間不足,需要 %1 MB,只剩 %2 MB",
                      "The disk lacks the room: %1 MB are needed, %2 MB are left")
                     .arg((bytes >> 20) + 1)
                     .arg(left >> 20));
}

bool onSameDisk(const QString &folder, const QString &other) {
    struct stat first, second;
    return stat(nearestExisting(folder), &first) == 0 && stat(nearestExisting(other), &second) == 0 &&
           first.st_dev == second.st_dev;
}

QString untouched(const QString &database) {
    // A journal means that a station died in a save. SQLite must be free to undo that save first.
    if (QFileInfo(database + "-journal").size() > 0) return database;
    return uriOf(database, "immutable=1");
}

std::map<QString, qint64> recordsIn(const QString &file) {
    Database database(untouched(file));
    std::map<QString, qint64> records;
    const QString tables = database.run("SELECT group_concat(name) FROM sqlite_master WHERE type='table'");
    for (const QString &table : tables.split(',', Qt::SkipEmptyParts))
        if (schema::table(table.toStdString()))
            records[table] = database.run("SELECT count(*) FROM " + table).toLongLong();
    return records;
}
