#include "core/own_files.h"
#include "core/backup.h"
#include "core/search_path.h"
#include "core/shop.h"
#include <QFileInfo>
#include <algorithm>
#include <filesystem>

/// The path with its links resolved, also where its end doesn't exist yet.
static QString resolved(const QString &path) {
    const std::filesystem::path whole = QFileInfo(path).filesystemAbsoluteFilePath();
    std::error_code problem;
    const std::filesystem::path real = std::filesystem::weakly_canonical(whole, problem);
    return QDir::cleanPath(QString::fromStdU16String((problem ? whole : real).generic_u16string()));
}

bool liesIn(const QString &folder, const QString &path) {
    return resolved(path).startsWith(resolved(folder) + '/', Qt::CaseInsensitive);
}

bool isOwnFile(const Shop &shop, const QString &path) {
    const QFileInfo file(resolved(path));
    if (file.filePath().contains("/NV_BACK", Qt::CaseInsensitive)) return true; // on whatever drive
    if (liesInBackups(shop, file.filePath())) return true;
    for (const char *name :
         {"sysinit.", "sysnvlog.", "zaradido.db", "helpnv."}) // and their copies, wherever they lie
        if (file.fileName().startsWith(name, Qt::CaseInsensitive)) return true;
    static constexpr const char *folders[] = {"data", "prg", "rpt", "bak", "upd", "lib"};
    for (const char *folder : folders)
        if (liesIn(shop.folder.filePath(folder), path)) return true;
    // The installation's folder is searched first: a file there takes the place of its namesake on the path.
    const bool comesFirst = file.path() == resolved(shop.folder.path());
    return std::ranges::any_of(foldersOfPath(shop), [&](const QString &folder) {
        return liesIn(folder, path) || (comesFirst && QDir(folder).exists(file.fileName()));
    });
}
