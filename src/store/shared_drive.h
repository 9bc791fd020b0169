#pragma once
#include <QString>

// What the database needs of the drive that it lies on, above all of a shared one.

/// Makes SQLite fit for files on an NFS drive. Call it before a database is opened.
void adaptToSharedDrives();

/// The file system that a folder lies on.
struct Drive {
    QString kind = {};    ///< ext4, nfs4, cifs
    QString options = {}; ///< the mount options, separated by commas

    static Drive of(const QString &folder);
    bool isShared() const { return kind.startsWith("nfs") || isSmb(); }
    /// Why a database must not lie here, and what to use instead. Empty for a drive that is fit.
    QString fault() const;

private:
    bool isSmb() const { return kind == "cifs" || kind == "smb3"; }
};

/// Throws std::runtime_error when the folder lies, or would be made, on a drive with a fault().
void requireFitDrive(const QString &folder);
