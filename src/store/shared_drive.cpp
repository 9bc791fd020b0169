#include "store/shared_drive.h"
#include "base/text.h"
#include "base/text_error.h"
#include <QFile>
#include <QFileInfo>
#include <fcntl.h>
#include <mutex>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

/// A journal's size tells whether a station died in a save, so it must come from the server, not from a
/// cache.
static int freshStat(const char *path, struct stat *facts) {
    struct statx fresh;
    if (QByteArrayView(path).endsWith("-journal"))
        statx(AT_FDCWD, path, AT_STATX_FORCE_SYNC, STATX_SIZE, &fresh);
    return stat(path, facts);
}

void adaptToSharedDrives() {
    static std::once_flag once;
    std::call_once(once, [] {
        sqlite3_vfs *files = sqlite3_vfs_find(nullptr);
        files->xSetSystemCall(files, "stat", reinterpret_cast<sqlite3_syscall_ptr>(freshStat));
    });
}

Drive Drive::of(const QString &folder) {
    struct stat facts;
    QString path = QFileInfo(folder).absoluteFilePath();
    while (stat(QFile::encodeName(path), &facts) != 0 && path != "/") path = QFileInfo(path).path();
    QFile mounts("/proc/self/mountinfo");
    if (!mounts.open(QIODevice::ReadOnly)) return {};
    const QString device = QString("%1:%2").arg(major(facts.st_dev)).arg(minor(facts.st_dev));
    for (const QString &line : QString::fromUtf8(mounts.readAll()).split('\n'))
        if (line.section(' ', 2, 2) == device)
            return {line.section(" - ", 1).section(' ', 0, 0), line.section(' ', -1)};
    return {};
}

QString Drive::fault() const {
    if (isSmb())
        return text("Windows 或 Samba (SMB) 的共用資料夾會損壞資料,請改用以 hard 掛載的 NFS 4",
                    "A Windows or Samba (SMB) share would damage the data. Use NFS 4, mounted hard");
    if (!isShared()) return {};
    for (const char *option : {"soft", "softerr", "nolock", "local_lock=all", "local_lock=posix"})
        if (options.split(',').contains(option))
            return text("以 %1 掛載的共用資料夾會損壞資料,請改用以 hard 掛載、由伺服器鎖定的 NFS 4",
                        "A share mounted with %1 would damage the data. Use NFS 4, mounted hard and with the "
                        "server's locks")
                .arg(option);
    return {};
}

void requireFitDrive(const QString &folder) {
    if (const QString fault = Drive::of(folder).fault(); !fault.isEmpty())
        throw TextError(fault + '\n' + folder);
}
