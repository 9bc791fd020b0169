#include "core/search_path.h"
#include "base/paths.h"
#include "core/shop.h"
#include <QRegularExpression>

QStringList foldersOfPath(const Shop &shop) {
    static const QRegularExpression separator("\\s*[,;]\\s*");
    constexpr int shortest = 12;
    QString path = shop.settings.named("syspath").trimmed();
    if (path.size() < shortest) path = "data;jpg;prg;rpt;upt;lib";
    QStringList folders;
    for (const QString &typed : path.split(separator, Qt::SkipEmptyParts))
        folders << realPath(shop.folder, typed);
    return folders;
}

/// Tries two spellings instead of listing the folder, which may hold thousands of pictures.
static QString findQuickly(const QDir &folder, const QString &name) {
    for (const QString &spelling : {name, name.toLower()})
        if (QFileInfo(folder, spelling).isFile()) return folder.filePath(spelling);
    return {};
}

QString findOnPath(const Shop &shop, const QString &name, const QString &home) {
    if (name.isEmpty() || name.contains(u'/') || name.contains(u'\\')) return {};
    const QString own = realPath(shop.folder, home);
    QStringList folders = QStringList(realPath(shop.folder, {})) + foldersOfPath(shop) + QStringList(own);
    folders.removeDuplicates();
    for (const QString &folder : folders) {
        const QString found = folder == own ? findFile(folder, name) : findQuickly(folder, name);
        if (!found.isEmpty()) return found;
    }
    return {};
}

QString findTyped(const Shop &shop, const QString &typed) {
    const QString found = findOnPath(shop, typed.trimmed());
    return found.isEmpty() ? realPath(shop.folder, typed) : found;
}
