#include "store/data_folder.h"
#include "store/functions.h"
#include "store/store.h"
#include <QDir>
#include <sqlite3.h>

namespace {
QStringList filesIn(const QString &folder) {
    QStringList names = QDir(folder).entryList(QDir::Files | QDir::Hidden);
    names.removeIf([](const QString &name) {
        return name.endsWith(".lock") || name.endsWith("-journal") || name.contains(".db-mj") ||
               name == "Thumbs.db"; // no database: Windows keeps small pictures in it
    });
    return names;
}

[[noreturn]] void fail(const QString &path, const QString &reason) {
    throw std::runtime_error((path + ": " + reason).toStdString());
}

/// A database file, opened without touching its content.
class Database {
public:
    explicit Database(const QString &file) {
        const int code = sqlite3_open_v2(file.toUtf8(), &m_db, SQLITE_OPEN_READWRITE, nullptr);
        if (code) refuse(code);
        sqlite3_extended_result_codes(m_db, 1);
        sqlite3_busy_timeout(m_db, 60000);
        addFunctions(m_db);
    }
    ~Database() { sqlite3_close(m_db); }
    Database(const Database &) = delete;

    /// Gives the first column of the last row.
    QString run(const QString &sql) {
        QString result;
        const auto take = [](void *text, int, char **values, char **) {
            *static_cast<QString *>(text) = QString::fromUtf8(values[0]);
            return 0;
        };
        if (int code = sqlite3_exec(m_db, sql.toUtf8(), take, &result, nullptr)) refuse(code);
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

void copyFile(const QString &from, const QString &to) {
    // Reading an open database as a plain file would take its locks away.
    if (from.endsWith(".db")) {
        Database(from).run(QString("VACUUM INTO '%1'").arg(QString(to).replace('\'', "''")));
        Database copy(to);
        const QString state = copy.run("PRAGMA quick_check");
        if (state != "ok") fail(to, state);
        // VACUUM INTO leaves its file to the system's leisure. A write brings all of it onto the disk.
        copy.run("PRAGMA user_version=" + copy.run("PRAGMA user_version"));
        return;
    }
    QFile file(from);
    if (!file.copy(to)) fail(to, file.errorString());
    if (QFileInfo(to).size() != QFileInfo(from).size()) fail(to, "incomplete copy");
}
}

void copyDataFolder(const QString &from, const QString &to) {
    if (!QDir(from).exists()) fail(from, "no such folder");
    if (QDir(to).exists()) fail(to, "exists already");
    if (!QDir().mkpath(to)) fail(to, "the folder can't be made");
    try {
        for (const QString &name : filesIn(from))
            copyFile(QDir(from).filePath(name), QDir(to).filePath(name));
    } catch (...) {
        QDir(to).removeRecursively();
        throw;
    }
}

void replaceDataFolder(const QString &from, const QString &to) {
    const QString fresh = QDir(to).filePath("new");
    QDir(fresh).removeRecursively(); // of a run that was killed
    copyDataFolder(from, fresh);
    for (const QString &name : QDir(to).entryList(QDir::Files | QDir::Hidden))
        if (!QFile::remove(QDir(to).filePath(name))) fail(QDir(to).filePath(name), "can't be removed");
    for (const QString &name : filesIn(fresh))
        if (!QFile::rename(QDir(fresh).filePath(name), QDir(to).filePath(name)))
            fail(name, "can't be renamed");
    QDir(fresh).removeRecursively();
}
