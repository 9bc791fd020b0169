#include "store/presence.h"
#include "store/store.h"
#include <QDir>
#include <QFile>
#include <sqlite3.h>

#ifdef Q_OS_WIN
#include <windows.h>
#else
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>
#endif

static StoreError noAccess(const QString &path, const QString &reason) {
    return StoreError(SQLITE_CANTOPEN, path + ": " + reason);
}

#ifdef Q_OS_WIN

Presence::Presence(const QString &dataFolder) {
    const QString path = QDir::toNativeSeparators(QDir(dataFolder).filePath("stations.lock"));
    const HANDLE file =
        CreateFileW(reinterpret_cast<const wchar_t *>(path.utf16()), GENERIC_READ | GENERIC_WRITE,
                    FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, OPEN_ALWAYS, 0, nullptr);
    if (file == INVALID_HANDLE_VALUE) throw noAccess(path, QString("error %1").arg(GetLastError()));
    m_file = reinterpret_cast<qintptr>(file);
}

Presence::~Presence() { CloseHandle(reinterpret_cast<HANDLE>(m_file)); }

bool Presence::lock(bool alone) {
    // A lock can't change its kind here: the old one goes first and comes back when the new one is refused.
    const bool wasInside = m_inside;
    leave();
    OVERLAPPED place{};
    const auto take = [&](DWORD kind) {
        return LockFileEx(reinterpret_cast<HANDLE>(m_file), kind | LOCKFILE_FAIL_IMMEDIATELY, 0, 1, 0,
                          &place) != 0;
    };
    const bool taken = take(alone ? LOCKFILE_EXCLUSIVE_LOCK : 0);
    m_inside = taken || (wasInside && take(0));
    return taken;
}

void Presence::leave() {
    OVERLAPPED place{};
    if (m_inside) UnlockFileEx(reinterpret_cast<HANDLE>(m_file), 0, 1, 0, &place);
    m_inside = false;
}

#else

Presence::Presence(const QString &dataFolder) {
    const QString path = QDir(dataFolder).filePath("stations.lock");
    m_file = open(QFile::encodeName(path), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (m_file < 0) throw noAccess(path, QString::fromLocal8Bit(std::strerror(errno)));
}

Presence::~Presence() { close(int(m_file)); }

bool Presence::lock(bool alone) {
    // A lock of the open file, not of the process: it survives when the file is opened and closed elsewhere.
    struct flock range {};
    range.l_type = alone ? F_WRLCK : F_RDLCK;
    range.l_whence = SEEK_SET;
    const bool taken = fcntl(int(m_file), F_OFD_SETLK, &range) == 0;
    m_inside |= taken;
    return taken;
}

void Presence::leave() {
    struct flock range {};
    range.l_type = F_UNLCK;
    range.l_whence = SEEK_SET;
    fcntl(int(m_file), F_OFD_SETLK, &range);
    m_inside = false;
}

#endif

bool Presence::enter() { return lock(false); }
bool Presence::beAlone() { return lock(true); }
