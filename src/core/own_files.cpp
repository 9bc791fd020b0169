#include "core/own_files.h"
#include "core/backup.h"
#include "core/search_path.h"
#include "core/shop.h"
#include "core/temporary_folder.h"
#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>
#include <filesystem>

QString realFile(const QString &path) {
    std::error_code problem;
    // Not an absolute path of Qt's, which takes away "link/.." before the link is followed.
    const auto whole = std::filesystem::absolute(QFile::encodeName(path).toStdString(), problem);
    const auto real = std::filesystem::weakly_canonical(whole, problem); // its end needn't exist yet
    return QDir::cleanPath(QFile::decodeName((problem ? whole : real).c_str()));
}

bool liesIn(const QString &folder, const QString &path) {
    return realFile(path).startsWith(realFile(folder) + '/', Qt::CaseInsensitive);
}

/// The program with its sources and tools, from which `run` builds and starts it.
static QString programFolder() {
    const QString program = QCoreApplication::applicationDirPath();
    for (QDir folder(program); !folder.isRoot(); folder.cdUp())
        if (folder.exists("CMakeLists.txt")) return folder.path();
    return program;
}

static bool isProgramFile(const Shop &shop, const QString &path) {
    const QString program = programFolder(), installation = shop.folder.path();
    return liesIn(program, path) && !(liesIn(program, installation) && liesIn(installation, path));
}

/// Whether an export made this file: NAME-abcdef.xlsx.
static bool isExport(const Shop &shop, const QFileInfo &file) {
    static const QRegularExpression name("-[A-Za-z]{6}\\.[^.]+$");
    return file.path() == realFile(temporaryFolder(shop).path()) && name.match(file.fileName()).hasMatch();
}

bool isOwnFile(const Shop &shop, const QString &path) {
    const QFileInfo file(realFile(path));
    if (file.filePath().contains("/NV_BACK", Qt::CaseInsensitive)) return true; // on whatever drive
    if (liesInBackups(shop, file.filePath())) return true;
    if (isProgramFile(shop, file.filePath()) || isExport(shop, file)) return true;
    for (const char *name :
         {"sysinit.", "sysnvlog.", "zaradido.db", "helpnv."}) // and their copies, wherever they lie
        if (file.fileName().startsWith(name, Qt::CaseInsensitive)) return true;
    static constexpr const char *folders[] = {"data", "prg", "rpt", "bak", "upd", "lib"};
    for (const char *folder : folders)
        if (liesIn(shop.folder.filePath(folder), path)) return true;
    // The installation's folder is searched first: a file there takes the place of its namesake on the path.
    const bool comesFirst = file.path() == realFile(shop.folder.path());
    return std::ranges::any_of(foldersOfPath(shop), [&](const QString &folder) {
        return liesIn(folder, path) || (comesFirst && QDir(folder).exists(file.fileName()));
    });
}
