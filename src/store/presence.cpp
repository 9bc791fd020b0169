/*
 * Stations notice each other by locks on stations.lock: a shared one while they are inside, an
 * exclusive one for maintenance. Whoever gets the exclusive lock writes a new mark into the file.
 * A station remembers the mark it found on entering, and confirm() compares it with the file, so a
 * station that lost its lock unnoticed learns that the data was rebuilt meanwhile. A second file,
 * start.lock, lets starting stations in one after the other.
 */
#include "store/presence.h"
#include "base/text.h"
#include "base/text_error.h"
#include "store/store.h"
#include <QDir>
#include <QScopeGuard>
#include <QUuid>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

namespace {
using Time = std::chrono::system_clock; // unlike the steady clock, it goes on while the machine sleeps

[[noreturn]] void refuseAccess(const QString &path) {
    throw StoreError(SQLITE_CANTOPEN, path + ": " + QString::fromLocal8Bit(std::strerror(errno)));
}

int opened(const QString &path) {
    // Without O_CLOEXEC a program started from here would inherit the open file and keep its lock
    // alive after this one has closed it.
    const int file = open(QFile::encodeName(path), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (file < 0) refuseAccess(path);
    return file;
}

// Start and length stay 0, which means the whole file however long it grows. The process number
// must be 0 too for locks of this kind.
flock wholeFile(short kind) {
    flock range{};
    range.l_type = kind;
    range.l_whence = SEEK_SET;
    return range;
}

/// A lock of the open file, not of the process: it survives when the file is opened and closed elsewhere.
bool lock(int file, short kind) {
    flock range = wholeFile(kind);
    return fcntl(file, F_OFD_SETLK, &range) == 0;
}

[[noreturn]] void stop(const QString &words) { throw TextError(words); }
}

Presence::Presence(const QString &dataFolder)
    : m_path(QDir(dataFolder).filePath("stations.lock"))
    , m_file(opened(m_path)) {}

Presence::~Presence() { close(m_file); }

bool Presence::enter() {
    if (!lock(m_file, F_RDLCK)) return false;
    // A station that is already inside keeps the mark it knows. Reading it anew here would hide a
    // maintenance that confirm() has yet to notice.
    if (m_state == Outside) m_maintenance = lastMaintenance();
    m_state = Inside;
    m_confirmed = Time::now();
    return true;
}

bool Presence::arrive(const std::function<void()> &first) {
    const QString path = QFileInfo(m_path).dir().filePath("start.lock");
    const int door = opened(path);
    const auto unlock = qScopeGuard([door] { close(door); });
    flock range = wholeFile(F_WRLCK);
    // A signal can break off the waiting, which is no failure: it waits again.
    while (fcntl(door, F_OFD_SETLKW, &range) != 0)
        if (errno != EINTR) refuseAccess(path);
    if (!enter()) return false;
    if (!othersAreHere()) first();
    return true;
}

bool Presence::beAlone() {
    // A station whose lock has lapsed must find out here, before it starts maintenance on data
    // that another has rebuilt.
    confirm();
    if (!lock(m_file, F_WRLCK)) return false;
    m_state = AllAlone;
    const QByteArray mark = QUuid::createUuid().toByteArray();
    // On a full disk the old mark stays. That must not stop the maintenance, which may be what makes room.
    if (pwrite(m_file, mark.constData(), size_t(mark.size()), 0) > 0) fsync(m_file);
    // Read back, not copied from `mark`, so it is right even when the write failed. Without it,
    // confirm() would later take this station's own maintenance for another's.
    m_maintenance = lastMaintenance();
    return true;
}

void Presence::leave() {
    lock(m_file, F_UNLCK);
    m_state = Outside;
}

bool Presence::othersAreHere() const {
    // Asks for an exclusive lock without taking it, since that conflicts with shared ones too.
    // Locks of this same open file don't count, so a station doesn't see itself.
    flock range = wholeFile(F_WRLCK);
    return fcntl(m_file, F_OFD_GETLK, &range) == 0 && range.l_type != F_UNLCK;
}

void Presence::confirm() {
    // The absolute value also covers a clock that was set back: an hour back gives 3600 seconds,
    // more than 20, and the lock is checked.
    if (m_state != Inside || std::chrono::abs(Time::now() - m_confirmed) < trusted) return;
    // A lock that has lapsed can't be renewed: the file is opened anew.
    const int fresh = opened(m_path);
    // The new lock is taken before the old file is closed, so a lock that still held leaves no gap
    // for maintenance to slip into.
    const bool inside = lock(fresh, F_RDLCK);
    close(std::exchange(m_file, fresh));
    if (!inside)
        stop(text("其他工作站正在維護資料,請待其完成後重新啟動程式",
                  "Another station is maintaining the data. Start the program anew when it has finished"));
    if (lastMaintenance() != m_maintenance)
        stop(text("本機斷線期間資料已由其他工作站重整,請重新啟動程式",
                  "Another station has rebuilt the data while this one was cut off. Start the program anew"));
    // After a failure the old time and the old mark stay, so the next call checks again and a
    // rebuilt folder goes on being refused.
    m_confirmed = Time::now();
}

QByteArray Presence::lastMaintenance() const {
    char mark[64];
    // A new file is empty and gives an empty mark, which stays valid until the first maintenance.
    const ssize_t size = pread(m_file, mark, sizeof mark, 0);
    if (size < 0) refuseAccess(m_path);
    return QByteArray(mark, size);
}

// Doesn't wait: when another station has the lock, the file is open all the same and m_held is
// false.
Turn::Turn(const QString &dataFolder, const QString &name)
    : m_file(opened(QDir(dataFolder).filePath(name)))
    , m_held(lock(m_file, F_WRLCK)) {}

Turn::~Turn() { close(m_file); }
