#pragma once
#include <QString>

/// Makes SQLite fit for files on an NFS drive. Call it before a database is opened.
void adaptToSharedDrives();

/// The file system that a folder lies on.
struct Drive {
    QString kind = {};    ///< ext4, nfs4, cifs
    QString options = {}; ///< that it was mounted with, between commas

    static Drive of(const QString &folder);
    bool isShared() const { return kind.startsWith("nfs") || isSmb(); }
    /// Why a database must not lie here, and what to use instead. Empty for a drive that is fit.
    QString fault() const;

private:
    bool isSmb() const { return kind == "cifs" || kind == "smb3"; }
};

/// Throws std::runtime_error for a folder, or the place of one to come, on a drive with a fault.
void requireFitDrive(const QString &folder);
